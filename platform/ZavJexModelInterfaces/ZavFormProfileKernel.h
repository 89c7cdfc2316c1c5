#pragma once
#include "SweptFeaturesKernel.h"

// Closed and flat. Of an extruded feature it lies where the feature begins; of a turned one it is the half-section.
struct ZavFormProfile {
  TopoDS_Wire wire;
  std::vector<TopoDS_Wire> windows = {};  // in an extruded one
  std::array<std::optional<SweptSheet>, 2> between = {};  // surfaces on which an extruded one begins and ends
};
