#pragma once
// Hollows solids.

#include <TopoDS_Face.hxx>
#include <optional>

#include "ResultKernel.h"

inline namespace kernel {

// The wall fills what lies between two distances from the old faces, measured inwards; `from` is the smaller one.
// Negative distances lie outside. The given faces become openings, which stay where they are; without any, a void
// remains inside. Corners stay sharp, and so do fillets that are smaller than the wall. A pocket in an opening, or a
// boss on it, goes with it: nothing would hold its wall.
KernelResult HollowBetween(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings, double from, double to);

// Gives the walls of a hollow solid another thickness: it is filled and hollowed again, so that recesses within come
// and go as they do when it is hollowed at once. `inside` are its inner faces, which lead to those at the same place.
// Nothing where the walls are not what hollowing leaves, as with a rib inside or a hole through them.
std::optional<KernelResult> HollowAnew(const TopoDS_Shape& hollow, const std::vector<TopoDS_Face>& inside,
                                       double thickness, double newThickness);

// After an edit that may have torn such walls, as where a step between two sides turned round: what is left of the
// inside is filled, and the solid is hollowed as it was before.
struct TornHollow {
  TopoDS_Shape shape;
  std::vector<TopoDS_Face> inside, outside, openings;  // as far as they are known
};
std::optional<KernelResult> HollowAgain(const TopoDS_Shape& before, const std::vector<TopoDS_Face>& inside,
                                        double thickness, const TornHollow& torn);

}  // namespace kernel
