#pragma once
// Rounds whose middle something has cut away, as a hole does that breaks out of a rounded corner.

#include "FaceGraph.h"

inline namespace kernel {

// A cylinder that runs on smoothly at one of its two sides only.
struct RoundPiece {
  int face;
  int border;  // there
};

// Whether two pieces are what is left of one round between their sides.
bool AreOneRound(const FaceGraph& graph, const RoundPiece& one, const RoundPiece& other);

// The other piece of such a round; -1 for all other faces.
int OtherPieceOfRound(const FaceGraph& graph, int face);

}  // namespace kernel
