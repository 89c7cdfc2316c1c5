#pragma once
// Whether neighbours that ran on almost smoothly still do after a change.

#include <TopTools_DataMapOfShapeShape.hxx>

#include "ChangeKernel.h"

inline namespace kernel {

// A free form that stays behind while its neighbour moves is cut far beyond its end: a slope stands out there that
// nobody asked for. `next` tells what became of faces and edges.
bool LeavesSlopes(FaceChanges& changes, const TopTools_DataMapOfShapeShape& next);

}  // namespace kernel
