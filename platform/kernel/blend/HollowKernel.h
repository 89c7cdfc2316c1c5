#pragma once
// Hollows solids.

#include <TopoDS_Face.hxx>

#include "ResultKernel.h"

inline namespace kernel {

// The wall fills what lies between two distances from the old faces, measured inwards; `from` is the smaller one.
// Negative distances lie outside. The given faces become openings, which stay where they are; without any, a void
// remains inside. Corners stay sharp, and so do fillets that are smaller than the wall. A pocket in an opening, or a
// boss on it, goes with it: nothing would hold its wall.
KernelResult HollowBetween(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings, double from, double to);

}  // namespace kernel
