#pragma once
#include <TopTools_MapOfShape.hxx>

#include "ResultKernel.h"

inline namespace kernel {

// Pieces of cylinders, cones and rings that are to be merged, but were drawn on surfaces of their own, get a common one
// that begins beside all of them. Where a piece gets to the beginning of its surface, and that of another one begins
// elsewhere, the kernel would look for the next border without end. Pieces all around an axis stay as they are, unless
// they may close to a ring; so do those parted by edges in `kept`.
KernelResult OnCommonSurfaces(const TopoDS_Shape& shape, const TopTools_MapOfShape& kept, bool mayClose = false);

}  // namespace kernel
