#pragma once
// Bores that get wider the way they were made: by cutting.

#include <optional>

#include "ReintersectKernel.h"

inline namespace kernel {

// For one bore between flat mouths or floors that are square to it, whatever it runs into on its way. Nothing for other
// faces, and where material stands above a mouth within the new radius.
std::optional<KernelResult> WidenByCutting(const TopoDS_Shape& solid, const std::vector<FacesToOffset>& offsets);

}  // namespace kernel
