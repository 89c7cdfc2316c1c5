#pragma once
#include "ChangeKernel.h"
#include "ReintersectKernel.h"

inline namespace kernel {

// Free-form faces whose surface ends where they meet a face that shifts: nothing of it lies beyond. Their border goes
// along, the opposite one stays, and all between is stretched evenly. False when there are none. Bevels are none: they
// have widths to keep.
bool StretchSkirts(FaceChanges& changes, const std::vector<BevelToKeep>& bevels);

}  // namespace kernel
