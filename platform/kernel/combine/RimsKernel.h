#pragma once
#include "ResultKernel.h"

inline namespace kernel {

// The solid between a skin and its parallel at a distance, closed by rims that stand square on the skin. In corners
// where a sharp edge reaches the border askew, a flat piece closes the gap between two rims. The history leads from the
// faces of the skin to those of the parallel, as `offset` tells them.
KernelResult SolidUpTo(const TopoDS_Shape& skin, const KernelResult& offset, double distance);

}  // namespace kernel
