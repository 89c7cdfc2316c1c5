#pragma once
// Rounds beside shifted faces whose other side is missing.

#include "ChangeKernel.h"

inline namespace kernel {

// A hollow solid may be open right where a round begins, a wall rounded as far as it is thick, or a round cut through
// along its way: nothing but the shifted face tells where such a round belongs. It goes with that as it is, and so does
// the end of the wall between an outer and an inner round. A round whose other end stays is left alone.
void TakeOpenRoundsAlong(FaceChanges& changes);

}  // namespace kernel
