#pragma once
#include "ResultKernel.h"

inline namespace kernel {

// What can be done beside a ball must not depend on where its poles lie, which nobody sees. Balls that meet their
// neighbours in sharp borders get them in the middle of the largest one; a solid that has none to turn is returned as
// it is.
KernelResult WithUprightBalls(const TopoDS_Shape& solid);

}  // namespace kernel
