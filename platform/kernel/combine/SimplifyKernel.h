#pragma once
// Takes out borders that part nothing.

#include "ResultKernel.h"

inline namespace kernel {

constexpr double SameSurfaceGap = 1e-5;  // mm: so far apart, two surfaces still are one

// Merges neighbouring faces on one surface and edges on one curve. `tolerance` is the distance up to which two surfaces
// count as one. With edges and vertices, only what these separate merges; the ends of such edges may go too.
KernelResult Simplify(const TopoDS_Shape& shape, double tolerance = SameSurfaceGap,
                      const std::vector<TopoDS_Shape>& across = {});

}  // namespace kernel
