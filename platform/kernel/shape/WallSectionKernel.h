#pragma once

#include "KernelBasics.h"

inline namespace kernel {

// Where faces run through a plane, as edges that share their vertices: lines of flat faces, and arcs of round ones that
// stand across it. None when the faces do not close a ring there. Nothing when this cannot tell, as with free forms:
// the kernel's section can, for a hundred times the effort.
std::optional<std::vector<TopoDS_Edge>> WallSection(const std::vector<TopoDS_Face>& walls, const gp_Pln& plane);

}  // namespace kernel
