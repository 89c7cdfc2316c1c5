#pragma once
#include "ResultKernel.h"

inline namespace kernel {

// Faces of files that lie between two edges which are one but for the last digits go, and one of the edges takes the
// place of both: such a face would cross itself as soon as it gets longer.
KernelResult WithoutNeedleFaces(const TopoDS_Shape& shape);

}  // namespace kernel
