#pragma once
// Extruded parts of a solid without a contour of their own, as they run on into something else.

#include "SweptFeaturesKernel.h"

inline namespace kernel {

// Straight round pieces between two flat ends that go on smoothly at one of them at least, as the legs of a bent rod
// do. Those that take material away are bores of such rods.
std::vector<Extrusion> StraightLegs(const FaceGraph& graph);

// Pieces of even thickness in a corner of the solid: two equal flat faces on opposite sides, with walls of its own
// between them where it is free.
enum class RibKind {
  Sharp,  // meets the rest of the solid in sharp edges
  Bent,   // or runs on into it, as the plates of sheet metal do
  Wider   // and the larger one of both faces may go on beside it
};
std::vector<Extrusion> Ribs(const FaceGraph& graph, RibKind kind);

}  // namespace kernel
