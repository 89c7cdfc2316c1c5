#pragma once
#include <TopoDS_Edge.hxx>
#include <functional>
#include <optional>
#include <vector>

#include "FaceGraph.h"
#include "ResultKernel.h"

inline namespace kernel {

// An edge that is to be rounded or bevelled, and how far that reaches into the faces beside it.
struct StripBeside {
  TopoDS_Edge edge;
  double reach;
};

// Where a hole or pocket reaches into the strip that a round takes of a flat side, as the inner corner of a tray does,
// the kernel's builder leads the round around it, and where it just touches the strip, it refuses. Fills such holes as
// deep as the strips are wide, lets `blend` do its work on that solid, and opens them again. Nothing where there are
// none.
std::optional<KernelResult> BlendOverPockets(const TopoDS_Shape& solid, const FaceGraph& graph,
                                             const std::vector<StripBeside>& strips,
                                             const std::function<KernelResult(const KernelResult& filled)>& blend);

}  // namespace kernel
