#pragma once
// Ledges that nobody sees: where parts were joined whose sides differ by a hair, a bevel begins that much below its
// side, with a face as narrow between them.

#include <optional>

#include "FaceGraph.h"

inline namespace kernel {

// The side of a bevel behind a ledge at one of its borders. Nothing when the face there is none.
struct SideOverLedge {
  int ledge, side;
  double bend, height;  // from the bevel to its side
};
std::optional<SideOverLedge> FindSideOverLedge(const FaceGraph& graph, int bevel, int border);

}  // namespace kernel
