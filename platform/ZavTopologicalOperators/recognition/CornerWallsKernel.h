#pragma once
// Parts a solid into one block for each of its corners.

#include <TopoDS_Face.hxx>
#include <vector>

inline namespace kernel {

// Where three edges meet in every corner, as in a tetrahedron, walls from the middle to all edges leave blocks with six
// sides, whatever the solid looks like. None where it has other corners, too many, or no middle that sees all of it.
std::vector<TopoDS_Face> FindCornerWalls(const TopoDS_Shape& solid);

}  // namespace kernel
