#pragma once
// Wires: put together from pieces, longer or shorter than they are, as polylines, and beside others on a surface.

#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Vertex.hxx>
#include <TopoDS_Wire.hxx>

#include "ResultKernel.h"

inline namespace kernel {

// Joins edges and wires whose ends lie within the tolerance, in running order. Throws KernelFailure when they do not
// make one chain.
KernelResult JoinWires(const std::vector<TopoDS_Shape>& pieces, double tolerance);

// Points along an edge, from the start of its curve to the end, both included: never farther apart than `step`, and the
// chords between them never farther from the edge than `sag`.
std::vector<gp_Pnt> PointsAlong(const TopoDS_Edge& edge, double sag, double step);

// Extends an open wire beyond one of its end vertices, smoothly; a negative length cuts it back.
KernelResult ExtendWire(const TopoDS_Wire& wire, const TopoDS_Vertex& end, double length, int continuity = 2);

// One edge of a wire, oriented along it, with the face on whose surface its parallel runs. Positive distances lie to
// the left, seen from where the surface's normal points to.
struct EdgeOnSupport {
  TopoDS_Edge edge;
  TopoDS_Face support;
  double distance;
};

// The edges come in running order. Every point of the result lies this far from its edge, measured through space; the
// borders of the supports do not matter. Corners stay sharp. It goes by what is too narrow for it, as the sides of a
// slim tab or a tight round. Refused where there is no room, or where a corner would lie beyond the end of a free-form
// curve.
KernelResult ParallelWire(const std::vector<EdgeOnSupport>& wire);

// Where the parallels of two edges in a row meet. What is beside them elsewhere does not matter.
gp_Pnt MeetingOfParallels(const EdgeOnSupport& before, const EdgeOnSupport& after);

}  // namespace kernel
