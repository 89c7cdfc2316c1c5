#pragma once
// Bevels along any edge, where the kernel's builder finds none, or a lopsided one.

#include <optional>

#include "FaceGraph.h"
#include "ResultKernel.h"

inline namespace kernel {

// Takes a wedge off all along an edge and those that follow on smoothly, or fills the corner where they are inner
// edges. The bevel meets each side as far from the edge as asked, whatever the angle there. Nothing where the sides are
// too small or too tightly bent for that, or where the edges end in a corner that tells no end.
std::optional<KernelResult> BevelAlong(const TopoDS_Shape& solid, const FaceGraph& graph, const TopoDS_Edge& edge,
                                       double length);

}  // namespace kernel
