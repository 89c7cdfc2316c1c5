#pragma once
#include "ResultKernel.h"

inline namespace kernel {

// Some files lead the border of a face that was turned about an axis the long way round its poles. The face then covers
// all of the surface but its own part, and folds back on its neighbours. Such borders go the short way afterwards; a
// shape without them is returned as it is.
KernelResult WithBordersRoundPoles(const TopoDS_Shape& shape);

}  // namespace kernel
