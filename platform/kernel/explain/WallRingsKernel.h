#pragma once
// Finds pads and pockets whose edges are rounded or bevelled all around, so that no flat face tells their outline.

#include "SweptFeaturesKernel.h"

inline namespace kernel {

// Walls along the direction that stand in a closed ring. The profile is the ring's section; the feature reaches as far
// as the roundings and bevels beyond its walls, its blends, which it does not make.
// The walls may slope, all alike, as those of moulded parts do.
std::vector<Extrusion> WallRings(const FaceGraph& graph, const gp_Dir& direction, double slope = 0);

// All rings of sloping walls, along whichever directions they were pulled from their mould.
std::vector<Extrusion> DraftedRings(const FaceGraph& graph);

}  // namespace kernel
