#pragma once
#include "ResultKernel.h"

inline namespace kernel {

// Where three rounds meet in a corner, a ball often has a pole of its surface in one of its own corners. A wall with a
// pole counts as one without four sides; so its surface turns until both poles lie beside the face. A solid without
// such balls is returned as it is.
KernelResult WithPolesAside(const TopoDS_Shape& solid);

}  // namespace kernel
