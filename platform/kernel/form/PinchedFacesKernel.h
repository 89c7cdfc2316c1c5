#pragma once
#include "ResultKernel.h"

inline namespace kernel {

// Faces whose border touches itself in a corner, so that only this point holds two parts of them together, become one
// face for each part. Faces of `before` stay as they are.
KernelResult WithoutPinchedFaces(const TopoDS_Shape& shape, const TopoDS_Shape& before);

// Where a hole reaches the outline in a corner, builders of rounds make one border of both, which nobody can walk
// around. Each gets its own again. Faces of `before` stay as they are.
KernelResult WithTouchingBordersParted(const TopoDS_Shape& shape, const TopoDS_Shape& before);

// Where borders of a face touch in a corner of these `faces`, each gets a corner of its own, at the same place: then
// one can move, and the other stay. The same shape where none do.
KernelResult WithTouchingCornersParted(const TopoDS_Shape& shape, const std::vector<TopoDS_Face>& faces);

}  // namespace kernel
