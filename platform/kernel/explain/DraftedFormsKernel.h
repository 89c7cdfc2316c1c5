#pragma once
#include "SweptFeaturesKernel.h"

inline namespace kernel {

// A pad or pocket whose sides lean, as they do for moulds: one extrusion with a draft where all lean alike. Else, of
// flat ones, a straight one followed by a wedge for each side. Nothing for any other feature.
std::vector<Extrusion> DraftedFormOf(const FormFeature& feature);

// A feature between flat and round sides all around that lean, as moulded ones do, whatever its rim and its other end
// are rounded with. Its draft is 0 where they lean differently. `SlotSizeOf` tells whether it is a slot.
std::optional<Extrusion> LeaningFormOf(const FormFeature& feature);

// The body itself, or what stands anywhere on it, by a flat end from which all sides lean alike; pockets by their
// floor.
std::vector<Extrusion> DraftedPads(const FaceGraph& graph);

}  // namespace kernel
