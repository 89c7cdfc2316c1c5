#pragma once
// What flat faces sweep over between walls that lean or are round, wherever these lead.

#include "SweptPrismsKernel.h"

inline namespace kernel {

// The layer between the old and the new plane of a face and its continuations, as far as the surfaces of their
// neighbours go on to bound it. It gets wider and narrower with these and needs none of them to be there at its other
// end, as where a face gets past a small step. Nothing where a neighbour has no such surface, or the layer no end.
std::optional<SweptPrism> SpaceBetweenWalls(FaceChanges& changes, int face);

}  // namespace kernel
