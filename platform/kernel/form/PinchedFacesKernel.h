#pragma once
#include "ResultKernel.h"

inline namespace kernel {

// Faces whose border touches itself in a corner, so that only this point holds two parts of them together, become one
// face for each part. Faces of `before` stay as they are.
KernelResult WithoutPinchedFaces(const TopoDS_Shape& shape, const TopoDS_Shape& before);

// Where a hole reaches the outline in a corner, builders of rounds make one border of both, which nobody can walk
// around. Each gets its own again. Faces of `before` stay as they are.
KernelResult WithTouchingBordersParted(const TopoDS_Shape& shape, const TopoDS_Shape& before);

}  // namespace kernel
