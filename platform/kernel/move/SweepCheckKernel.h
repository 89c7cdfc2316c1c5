#pragma once
#include "ChangeKernel.h"

// Whether a solid gained or lost no more than the changed faces can have swept over. A result with faces on the wrong
// side of the material can pass every other check. Where faces run into others on their way, they may have been as
// large in between as the solid is wide.
bool SweepIsPlausible(const TopoDS_Shape& before, const KernelResult& after, const FaceChanges& changes,
                      bool runIntoOthers);
