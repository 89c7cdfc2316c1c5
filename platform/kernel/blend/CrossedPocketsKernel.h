#pragma once
#include <TopoDS_Face.hxx>
#include <gp_Vec.hxx>
#include <optional>

#include "ResultKernel.h"

inline namespace kernel {

// Moves a pocket, slot or tunnel with square sides that other holes and pockets open into, or that a broken edge runs
// across, as the box that cut it: what these have taken of its corners is cut where it gets to, and what it leaves is
// as if it had never been there. Nothing where the faces are no such form.
std::optional<KernelResult> MoveCrossedPocket(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                              const gp_Vec& shift);

}  // namespace kernel
