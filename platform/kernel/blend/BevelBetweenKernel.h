#pragma once
// Bevels all around, where the kernel's builder finds none, or a lopsided one.

#include <optional>

#include "FaceGraph.h"
#include "ResultKernel.h"

inline namespace kernel {

// Takes both sides of an edge back by the length and puts a straight face between them; edges that follow on smoothly
// go along. Nothing where they do not come back to the start, so that they part the solid's skin in two.
std::optional<KernelResult> BevelBetween(const TopoDS_Shape& solid, const FaceGraph& graph, const TopoDS_Edge& edge,
                                         double length);

}  // namespace kernel
