#pragma once
// Round ends between two flat sides that get wider with the room between these. Exact ones follow by themselves. Each
// function tells whether there are any.

#include "ChangeKernel.h"

inline namespace kernel {

// Letters and outlines from drawings end in half rounds made of free-form pieces, between two flat sides that are
// parallel or nearly so. When one side moves away from the other, the whole end grows in proportion, as the cylinder
// would that was meant. Round corners between other sides keep their radius and slide along the one that stays.
bool GrowRoundEnds(FaceChanges& changes);

// Ends that run into opposite sides at a slight angle, as those of a belt or strap that was drawn by eye. When one side
// moves farther out than the round reaches, that grows with the width and keeps its angles.
bool GrowKinkedEnds(FaceChanges& changes);

}  // namespace kernel
