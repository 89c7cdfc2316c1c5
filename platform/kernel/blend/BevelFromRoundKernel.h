#pragma once
// Bevels where the kernel's builder finds none, or a lopsided one.

#include <optional>

#include "BlendKernel.h"
#include "FaceGraph.h"

inline namespace kernel {

// Rounds an edge so that the round is as wide on both sides as the bevel, and puts a straight section in the place of
// the arc. Edges that follow on smoothly go along. Nothing where no such round is, or where its ends are not flat.
std::optional<KernelResult> BevelFromRound(const TopoDS_Shape& solid, const FaceGraph& graph, const TopoDS_Edge& edge,
                                           double length);

}  // namespace kernel
