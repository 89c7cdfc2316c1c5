#pragma once
// Round ends between two flat sides that no longer run alongside each other.

#include "ChangeKernel.h"

inline namespace kernel {

// A cylinder that runs on smoothly into two opposite sides becomes a cone when one of them is turned against its axis:
// the end of a slot, the tip of a fin. So does a cone, which may become a cylinder again. Does so where all smooth
// neighbours of the changed faces are such ends, and else nothing. A draft is no such turn: it takes the other walls
// along.
void TaperRoundEnds(FaceChanges& changes);

}  // namespace kernel
