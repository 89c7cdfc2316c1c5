#pragma once
// Explains a whole solid by how it looks along one direction.

#include "SweptFeaturesKernel.h"

inline namespace kernel {

// In order: from a level across the direction, what looks away from it is an extrusion up to there, and what looks back
// is cut out again, the farthest first. So each face that does not run along the direction takes a feature. Nothing
// where free forms end the solid along every direction, and where it would take too many.
std::vector<Extrusion> ReliefOf(const FaceGraph& graph);

}  // namespace kernel
