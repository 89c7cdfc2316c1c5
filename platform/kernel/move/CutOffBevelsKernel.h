#pragma once
#include "ReintersectKernel.h"

inline namespace kernel {

// The same bevels, with the pieces of their chains that no longer reach a side: where the edges of it that they broke
// were short, the next pieces have cut them off from it. Also with pieces that get wider on their way from one bevel to
// the next, or bend too little for a bevel of their own.
std::vector<BevelToKeep> WithPiecesCutOff(const TopoDS_Shape& solid, std::vector<BevelToKeep> bevels);

}  // namespace kernel
