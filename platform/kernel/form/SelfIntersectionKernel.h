#pragma once
#include <TopoDS_Face.hxx>
#include <TopoDS_Shape.hxx>
#include <vector>

inline namespace kernel {

// True when faces of a shape cross each other where they have no common edge. With the sound shape that it was made
// from, only new faces are compared, with all that lie near them.
bool IntersectsItself(const TopoDS_Shape& shape, const TopoDS_Shape& before = {});

// The same for some of its faces alone: others that cross each other do not count.
bool CrossOthers(const std::vector<TopoDS_Face>& these, const TopoDS_Shape& shape);

}  // namespace kernel
