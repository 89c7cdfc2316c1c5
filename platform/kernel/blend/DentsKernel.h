#pragma once
// Dents and pads that are as low as the rounds around their floor or top.

#include <TopoDS_Face.hxx>
#include <optional>
#include <vector>

#include "ResultKernel.h"

inline namespace kernel {

// Takes off all that leads from a flat floor or top to the face around it, where that begins upright: the walls of
// which it had left nothing stand again, all along that border. `faces` keeps those that are still to go, as they are
// then. Nothing, and the same faces, where there is no such form.
std::optional<KernelResult> RemoveRoundsOfDents(const TopoDS_Shape& solid, std::vector<TopoDS_Face>& faces);

}  // namespace kernel
