#pragma once
// How far shapes reach. Their boxes: ShapeQueriesKernel.h.

#include <TopoDS_Face.hxx>
#include <gp_Ax3.hxx>
#include <utility>

inline namespace kernel {

// From where to where the corners of a shape lie along a direction, counted from the origin. What bulges between them
// may reach farther.
std::pair<double, double> CornerReach(const TopoDS_Shape& shape, const gp_Dir& along);

// At the origin, with the normal of a face as z and its longest side as x. Boxes along them are as tight, however the
// solid lies.
gp_Ax3 AxesOf(const TopoDS_Face& face);

}  // namespace kernel
