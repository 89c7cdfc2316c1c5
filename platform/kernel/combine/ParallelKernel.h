#pragma once
// Curves that run beside a wire on a surface.

#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>

#include "ResultKernel.h"

inline namespace kernel {

// One edge of a wire, oriented along it, with the face on whose surface its parallel runs. Positive distances lie to
// the left, seen from where the surface's normal points to.
struct EdgeOnSupport {
  TopoDS_Edge edge;
  TopoDS_Face support;
  double distance;
};

// The edges come in running order. Every point of the result lies this far from its edge, measured through space; the
// borders of the supports do not matter. Corners stay sharp. Refused where there is no room, or where a corner would
// lie beyond the end of a free-form curve.
KernelResult ParallelWire(const std::vector<EdgeOnSupport>& wire);

}  // namespace kernel
