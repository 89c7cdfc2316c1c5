#pragma once
// Free-form patches between fillets. They have no radius that could be kept: where the faces around them change, they
// are shaped anew, so that they still touch all of them.

#include <set>

#include "ChangeKernel.h"

inline namespace kernel {

// The other faces have their new surfaces already. A patch keeps its borders in its own parameters. False, and nothing
// changed, when the patches cannot get smooth.
bool ShapePatches(FaceChanges& changes, const std::set<int>& patches);

// A round along an edge that is neither straight nor a circle looks like a patch, but has a radius to keep.
std::optional<double> RadiusOfRound(FaceChanges& changes, int face);
// Rolls its ball along the faces beside it as they are now. False, and nothing changed, where that finds no way.
bool RollAlongSides(FaceChanges& changes, int face, double radius);

}  // namespace kernel
