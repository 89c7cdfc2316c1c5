#pragma once
// Takes solids apart that stand around an axis: what was turned about it, and outlines with flat sides along it.

#include "RevolutionsKernel.h"
#include "SweptFeaturesKernel.h"

inline namespace kernel {

// Nuts, pencils, sockets, ribbed shafts, square trays with a ring: each circle about the axis lies within the solid,
// beside it, or is cut by flat sides. All places of the first kind make rings and shafts, those of the second kind
// grooves and ends that were turned off. Only for the third kind does it matter what the sides enclose, so that their
// outlines may go on below what was turned. Any such solid is a few of these.
struct AroundAxis {
  std::vector<Revolution> turned;
  std::vector<Extrusion> outlines;
};
AroundAxis FormsAroundAxes(const TopoDS_Shape& solid, const FaceGraph& graph);

}  // namespace kernel
