#pragma once
#include "ResultKernel.h"

inline namespace kernel {

// The skin at a distance along the normals, found between parallels to its faces. Each face gets one of its own that
// goes on beyond the sharp edges which open on that side; the parallels cut each other, and the pieces above the faces
// are the skin. So faces may also meet in corners that they don't share, and vanish between others. Refused where gaps
// are left between neighbours.
KernelResult SkinBetweenParallels(const TopoDS_Shape& skin, double distance);

}  // namespace kernel
