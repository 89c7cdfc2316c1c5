#pragma once
#include "BlendKernel.h"

inline namespace kernel {

// The kernel makes some plain rounds free forms, as where a side is in pieces: gives those that `result` has brought
// the simple surfaces that they are.
KernelResult WithSimpleRounds(const TopoDS_Shape& before, KernelResult result,
                              const std::vector<FilletRibbon>& ribbons);

}  // namespace kernel
