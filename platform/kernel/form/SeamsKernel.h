#pragma once
#include "ResultKernel.h"

inline namespace kernel {

// Files that write few digits lead the borders of a closed face a little past its seam, so that they cross it; such a
// face falls to pieces when it is divided. Their images meet exactly at the seam afterwards. A shape without such faces
// is returned as it is.
KernelResult WithSeamsMet(const TopoDS_Shape& shape);

}  // namespace kernel
