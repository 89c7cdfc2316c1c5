#pragma once
// Walls of shallow pockets that bevels use up as their side sinks.

#include "ChangeKernel.h"

inline namespace kernel {

// The solid without walls that are lower than the way of the bevel above them: that ends on the flat floor below. Their
// border still lies where it was, above the floor. Null where there are none.
KernelResult WithoutLowWalls(const TopoDS_Shape& solid, FaceChanges& changes);

}  // namespace kernel
