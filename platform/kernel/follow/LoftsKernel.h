#pragma once
#include "ChangeKernel.h"

inline namespace kernel {

// Free forms that lead from one flat outline to another, as lofts do. Where faces around one of these have changed, it
// goes with them, the other stays, and all between is led on. Comes after the other neighbours have found their places.
// False when there are none.
bool LeadLoftsOn(FaceChanges& changes);

// Whether changed faces run on into free forms that may be some, but lean against these here and there. Where they meet
// at an angle all along, they can go on doing so.
bool RunOnIntoLofts(FaceChanges& changes);

}  // namespace kernel
