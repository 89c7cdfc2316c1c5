#pragma once
// Pockets whose walls are gone: a bevel around the mouth has met the round around the floor.

#include <TopoDS_Face.hxx>
#include <gp_Vec.hxx>
#include <optional>

#include "ResultKernel.h"

inline namespace kernel {

// Takes off the bevel around the mouth of such a pocket. The walls come back, square to the floor, and the round runs
// on into them; otherwise it would turn back over the floor. Nothing for all other faces.
std::optional<KernelResult> RemoveBevelBeforeWall(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces);

// Moves the floor of such a pocket away from the bevel: there is room for the walls again, and the bevel is as wide as
// the one that swallowed them. Nothing for all other moves.
std::optional<KernelResult> DeepenBelowBevel(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                             const gp_Vec& move);

}  // namespace kernel
