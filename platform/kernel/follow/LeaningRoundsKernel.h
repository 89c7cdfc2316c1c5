#pragma once
// Rounds around flat sides that lean or turn.

#include "ChangeKernel.h"

inline namespace kernel {

// Rolls the balls of all rounds anew whose sides have turned, and those of the rounds that run along these: along
// straight edges and around balls they stay what they are, elsewhere they become free forms with the same radius.
// Patches between them are shaped to fit. Tells whether it found a place for all; else it leaves the changes alone.
bool RollRoundsOfLeaningSides(FaceChanges& changes);

}  // namespace kernel
