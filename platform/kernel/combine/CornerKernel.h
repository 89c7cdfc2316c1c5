#pragma once
// Rounds what has corners.

#include <TopoDS_Vertex.hxx>

#include "ResultKernel.h"

inline namespace kernel {

// Puts an arc in the place of a corner in the border of a skin. It lies on the surface of the face there and leaves
// both edges smoothly; all its points are this far from one centre. Faces that meet there must lie on
// one surface. Refused where the border has no corner, and where an edge is too short.
KernelResult RoundCorner(const TopoDS_Shape& skin, const TopoDS_Vertex& corner, double radius);

}  // namespace kernel
