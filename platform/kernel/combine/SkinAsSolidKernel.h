#pragma once
// Lets algorithms for solids work on open skins.

#include <functional>

#include "SewKernel.h"

inline namespace kernel {

// Faces without a solid around them.
bool IsSkin(const TopoDS_Shape& shape);

// The faces of a skin in one shell, as the kernel's builders want them.
TopoDS_Shape AsShell(const TopoDS_Shape& skin);

// The same as CloseShell for skins whose borders are flat; others are refused.
KernelResult CloseFlatBorders(const TopoDS_Shape& skin);

// What stands for a cell after some steps; the cell itself when nothing happened to it. Null when it is gone.
TopoDS_Shape ImageOf(const TopoDS_Shape& cell, const BRepTools_History& steps);

// Fills the borders of the skin for as long as the algorithm takes, so that its faces end there again. The algorithm
// gets the solid and the way there from the skin; `fill` can make it otherwise, so long as the skin's faces bound it.
KernelResult WorkAsSolid(
    const TopoDS_Shape& skin,
    const std::function<KernelResult(const TopoDS_Shape& solid, const BRepTools_History& way)>& algorithm,
    const std::function<KernelResult(const TopoDS_Shape& skin)>& fill = CloseShell);

}  // namespace kernel
