#pragma once
// What a bevel leaves behind its wall when it comes down beside something that stands there.

#include "ReintersectKernel.h"

inline namespace kernel {

// Fills the grooves that the bevels of a solid have cut on their way above a rib, post or shelf which ended at their
// wall: that goes on up to the bevel. What cannot be filled stays.
KernelResult WithGroovesFilled(const TopoDS_Shape& solid, const KernelResult& moved,
                               const std::vector<BevelToKeep>& bevels);

}  // namespace kernel
