#pragma once
#include "SweptFeaturesKernel.h"

inline namespace kernel {

// A pad or pocket whose sides lean, as they do for moulds: one extrusion with a draft where all lean alike. Else, of
// flat ones, a straight one followed by a wedge for each side. Nothing for any other feature.
std::vector<Extrusion> DraftedFormOf(const FormFeature& feature);

// A pocket between flat and round sides that all lean alike, as slots for moulds do, whatever its mouth and floor are
// rounded with. `SlotSizeOf` tells whether it is a slot.
std::optional<Extrusion> DraftedSlotOf(const FormFeature& pocket);

// The body itself, or what stands anywhere on it, by a flat end from which all sides lean alike; pockets by their
// floor.
std::vector<Extrusion> DraftedPads(const FaceGraph& graph);

}  // namespace kernel
