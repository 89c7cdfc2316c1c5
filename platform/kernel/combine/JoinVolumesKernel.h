#pragma once
// Takes walls out between solids, and puts them back.

#include <TopoDS_Face.hxx>

#include "ResultKernel.h"

inline namespace kernel {

// Solids that share faces, without some of these: what such a face parted becomes one solid, without edges between
// faces that continue each other there. The other solids stay the same objects.
KernelResult JoinAcross(const TopoDS_Shape& solids, const std::vector<TopoDS_Face>& walls);

// Solids that an edit has changed, and those beside them that it left alone: they share again what lies between them.
// Where a changed one has come to lie, the others give way. Edges of `formerBorders` go where they part one surface.
KernelResult GlueVolumes(const std::vector<TopoDS_Shape>& changed, const std::vector<TopoDS_Shape>& others,
                         const std::vector<TopoDS_Shape>& formerBorders);

}  // namespace kernel
