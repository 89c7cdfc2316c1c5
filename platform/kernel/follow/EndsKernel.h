#pragma once
// Round ends between two flat sides.

#include "ChangeKernel.h"

inline namespace kernel {

// These get wider with the room between their sides. Exact ones follow by themselves. Each tells whether there are any.
//
// Letters and outlines from drawings end in half rounds made of free-form pieces, between two flat sides that are
// parallel or nearly so. When one side moves away from the other, the whole end grows in proportion, as the cylinder
// would that was meant. Round corners between other sides keep their radius and slide along the one that stays.
bool GrowRoundEnds(FaceChanges& changes);

// Ends that run into opposite sides at a slight angle, as those of a belt or strap that was drawn by eye. When one side
// moves farther out than the round reaches, that grows with the width and keeps its angles.
bool GrowKinkedEnds(FaceChanges& changes);

// A cylinder that runs on smoothly into two opposite sides becomes a cone when one of them is turned against its axis:
// the end of a slot, the tip of a fin. So does a cone, which may become a cylinder again. Does so where all smooth
// neighbours of the changed faces are such ends, and else nothing. A draft is no such turn: it takes the other walls
// along.
void TaperRoundEnds(FaceChanges& changes);

// Flat sides run on smoothly from one round end into another, as those of a lever or of a gear case. Where an end has
// moved or grown, they lean so that they touch both ends again. They are left alone where they touch anything else.
void LeanSidesBetweenRounds(FaceChanges& changes);

}  // namespace kernel
