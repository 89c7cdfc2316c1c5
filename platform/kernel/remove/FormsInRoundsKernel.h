#pragma once
// Holes and pins that end in the round or bevel between a flat face and the wall beside it. Only their end is off while
// the face moves; FormsAsideKernel.h takes off all of what stands on such a round, or is cut into it from above.

#include "KernelBasics.h"
#include "ReintersectKernel.h"

inline namespace kernel {

// Flat faces get past such forms: the ground before a wall rises above the lower side of its holes, or the top of a
// block sinks below the upper side of its pins. These stay where they are, and as long as the round still reaches them;
// a hole that leads outside goes on through the ground. `change` gets the solid without them beside the round. Nothing
// where there are none.
std::optional<KernelResult> ChangePastForms(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                            const gp_Vec& way, const std::vector<BevelToKeep>& bevels,
                                            const std::function<KernelResult(const KernelResult&)>& change);

}  // namespace kernel
