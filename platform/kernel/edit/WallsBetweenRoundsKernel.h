#pragma once
// Walls that come back between the rounds of a plate.

#include <gp_Vec.hxx>
#include <optional>

#include "ReintersectKernel.h"

inline namespace kernel {

// Rounds along both edges of a plate may fill its thickness, so that nothing is left of the wall between them, while it
// still stands beside them: where the plate is thicker, or in its corners. When the plate gets thicker, the rounds keep
// their radii, and the wall runs on between them. Nothing when no such rounds run along the faces.
std::optional<KernelResult> MoveWithWallsBetweenRounds(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                                       const gp_Vec& way, const std::vector<BevelToKeep>& bevels);

}  // namespace kernel
