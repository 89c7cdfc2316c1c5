#pragma once
#include "BlendKernel.h"
#include "FaceGraph.h"

inline namespace kernel {

// A ribbon whose radii are chords, the straight distances between the two borders of its fillet, as one with the radii
// that give them. Where the angle between its sides or their bend changes, the radius does.
FilletRibbon WithRadiiOfChords(const FaceGraph& graph, const FilletRibbon& ribbon);

}  // namespace kernel
