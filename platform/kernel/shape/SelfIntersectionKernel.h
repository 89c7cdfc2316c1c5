#pragma once
#include <TopoDS_Shape.hxx>

// True when faces of a shape cross each other where they have no common edge. With the sound shape that it was made
// from, only new faces are compared, with all that lie near them.
bool IntersectsItself(const TopoDS_Shape& shape, const TopoDS_Shape& before = {});
