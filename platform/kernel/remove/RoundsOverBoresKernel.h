#pragma once
// Rounds in the corner of a pocket that a bore cuts a little.

#include "GainKernel.h"
#include "ResultKernel.h"

inline namespace kernel {

// Built anew beside a bore, such a round rolls over the bore's border and cuts in too deep there. It was there first:
// this gives it its cylinder back, cut by the bore. `steps` lead to the solid that gets it, in which the `exchanged`
// faces are others than `before`; what looked like that then stays.
void LetRoundsRunOverBores(const TopoDS_Shape& before, const FacesOfTwo& exchanged, KernelResult& steps);

}  // namespace kernel
