#pragma once
#include "ResultKernel.h"

inline namespace kernel {

// Edges and corners inside faces that border nothing go: the kernel leaves them where a tool touched a face along a
// line, and some files carry them. Faces that have none stay the same objects.
KernelResult WithoutLooseEdges(const TopoDS_Shape& shape);

}  // namespace kernel
