#pragma once
// Round faces that run on smoothly from a changed face follow it.

#include "ChangeKernel.h"

inline namespace kernel {

// Adds a change for each face that has to move, grow or widen so that all smooth edges around the changed faces stay
// smooth: fillets first, with their radius kept; then what carries them; radii only change where nothing else helps.
// Leaves the changes alone when there is no way.
void LetSmoothNeighboursFollow(FaceChanges& changes);

}  // namespace kernel
