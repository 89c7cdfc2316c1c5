#pragma once
#include <TopoDS_Face.hxx>
#include <functional>
#include <gp_Vec.hxx>
#include <optional>

#include "ResultKernel.h"

inline namespace kernel {

using DrillChange = std::function<KernelResult(const TopoDS_Shape& drill, const std::vector<TopoDS_Face>& own)>;

// Changes round holes that others cross as the bodies that drilled them: each comes off the solid with all its pieces,
// and what `change` makes of its body is drilled again. So nothing is left standing in the other holes, and it ends
// where it is to, whichever of them it reaches. Those that end in the middle of it go on doing so where the whole of it
// goes by `shift`. Nothing where the faces are not all of such holes.
std::optional<KernelResult> ChangeCrossedHoles(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                               const DrillChange& change, const gp_Vec& shift = {});

// Takes off a round hole that others end in: these have a floor there afterwards, in its middle, and don't run on
// through the solid. Nothing without such a hole; `faces` keeps those that are still to be removed.
std::optional<KernelResult> RemoveCrossedHole(const TopoDS_Shape& solid, std::vector<TopoDS_Face>& faces);

}  // namespace kernel
