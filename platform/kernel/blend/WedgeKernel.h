#pragma once
// Chamfers and rounds where others reach into their strip.

#include <optional>

#include "BlendKernel.h"
#include "FaceGraph.h"

inline namespace kernel {

// Cuts a straight edge between flat faces off with a wedge, or fills the corner where it is an inner edge. Nothing for
// other edges, and for those that don't end square.
std::optional<KernelResult> ChamferByWedge(const TopoDS_Shape& solid, const FaceGraph& graph, const TopoDS_Edge& edge,
                                           const ChamferRibbon& values);
// The same with a round, which may end exactly where another one begins.
std::optional<KernelResult> FilletByWedge(const TopoDS_Shape& solid, const FaceGraph& graph, const TopoDS_Edge& edge,
                                          double radius);

}  // namespace kernel
