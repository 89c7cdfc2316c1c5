#pragma once
#include "ResultKernel.h"

inline namespace kernel {

// Borders that cross themselves by a little, as files have them where short edges meet: their ends take in what lies
// between. No face or edge comes or goes. A shape that has none, or that cannot be mended so, is returned as it is; very
// large ones are not looked at.
KernelResult WithBordersMended(const TopoDS_Shape& shape);

}  // namespace kernel
