#pragma once
// Walls that are used up between what moves and what lies beyond them.

#include "ChangeKernel.h"
#include "SweptPrismsKernel.h"

inline namespace kernel {

// The solid without walls that are lower than the way of the face beside them. The bevel around a shallow pocket ends
// on the floor then, and a top gets onto the bevels of a pad that stands on it. The new border still lies where the old
// one of the bevel was. `onlyByBevels` is for parts of a way: a top may get past the whole pad on the rest. Null where
// there are none.
KernelResult WithoutLowWalls(const TopoDS_Shape& solid, FaceChanges& changes, bool onlyByBevels);

// What a face takes away together with the bevels around it, where they sink along walls into those of the other side,
// or into that side, as a countersink does.
struct UsedUpWalls {
  SweptPrism sunk;
  std::vector<TopoDS_Face> walls;  // of which nothing is left
};
// Nothing where no wall is used up, or one leads on to something else than a bevel.
std::optional<UsedUpWalls> WallsUsedUp(FaceChanges& changes, const std::set<int>& bevels);

}  // namespace kernel
