#pragma once
// Flat sides that run on smoothly from one round end into another, as those of a lever or of a gear case.

#include "ChangeKernel.h"

inline namespace kernel {

// Where a round end has moved or grown, the sides lean so that they touch both ends again. They are left alone where
// they touch anything else.
void LeanSidesBetweenRounds(FaceChanges& changes);

}  // namespace kernel
