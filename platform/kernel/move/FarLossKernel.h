#pragma once
// What a change takes away beyond a gap.

#include "SweptRegionKernel.h"

inline namespace kernel {

// Flat faces that get wider on their way inwards may take away what lies beyond a gap: a bevel that sinks through its
// tooth reached the next ones. This is the loss without that: what hangs on the faces, and what they run right into.
// Nothing when that is all.
std::optional<SweptPrism> LossNearby(FaceChanges& changes, const TopoDS_Shape& solid, const KernelResult& after);

}  // namespace kernel
