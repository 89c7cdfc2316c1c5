#pragma once
// Round faces that run on smoothly from a changed face follow it.

#include "ChangeKernel.h"

inline namespace kernel {

// Adds a change for each face that has to move, grow or widen so that all smooth edges around the changed faces stay
// smooth: fillets first, with their radius kept; then what carries them; radii only change where nothing else helps.
// Leaves the changes alone when there is no way.
void LetSmoothNeighboursFollow(FaceChanges& changes);

// Rolls the balls of all rounds anew whose sides have turned, and those of the rounds that run along these: along
// straight edges and around balls they stay what they are, elsewhere they become free forms with the same radius.
// Patches between them are shaped to fit. Tells whether it found a place for all; else it leaves the changes alone.
bool RollRoundsOfLeaningSides(FaceChanges& changes);

}  // namespace kernel
