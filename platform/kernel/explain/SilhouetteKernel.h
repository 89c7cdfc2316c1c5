#pragma once
// What a solid looks like from afar.

#include <optional>

#include "PrismKernel.h"

inline namespace kernel {

// The shadow that a solid throws along the main direction of a frame onto its plane: flat faces, with holes where one
// can look through. Where the solid is round the outline is true to a thousandth of its size. Nothing when the kernel
// cannot tell it.
std::vector<TopoDS_Face> SilhouetteOf(const TopoDS_Shape& solid, const gp_Ax3& frame);

// Outline and height of a solid along a direction: the smallest prism in which all of it lies. Nothing when the shadow
// falls apart.
std::optional<Prism> HullAlong(const TopoDS_Shape& solid, const gp_Dir& direction);

// What can be taken from a stock along a direction, right through, without touching the solid in it.
std::vector<Prism> GapsAlong(const TopoDS_Shape& solid, const TopoDS_Shape& stock, const gp_Dir& direction);

}  // namespace kernel
