#pragma once
// Bores and bosses that get another radius the way they were made: by cutting and drilling.

#include <optional>

#include "ReintersectKernel.h"

inline namespace kernel {

// For bores, and bosses between flat ends that are square to them, where their faces cannot simply be offset; each
// offset is of one. They may run into others on their way, or leave them: a wider bore and a narrower boss are cut, a
// narrower bore and one that is open to another are closed and drilled again. Nothing for other faces, for bosses that
// get wider, and where something stands above the mouth of a bore within its new radius.
std::optional<KernelResult> RemakeRoundForms(const TopoDS_Shape& solid, const std::vector<FacesToOffset>& offsets);

}  // namespace kernel
