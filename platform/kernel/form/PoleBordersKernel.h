#pragma once
#include "ResultKernel.h"

inline namespace kernel {

// Some files lead the border of a spherical or ring-shaped face the long way round its pole. The face then covers all of
// the surface but its own part, and folds back on its neighbours. Such borders go the short way afterwards; a shape
// without them is returned as it is.
KernelResult WithBordersRoundPoles(const TopoDS_Shape& shape);

}  // namespace kernel
