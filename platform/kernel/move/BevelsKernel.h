#pragma once
// Bevels beside a changed face follow it, as rounds do: to where their two sides meet now, with their widths kept.

#include "ChangeKernel.h"
#include "ReintersectKernel.h"

inline namespace kernel {

// Adds a change for each round (TangencyKernel) and each bevel that has to go along with the changed faces, and for the
// corners between bevels. A bevel that has a change of its own already goes where that leads. Throws KernelFailure when
// a bevel cannot keep its widths.
void LetNeighboursFollow(FaceChanges& changes, const std::vector<BevelToKeep>& bevels);

// The same bevels, with the pieces of their chains that no longer reach a side: where the edges of it that they broke
// were short, the next pieces have cut them off from it. Also with pieces that get wider on their way from one bevel to
// the next, or bend too little for a bevel of their own.
std::vector<BevelToKeep> WithPiecesCutOff(const TopoDS_Shape& solid, std::vector<BevelToKeep> bevels);

}  // namespace kernel
