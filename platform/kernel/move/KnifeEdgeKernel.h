#pragma once
#include "ChangeKernel.h"

inline namespace kernel {

// Whether flat faces that move along their walls would sweep over a space that ends in a knife edge: where such a wall
// runs on smoothly into a face that bends away from the space, as the wall of a pocket into the round of a groove. That
// space cannot be added or taken away; what it runs into has to be sorted out.
bool SweepsToKnifeEdge(FaceChanges& changes);

}  // namespace kernel
