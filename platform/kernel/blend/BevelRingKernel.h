#pragma once
// Bevels around a ring that grooves have parted, as at the end of a splined shaft.

#include <optional>

#include "FaceGraph.h"
#include "ResultKernel.h"

inline namespace kernel {

// Takes one wedge off all around, or fills the corner where the arcs are inner edges. Nothing unless the arcs are all
// that two surfaces have left of one circle or ellipse, and nothing but grooves lies between them.
std::optional<KernelResult> BevelPartedRing(const TopoDS_Shape& solid, const FaceGraph& graph,
                                            const std::vector<TopoDS_Edge>& arcs, double length);

}  // namespace kernel
