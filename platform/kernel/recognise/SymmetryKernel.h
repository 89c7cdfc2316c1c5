#pragma once
// Finds planes of symmetry.

#include <TopoDS_Shape.hxx>
#include <gp_Pln.hxx>
#include <vector>

inline namespace kernel {

// Planes through the middle of a solid, skin or wire that mirror it onto itself. Of a body that looks the same in many
// directions around an axis only some are named.
std::vector<gp_Pln> SymmetryPlanes(const TopoDS_Shape& body);

}  // namespace kernel
