#pragma once
// Radii that vary along a chain of edges.

#include <BRepFilletAPI_MakeFillet.hxx>

#include "BlendKernel.h"

inline namespace kernel {

// Gives every edge of the contour its part of the radii; edges that only follow on smoothly keep the radius of their
// end.
void SetRadii(BRepFilletAPI_MakeFillet& maker, int contour, const FilletRibbon& given);

}  // namespace kernel
