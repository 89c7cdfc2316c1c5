#pragma once
// Where two shapes meet.

#include "ResultKernel.h"

inline namespace kernel {

// Their common volumes; without any the faces in which they touch; else the edges, else the points. Null when they do
// not meet. The history leads from faces, edges and vertices of both shapes to their parts in the result, and generates
// new ones from the faces and edges that they lie on.
KernelResult CommonPart(const TopoDS_Shape& a, const TopoDS_Shape& b);

}  // namespace kernel
