#pragma once
#include <TopoDS_Face.hxx>
#include <vector>

#include "ResurfaceKernel.h"

inline namespace kernel {

// The kernel's builder knows rounds between planes and cylinders. Those between other sides that turn about one axis
// are free forms that lie up to some ten thousandths beside the ring that a ball leaves there. These rings, for the
// `rounds` of a solid that have one of the radii.
std::vector<SurfaceChange> RingsOf(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& rounds,
                                   const std::vector<double>& radii);

}  // namespace kernel
