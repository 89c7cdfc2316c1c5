#pragma once
#include "ReintersectKernel.h"

inline namespace kernel {

// A bore may get wider than its counterbore, which then grows with it and vanishes; left where it is, it would stand out.
// Gives what such walls have to be offset by beforehand. Nothing for those that the bores do not get beyond.
std::vector<FacesToOffset> StepsPassed(const TopoDS_Shape& solid, const std::vector<FacesToOffset>& offsets);

}  // namespace kernel
