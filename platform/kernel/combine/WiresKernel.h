#pragma once
// Wires: put together from pieces, and as polylines.

#include <TopoDS_Edge.hxx>

#include "ResultKernel.h"

inline namespace kernel {

// Joins edges and wires whose ends lie within the tolerance, in running order. Throws KernelFailure when they do not
// make one chain.
KernelResult JoinWires(const std::vector<TopoDS_Shape>& pieces, double tolerance);

// Points along an edge, from the start of its curve to the end, both included: never farther apart than `step`, and the
// chords between them never farther from the edge than `sag`.
std::vector<gp_Pnt> PointsAlong(const TopoDS_Edge& edge, double sag, double step);

}  // namespace kernel
