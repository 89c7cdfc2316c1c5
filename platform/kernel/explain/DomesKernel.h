#pragma once
// Explains solids with flat sides that end in a part of a ball: domed blocks, dished plates.

#include "RevolutionsKernel.h"
#include "SweptFeaturesKernel.h"

inline namespace kernel {

// What lies beyond such balls, to be turned off, from bars along the sides, which are as high as the solid.
struct Domes {
  std::vector<Revolution> cuts;
  std::vector<Extrusion> bars;
};
Domes DomesOf(const TopoDS_Shape& solid, const FaceGraph& graph);

}  // namespace kernel
