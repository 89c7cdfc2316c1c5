#pragma once
#include "ChangeKernel.h"

inline namespace kernel {

// Free forms that lead from one flat outline to another, as lofts do. Where faces around one of these have changed, it
// goes with them, the other stays, and all between is led on. Comes after the other neighbours have found their places.
// False when there are none.
bool LeadLoftsOn(FaceChanges& changes);

// Whether changed faces lie around one outline of a loft, and none around the other.
bool PullLofts(FaceChanges& changes);

// Free-form faces whose surface ends where they meet a face that shifts: nothing of it lies beyond. Their border goes
// along, the opposite one stays, and all between is stretched evenly. False when there are none. Bevels are none: they
// have widths to keep.
bool StretchSkirts(FaceChanges& changes, const std::set<int>& bevels);
}  // namespace kernel
