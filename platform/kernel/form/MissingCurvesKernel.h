#pragma once
#include "ResultKernel.h"

inline namespace kernel {

// Some files do not tell where edges run on their faces, or run in space: one follows from the other. A shape that
// tells all is returned as it is, and so is one whose edges lack both.
KernelResult WithMissingCurves(const TopoDS_Shape& shape);

}  // namespace kernel
