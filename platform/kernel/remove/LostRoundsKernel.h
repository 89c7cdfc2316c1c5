#pragma once
// Rounds that an offset leaves no radius.

#include <optional>
#include <vector>

#include "ReintersectKernel.h"

inline namespace kernel {

// The solid without such rounds, where the sides that they run into smoothly are offset as well: these meet in sharp
// edges then, as in a solid that is hollowed with a wall as thick as its rounds. `offsets` follows, without the rounds.
// Nothing where there are none, or where others would shrink away.
std::optional<KernelResult> WithoutLostRounds(const TopoDS_Shape& solid, std::vector<FacesToOffset>& offsets);

}  // namespace kernel
