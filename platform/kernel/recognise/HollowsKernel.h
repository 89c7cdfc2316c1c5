#pragma once
#include "FormFeaturesKernel.h"

inline namespace kernel {

// Notches, grooves, ribs and teeth: forms without a closed border of their own, as they repeat along a solid. A hollow
// is what lies between inner edges, a ridge what stands between hollows. Some faces belong to both; nothing of `known`
// belongs to any.
// The floor of a groove all around a shaft is none of those: it passes for a pin between the sides.
std::vector<FormFeature> RecogniseHollowsAndRidges(const FaceGraph& graph, const std::vector<FormFeature>& known);

// Whether a round face faces its axis, as the wall of a bore does. Flat ones never do.
bool IsHollow(const TopoDS_Face& face);

}  // namespace kernel
