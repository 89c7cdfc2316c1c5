#pragma once
// Cuts a solid as another one was cut that it looks like.

#include "SweepPlanKernel.h"

inline namespace kernel {

// The walls between the volumes of that one, but for those that this one does not need. Where the other one lacks small
// forms, its walls end beside these, and whole volumes may hang together here. They are for plans of their own.
SweepPlan CarryPlan(const std::vector<TopoDS_Shape>& volumes, const TopoDS_Shape& solid,
                    const SweepNeighbours& neighbours);

}  // namespace kernel
