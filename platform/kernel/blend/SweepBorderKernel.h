#pragma once
#include "SweepFacesKernel.h"

inline namespace kernel {

// Walls along free edges of a skin, sewn to it: what the edges pass over on a way. With a target the walls end there;
// without a way the skin itself goes on up to the target. Each edge generates its wall and the edge at its far end.
KernelResult SweepBorder(const TopoDS_Shape& skin, const std::vector<TopoDS_Edge>& edges, const FaceSweep& sweep);

}  // namespace kernel
