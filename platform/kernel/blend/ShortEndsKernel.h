#pragma once
#include "FaceGraph.h"
#include "ResultKernel.h"

inline namespace kernel {

// The kernel's builder of chamfers gives up on many corners at which long edges meet the end of a chain.
// It copes when these are cut near the corner; not where a chain ends at a groove that is much shallower than its
// round: then nothing is cut.
struct ShortEnds {
  KernelResult cut;                    // the same solid
  std::vector<TopoDS_Shape> vertices;  // at the cuts
};
ShortEnds CutBesideEnds(const TopoDS_Shape& solid, const FaceGraph& graph, const std::vector<TopoDS_Edge>& edges,
                        double distance);
// Joins the edges again that still meet at the cuts.
KernelResult WithoutCuts(const TopoDS_Shape& solid, const std::vector<TopoDS_Shape>& vertices);

}  // namespace kernel
