#pragma once
#include <optional>

#include "ReintersectKernel.h"

inline namespace kernel {

// A hinge may stand flush with its wall, so that its round side touches that along a line and turns back. When the wall
// moves inwards, nothing leads from there to its new place: it moves without what stands on it, and this gets a foot as
// high as the way. Empty where nothing stands on the faces so.
std::optional<KernelResult> MoveBelowForms(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                           const gp_Trsf& motion, const std::vector<BevelToKeep>& bevels);

}  // namespace kernel
