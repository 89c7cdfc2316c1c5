#pragma once
// What a bevel leaves behind its wall when it comes down beside something that stands there.

#include <TopoDS_Edge.hxx>

#include "ReintersectKernel.h"

inline namespace kernel {

// Fills the grooves that the bevels of a solid have cut on their way above a rib, post or shelf which ended at their
// wall: that goes on up to the bevel. What cannot be filled stays.
KernelResult WithGroovesFilled(const TopoDS_Shape& solid, const KernelResult& moved,
                               const std::vector<BevelToKeep>& bevels);
// The same where bevels have been put on edges of a solid again.
KernelResult WithGroovesFilled(const TopoDS_Shape& solid, const KernelResult& bevelled,
                               const std::vector<TopoDS_Edge>& edges);

}  // namespace kernel
