#pragma once
// Curves that run beside a wire on a surface.

#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>

#include "ResultKernel.h"

// The edges of the wire come in running order, each oriented along it. Every point of the result lies this far from the
// wire, measured through space, on the surface of `support`; the borders of that face do not matter. Positive distances
// lie to the left of the wire, seen from where the surface's normal points to. Corners stay sharp. Refused where there
// is no room, or where a corner would lie beyond the end of a free-form curve.
KernelResult ParallelWire(const std::vector<TopoDS_Edge>& wire, const TopoDS_Face& support, double distance);
