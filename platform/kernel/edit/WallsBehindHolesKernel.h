#pragma once
// Walls that end in a hole, as those of a slot that it crosses, and begin again beyond it once there is material.

#include <TopoDS_Face.hxx>
#include <functional>
#include <gp_Vec.hxx>
#include <optional>
#include <vector>

#include "ResultKernel.h"

inline namespace kernel {

// Moves flat faces by `change` while such round holes are off, and drills these again. Nothing where all walls show as
// they are.
std::optional<KernelResult> ChangeWithWallsBehindHoles(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                                       const gp_Vec& shift,
                                                       const std::function<KernelResult(const KernelResult&)>& change);

}  // namespace kernel
