#pragma once
// Holes that open in the round or bevel at the foot of a wall, where the ground before it rises.

#include <TopoDS_Face.hxx>
#include <functional>
#include <optional>
#include <vector>

#include "ReintersectKernel.h"

inline namespace kernel {

// Raises flat faces past the lower end of such holes. They stay where they are and go on up to the foot of the wall, as
// holes in a wall without a round do. `change` gets the solid with their mouths filled; they open again afterwards.
// Nothing where there are none.
std::optional<KernelResult> ChangeWithMouthsFilled(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                                   const gp_Vec& way, const std::vector<BevelToKeep>& bevels,
                                                   const std::function<KernelResult(const KernelResult&)>& change);

}  // namespace kernel
