#pragma once
// Makes the faces that close a gap as planned.

#include <optional>

#include "GapKernel.h"
#include "GapPlan.h"
#include "GapRim.h"

// Nothing when the plan does not give sound faces.
std::optional<ClosedGap> MakeGapFaces(const GapRim& rim, const GapPlan& plan);
