#pragma once
#include <TopoDS_Face.hxx>
#include <vector>

inline namespace kernel {

// A solid that leaves, with flat faces as somebody gave them once, wherever it still has the same: whoever has marked
// them finds them again. Changes faces of the solid, which must be a copy; the given ones stay as they are.
TopoDS_Shape WithGivenFaces(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& given);

}  // namespace kernel
