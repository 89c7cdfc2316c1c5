#pragma once
#include <TopoDS_Face.hxx>
#include <vector>

#include "ResultKernel.h"

inline namespace kernel {

// A flat face as a solid has it, and as somebody gave it once. That one may stand where it does by a location.
struct GivenFace {
  TopoDS_Face own, given;
};

// The way back from normal form, for solids that leave: round faces and edges that close on themselves become whole
// again. What cannot be joined soundly stays in pieces. Flat faces that somebody gave once, or that the solid has, are
// in the result as they are, wherever it has the same.
KernelResult WholeFaces(const TopoDS_Shape& solid, const std::vector<GivenFace>& given = {});

}  // namespace kernel
