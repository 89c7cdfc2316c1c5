#pragma once
// Bores and bosses that get another radius the way they were made: by cutting and drilling.

#include <optional>

#include "ReintersectKernel.h"

inline namespace kernel {

// For bores, and bosses between flat ends that are square to them, where their faces cannot simply be offset. They may
// run into others on their way, or leave them: a wider bore and a narrower boss are cut, a narrower bore and one that
// is open to another are closed and drilled again. What stands on the mouth of a bore within its new radius, as the
// foot of a boss, goes where it can be drilled away. Nothing for other faces, and for bosses that get wider.
std::optional<KernelResult> RemakeRoundForms(const TopoDS_Shape& solid, const std::vector<FacesToOffset>& offsets);
// Takes out those bores that get so wide that they cut another border of a side that they end at.
std::vector<FacesToOffset> TakeBoresThatReachOthers(const TopoDS_Shape& solid, std::vector<FacesToOffset>& offsets);

// Bores that get wider than the pocket on whose floor they begin go on to its mouth, instead of leaving a roof over
// them. Leaves the other offsets, for what has come of the solid; nothing when there are no such bores.
std::optional<KernelResult> WidenPastPockets(const TopoDS_Shape& solid, std::vector<FacesToOffset>& offsets);

}  // namespace kernel
