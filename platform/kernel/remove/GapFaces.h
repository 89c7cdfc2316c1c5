#pragma once
// Makes the faces that close a gap as planned.

#include <optional>

#include "GapKernel.h"
#include "GapPlan.h"
#include "GapRim.h"

inline namespace kernel {

// Nothing when the plan does not give sound faces; `twists` becomes true when their borders run across each other.
std::optional<ClosedGap> MakeGapFaces(const GapRim& rim, const GapPlan& plan, bool& twists);

}  // namespace kernel
