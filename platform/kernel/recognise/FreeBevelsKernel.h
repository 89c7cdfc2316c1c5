#pragma once
// Bevels that are free forms: those of edges that are neither straight nor round, such as the mouth of a hole in a
// leaning side.

#include <optional>

#include "ChamferFeaturesKernel.h"

inline namespace kernel {

// Whether a strip can lean so on a support: by 10 to 75 degrees, however a file has rounded them.
bool IsBendOfBevel(double bend);

// The strip that a face is. Nothing unless it has the same widths everywhere, measured square to the edge where its
// sides would meet, and runs straight from one side to the other: slopes, transitions and lofted faces do not.
std::optional<Bevel> FindFreeBevel(const FaceGraph& graph, int face);

}  // namespace kernel
