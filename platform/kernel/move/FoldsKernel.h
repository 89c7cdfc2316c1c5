#pragma once
// Where two faces lie back on each other along an edge, without material or without room between them.

#include "CombineKernel.h"
#include "GainKernel.h"

inline namespace kernel {

// Whether a change brought new ones, as a round that runs on beyond the side that it leads into.
bool FoldsBack(const SolidChange& change);

// A flat face that gets past the rounds beside it sweeps over a prism whose walls only touch these: a crack is left
// between both where space was added, or a burr where it was taken away. This is filled or cut off, too, as far as the
// other side of each round, so that the face runs on to the rounds themselves. `after` is the solid with the space.
KernelResult WithoutFoldsBesideRounds(const TopoDS_Shape& before, const TopoDS_Shape& after, BooleanKind kind);

}  // namespace kernel
