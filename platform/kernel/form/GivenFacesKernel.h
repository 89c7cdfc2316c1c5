#pragma once
#include <TopoDS_Face.hxx>
#include <vector>

#include "ResultKernel.h"

inline namespace kernel {

// A flat face as a solid has it, and as somebody gave it once. That one may stand where it does by a location.
struct GivenFace {
  TopoDS_Face own, given;
};

// A solid that leaves, with flat faces as they were given, wherever it still has the same: whoever has marked them
// finds them again. Changes faces of the solid, which must be a copy; the given ones stay as they are.
KernelResult WithGivenFaces(const TopoDS_Shape& solid, const std::vector<GivenFace>& given);

}  // namespace kernel
