#pragma once
// Walls that two rounds have left nothing of: a ledge is just as high as the rounds at its foot and its head.

#include <TopoDS_Face.hxx>
#include <optional>
#include <vector>

#include "ResultKernel.h"

inline namespace kernel {

// Takes rounds off that meet another one so. The wall comes back where they met, and reaches as far as the removed one
// did; otherwise the one that stays would run on until it turns back. `faces` keeps those that are still to go, as they
// are then. Nothing, and the same faces, where there is no such round.
std::optional<KernelResult> RemoveRoundsBeforeWall(const TopoDS_Shape& solid, std::vector<TopoDS_Face>& faces);

}  // namespace kernel
