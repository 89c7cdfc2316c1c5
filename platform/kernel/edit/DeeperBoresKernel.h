#pragma once
#include <TopoDS_Face.hxx>
#include <gp_Vec.hxx>

#include "ResultKernel.h"

inline namespace kernel {

// A bore that sinks with its wall and its floor past the floor of another one that it overlaps: takes away what is left
// of that floor within it. The faces are those of the solid before, and `moved` is what became of it.
void ClearDeeperBore(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces, const gp_Vec& shift,
                     KernelResult& moved);

}  // namespace kernel
