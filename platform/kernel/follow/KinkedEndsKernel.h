#pragma once
#include "ChangeKernel.h"

inline namespace kernel {

// Round ends between two opposite sides that run into them at a slight angle, as the ends of a belt or strap that was
// drawn by eye. When one side moves farther out than the round reaches, that grows with the width and keeps its angles.
// Whether there are any.
bool GrowKinkedEnds(FaceChanges& changes);

}  // namespace kernel
