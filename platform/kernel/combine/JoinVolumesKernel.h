#pragma once
// Takes walls out between solids.

#include <TopoDS_Face.hxx>

#include "ResultKernel.h"

inline namespace kernel {

// Solids that share faces, without some of these: what such a face parted becomes one solid, without edges between
// faces that continue each other there. The other solids stay the same objects.
KernelResult JoinAcross(const TopoDS_Shape& solids, const std::vector<TopoDS_Face>& walls);

}  // namespace kernel
