#pragma once
// Explains a solid, whatever its shape, as a stack: rough where its sides lean or bulge, exact where they run straight.

#include "SweptFeaturesKernel.h"

inline namespace kernel {

// Between the heights at which flat faces lie across the direction, the section in the middle tells pads (its outer
// borders) and the openings in them (its inner ones). What goes on the same way through several layers is one.
// Nothing for a solid of one layer.
std::vector<Extrusion> LayersAlong(const TopoDS_Shape& solid, const FaceGraph& graph, const gp_Dir& direction);

}  // namespace kernel
