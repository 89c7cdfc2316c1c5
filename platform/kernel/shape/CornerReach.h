#pragma once
#include <TopoDS_Shape.hxx>
#include <gp_Dir.hxx>
#include <utility>
#include <vector>

inline namespace kernel {

// From where to where the corners of a shape lie along a direction, counted from the origin. What bulges between them
// may reach farther.
std::pair<double, double> CornerReach(const TopoDS_Shape& shape, const gp_Dir& along);
std::pair<double, double> CornerReach(const std::vector<TopoDS_Shape>& shapes, const gp_Dir& along);

}  // namespace kernel
