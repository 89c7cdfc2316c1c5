#pragma once
// The space that changed faces sweep over.

#include "CombineKernel.h"
#include "ReshapeKernel.h"

// What lies between the old and the new place of the changed faces, and whether it is added or taken away. Throws
// KernelFailure when they do not all move to one side or are no simple faces afterwards.
struct SweptSpace {
  TopoDS_Shape region;
  BooleanKind kind;
};
SweptSpace SweptRegion(Reshaping& work);
