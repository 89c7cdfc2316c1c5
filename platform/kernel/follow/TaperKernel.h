#pragma once
// Rounds between two flat sides that no longer run alongside each other, or whose edge has turned.

#include "ChangeKernel.h"

inline namespace kernel {

// A cylinder that runs on smoothly into two opposite sides becomes a cone when one of them is turned against its axis:
// the end of a slot, the tip of a fin. Does so where all smooth neighbours of the changed faces are such ends, and else
// nothing. A draft is no such turn: it takes the other walls along.
void TaperRoundEnds(FaceChanges& changes);

// A fillet between two flat sides turns with their edge when one of them leans, and keeps its radius: beside a top that
// turns, that of an upright, or of a bevel's end. Does so where all smooth neighbours of the changed faces are such
// fillets, and else nothing; `skipsOthers`: those that can be shaped anew may be left over. Tells whether it did.
bool TurnFillets(FaceChanges& changes, bool skipsOthers = false);

}  // namespace kernel
