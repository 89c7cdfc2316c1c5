#pragma once
#include "SweptFeaturesKernel.h"

inline namespace kernel {

// A pad or pocket whose flat sides lean, as they do for moulds: its wider outline raised, and for each side a wedge
// that takes off, or of a pocket puts back, what that is too much. Nothing for any other feature.
std::vector<Extrusion> DraftedFormOf(const FormFeature& feature);

}  // namespace kernel
