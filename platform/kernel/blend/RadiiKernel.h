#pragma once
// Radii that vary along a chain of edges.

#include <BRepFilletAPI_MakeFillet.hxx>

#include "BlendKernel.h"
#include "FaceGraph.h"

inline namespace kernel {

// Gives every edge of the contour its part of the radii; edges that only follow on smoothly keep the radius of their
// end.
void SetRadii(BRepFilletAPI_MakeFillet& maker, int contour, const FilletRibbon& given);

// A ribbon whose radii are chords, the straight distances between the two borders of its fillet, as one with the radii
// that give them. Where the angle between its sides or their bend changes, the radius does.
FilletRibbon WithRadiiOfChords(const FaceGraph& graph, const FilletRibbon& ribbon);

}  // namespace kernel
