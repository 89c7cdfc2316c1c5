#pragma once
#include <TopoDS_Shape.hxx>

inline namespace kernel {

// Pieces of a round surface may lie whole turns apart in its parameters, and so may the borders of one piece that
// another one on the same surface has cut. The kernel's merger bridges one turn between pieces; where there are more,
// or within a piece, it would search without end. Shifts the images of the borders in place: on a copy, or under an
// `InputGuard`.
void BringWithinATurn(const TopoDS_Shape& shape);

}  // namespace kernel
