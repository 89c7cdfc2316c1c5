#pragma once
// Which cuts leave the least to do on both sides.

#include "CutSurfacesKernel.h"

inline namespace kernel {

// Planes and cylinders that go through, in order: first those beside which the fewest faces stay together. What is
// parted so can be planned where the whole was too much.
std::vector<CutSurface> SortByParting(const std::vector<CutSurface>& surfaces, const TopoDS_Shape& solid);

}  // namespace kernel
