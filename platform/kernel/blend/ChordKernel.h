#pragma once
#include "BlendKernel.h"
#include "ShapeQueriesKernel.h"

// A ribbon whose radii are chords, the straight distances between the two borders of its fillet, as one with the radii
// that give them. Where the angle between its sides changes, the radius does. A side that bends away from the edge is
// refused: how wide a fillet gets there, no radius tells beforehand.
FilletRibbon WithRadiiOfChords(const FaceGraph& graph, const FilletRibbon& ribbon);
