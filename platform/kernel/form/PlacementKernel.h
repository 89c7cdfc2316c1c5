#pragma once
#include "ResultKernel.h"

inline namespace kernel {

// The shape with its faces, edges and vertices where they stand, none of them moved there by a location. Surfaces that
// were shared still are, parallels to round surfaces become the round surfaces that they are, and closed outlines that
// were turned go on round and round. A shape that needs nothing is returned as it is.
KernelResult WithoutLocations(const TopoDS_Shape& shape);

}  // namespace kernel
