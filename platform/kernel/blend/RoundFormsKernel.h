#pragma once
// Bores and bosses that get another radius the way they were made: by cutting and drilling, and rounds that
// an offset leaves no radius.

#include <optional>
#include <vector>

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

// The solid without rounds that an offset leaves no radius, where the sides that they run into smoothly are offset as
// well: these meet in sharp edges then, as in a solid that is hollowed with a wall as thick as its rounds. `offsets`
// follows, without the rounds. Nothing where there are none, or where others would shrink away.
std::optional<KernelResult> WithoutLostRounds(const TopoDS_Shape& solid, std::vector<FacesToOffset>& offsets);

}  // namespace kernel
