#pragma once
// Walls that are used up between the bevels of a plate that gets thinner.

#include "SweptPrismsKernel.h"

inline namespace kernel {

// What a face takes away together with the bevels around it, where they sink along walls into those of the other side,
// or into that side, as a countersink does.
struct UsedUpWalls {
  SweptPrism sunk;
  std::vector<TopoDS_Face> walls;  // of which nothing is left
};
// Nothing where no wall is used up, or one leads on to something else than a bevel.
std::optional<UsedUpWalls> WallsUsedUp(FaceChanges& changes, const std::set<int>& bevels);

}  // namespace kernel
