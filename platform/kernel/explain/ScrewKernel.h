#pragma once
// What winds about an axis, as the groove of a thread does.

#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <gp_Ax1.hxx>

#include "KernelBasics.h"

inline namespace kernel {

constexpr double OffScrew = 5e-3;  // mm: so far files may lie off the way that they wind along

// A way about an axis that goes on along it: by `pitch` in one turn, where a negative one winds to the left.
struct ScrewWay {
  gp_Ax1 axis;
  double pitch = 0, turns = 0;
};
// Of an edge, or of places in a row; without turns where they do not wind about the axis.
ScrewWay ScrewWayOf(const TopoDS_Edge& edge, const gp_Ax1& axis);
ScrewWay ScrewWayOf(const std::vector<gp_Pnt>& row, const gp_Ax1& axis);

TopoDS_Edge ScrewLine(const gp_Pnt& from, const ScrewWay& way);

// What a flat face in one plane with the axis passes through.
TopoDS_Shape SweptAlong(const TopoDS_Face& profile, const ScrewWay& way);

}  // namespace kernel
