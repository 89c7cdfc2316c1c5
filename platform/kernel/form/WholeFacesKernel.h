#pragma once
#include <vector>

#include "GivenFacesKernel.h"

inline namespace kernel {

// The way back from normal form, for solids that leave: round faces and edges that close on themselves become whole
// again. What cannot be joined soundly stays in pieces. Flat faces that somebody gave once, or that the solid has, are
// in the result as they are, wherever it has the same.
KernelResult WholeFaces(const TopoDS_Shape& solid, const std::vector<GivenFace>& given = {});

}  // namespace kernel
