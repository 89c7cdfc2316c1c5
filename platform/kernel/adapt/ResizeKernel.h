#pragma once
// Rounds and bevels get another size where they are.

#include "ReintersectKernel.h"

inline namespace kernel {

struct RoundToResize {
  std::vector<TopoDS_Face> faces;
  double radius;
  double growth = 0;  // of a cone instead: how much wider it gets everywhere
};

// Cylinders, tori and cones between two sides that they touch all along; they stay where they end, and what crosses
// them stays in place; bevels follow, or get the widths that they ask for. Refuses rounds that run on into others or
// have others running into them: these depend on each other, and have to be built again. So it does where the new size
// would leave a side or an end nothing.
KernelResult ResizeRibbons(const TopoDS_Shape& solid, const std::vector<RoundToResize>& rounds,
                           const std::vector<BevelToKeep>& bevels = {});

// What they would lie on then: refuses what that does for their sides alone.
std::vector<SurfaceChange> ResizedSurfaces(const TopoDS_Shape& solid, const std::vector<RoundToResize>& rounds);

}  // namespace kernel
