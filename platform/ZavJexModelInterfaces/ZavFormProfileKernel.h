#pragma once
#include <TopoDS_Wire.hxx>

// Closed and flat. Of an extruded feature it lies where the feature begins; of a turned one it is the half-section.
struct ZavFormProfile {
  TopoDS_Wire wire;
};
