#pragma once
// Lets the volumes of a partition agree on their ways.

#include "SweepPlanKernel.h"

inline namespace kernel {

// More walls for volumes that share theirs and fill a solid, so that these agree on their ways: what one prints on
// another is carried on through it, and through those behind it. `skin` has just these walls; null where they help
// little.
SweepPlan ImproveSweeps(const std::vector<TopoDS_Shape>& volumes, double enough);

}  // namespace kernel
