#pragma once
// Corners where rounded edges meet without anything between them.

#include "ResultKernel.h"

inline namespace kernel {

// Rounds that were made one after the other, or on the profiles of a solid, cut each other in its corners. Taken off
// and built at once, they get a patch between them there. Takes out those that were not in `before`.
void BringMitresBack(const TopoDS_Shape& before, KernelResult& now);

}  // namespace kernel
