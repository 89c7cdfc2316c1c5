#pragma once
// Explains a whole solid by how it looks along one direction.

#include "SweptFeaturesKernel.h"

inline namespace kernel {

// In order: from a level across the direction, what looks away from it is an extrusion up to there, and what looks back
// is cut out again, the farthest first. Faces that hang together are one such end, unless they stand over each other.
// Nothing where free forms turn over along every direction, and where it would take too many features.
std::vector<Extrusion> ReliefOf(const FaceGraph& graph);

}  // namespace kernel
