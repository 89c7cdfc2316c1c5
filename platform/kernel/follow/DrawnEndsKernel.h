#pragma once
// Round ends and corners that a file has drawn as free forms.

#include "ChangeKernel.h"

inline namespace kernel {

// Letters and outlines from drawings end in half rounds made of free-form pieces, between two flat sides that are
// parallel or nearly so. When one side moves away from the other, the whole end grows in proportion, as the cylinder
// would that was meant. Round corners between other sides keep their radius and slide along the one that stays. Exact
// ones follow by themselves. Whether there are any.
bool GrowRoundEnds(FaceChanges& changes);

}  // namespace kernel
