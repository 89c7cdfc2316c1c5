#pragma once
// Rounds that slots and holes run across, so that they don't reach their sides everywhere. When such a side moves, some
// of it comes to light between the round and the slot, or vanishes there.

#include <TopoDS_Face.hxx>
#include <functional>
#include <optional>
#include <vector>

#include "ResultKernel.h"

inline namespace kernel {

// Flat faces move, by `plainChange` where that leaves such rounds right. Else their corner is sharp while `change`
// moves the faces, and gets round again afterwards. Nothing where no round is cut like that.
std::optional<KernelResult> ChangeWithCornersSharp(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                                   const gp_Vec& shift,
                                                   const std::function<std::optional<KernelResult>()>& plainChange,
                                                   const std::function<KernelResult(const KernelResult&)>& change);

}  // namespace kernel
