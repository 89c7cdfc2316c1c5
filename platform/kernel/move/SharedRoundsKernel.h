#pragma once
#include <TopoDS_Face.hxx>
#include <gp_Trsf.hxx>
#include <optional>
#include <vector>

#include "ResultKernel.h"

inline namespace kernel {

// Grooves may part a flat side, but not the rounds beside it, so that no round can follow one piece alone. All pieces
// move then, and what lies beyond the walls of the grooves stays as it was: these grow, and part the rounds, too. Empty
// where nothing of that kind stands in the way.
std::optional<KernelResult> MoveBesideOthers(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                             const gp_Trsf& motion);

}  // namespace kernel
