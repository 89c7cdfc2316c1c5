#pragma once
#include "ChangeKernel.h"

inline namespace kernel {

// Free-form faces whose surface ends where they meet a face that shifts: nothing of it lies beyond. Their border goes
// along, the opposite one stays, and all between is stretched evenly. False when there are none.
bool StretchSkirts(FaceChanges& changes);

}  // namespace kernel
