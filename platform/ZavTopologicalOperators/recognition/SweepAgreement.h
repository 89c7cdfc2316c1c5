#pragma once
// Lets the volumes of a partition agree on their ways.

#include "SweepPlanKernel.h"

inline namespace kernel {

// More walls for volumes that share theirs and fill a solid, so that these agree on their ways: what one prints on
// another is carried on through it, and through those behind it. `skin` has just these walls; null where they help
// little.
SweepPlan ImproveSweeps(const std::vector<TopoDS_Shape>& volumes, double enough);
// Walls between volumes of such a partition that can be swept as one, also where only one of them could be before.
std::vector<TopoDS_Face> FindNeedlessWalls(const std::vector<TopoDS_Shape>& volumes);

}  // namespace kernel
