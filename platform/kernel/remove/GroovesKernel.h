#pragma once
// What a bevel leaves behind its wall when it comes down beside something that stands there.

#include <TopoDS_Edge.hxx>

#include "ReintersectKernel.h"

inline namespace kernel {

// Fills the grooves that the bevels of a solid have cut on their way above a rib, post or shelf which ended at their
// wall: that goes on up to the bevel. What cannot be filled stays.
KernelResult WithGroovesFilled(const TopoDS_Shape& solid, const KernelResult& moved,
                               const std::vector<BevelToKeep>& bevels);
// The same where bevels have been put on edges of a solid again.
KernelResult WithGroovesFilled(const TopoDS_Shape& solid, const KernelResult& bevelled,
                               const std::vector<TopoDS_Edge>& edges);
// The same behind `now`, faces of `moved` that stand for some strips of the solid.
KernelResult WithGroovesFilled(const TopoDS_Shape& solid, const KernelResult& moved,
                               const std::vector<TopoDS_Face>& strips, const std::vector<TopoDS_Face>& now);

// Behind a bevel, a rib may end on the plane of the wall, with a groove between them. Where the wall moves, the end of
// the rib and the wall on its other side go along: those that are not among `walls`.
std::vector<TopoDS_Face> AroundGrooves(const TopoDS_Shape& solid, const std::vector<BevelToKeep>& bevels,
                                       const std::vector<TopoDS_Face>& walls);

// Cuts off the ramps that bevels leave where some faces have sunk past their lower ends, such as the top of a rib, or
// have stayed below them: the wall goes on there. `faces` are those of the solid that went that way.
KernelResult WithRampsCut(const TopoDS_Shape& solid, const KernelResult& moved, const std::vector<BevelToKeep>& bevels,
                          const std::vector<TopoDS_Face>& faces, const gp_Vec& way);

}  // namespace kernel
