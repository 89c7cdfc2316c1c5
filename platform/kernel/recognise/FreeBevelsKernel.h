#pragma once
// Bevels that are free forms: those of edges that are neither straight nor round, such as the mouth of a hole in a
// leaning side.

#include <optional>

#include "ChamferFeaturesKernel.h"
#include "FaceGraph.h"

inline namespace kernel {

// Where parts were joined whose sides differ by a hair, a bevel begins that much below its side, with a face as narrow
// between them: a ledge that nobody sees. The side behind the one at a border. Nothing when the face there is none.
struct SideOverLedge {
  int ledge, side;
  double bend, height;  // from the bevel to its side
};
std::optional<SideOverLedge> FindSideOverLedge(const FaceGraph& graph, int bevel, int border);

// Whether a strip can lean so on a support: by 10 to 75 degrees, however a file has rounded them.
bool IsBendOfBevel(double bend);

// The strip that a face is. Nothing unless it has the same widths everywhere, measured square to the edge where its
// sides would meet, and runs straight from one side to the other: slopes, transitions and lofted faces do not.
std::optional<Bevel> FindFreeBevel(const FaceGraph& graph, int face);

}  // namespace kernel
