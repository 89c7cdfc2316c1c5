#pragma once
// Walls that are used up between what moves and what lies beyond them.

#include "ChangeKernel.h"

inline namespace kernel {

// The solid without walls that are lower than the way of the face beside them. The bevel around a shallow pocket ends
// on the floor then, and a top gets onto the bevels of a pad that stands on it. The new border still lies where the old
// one of the bevel was. `onlyByBevels` is for parts of a way: a top may get past the whole pad on the rest. Null where
// there are none.
KernelResult WithoutLowWalls(const TopoDS_Shape& solid, FaceChanges& changes, bool onlyByBevels);

}  // namespace kernel
