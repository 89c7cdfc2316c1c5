#pragma once
// Keeps walls out of the room inside a solid.

#include <TopoDS_Face.hxx>

#include "ResultKernel.h"

inline namespace kernel {

// The room without what lies within the thickness of some walls of the solid: behind each of them, and around their
// inner edges and corners. Refused when nothing is left.
KernelResult WithoutWalls(const TopoDS_Shape& room, const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& walls,
                          const std::vector<TopoDS_Face>& openings, double thickness);

// Whether nothing is left of a round face so far inwards.
bool Shrinks(const TopoDS_Face& face, double inwards);

}  // namespace kernel
