#pragma once
// What moves with shifted faces as one piece.

#include "ChangeKernel.h"

inline namespace kernel {

// The motion that all changed faces share, when it is a shift.
std::shared_ptr<const gp_Trsf> ShiftOf(const FaceChanges& changes);

// Where faces shift along the walls around them, the rounds and bevels at these and the free-form patches in their
// corners go along as they are: whatever followed alone would only come close. None when there are no such patches,
// unless they are not needed, or something runs on from them that cannot come along.
using BevelSides = std::map<int, std::set<int>>;  // by the face of a bevel: those that it runs along
struct Companions {
  std::vector<int> faces;
  std::shared_ptr<const gp_Trsf> way;  // along the walls, which may lean
};
Companions CompanionsOf(FaceChanges& changes, const BevelSides& bevels, bool needsPatches = true);
// Of a group with bevels that something else runs on from: as much as can come along on the way of the
// changed faces. The rest has to follow in its own way. None, unless there are pieces of chains that are no bevels by
// themselves, as where a slot has cut one off: these would stay behind.
Companions SomeCompanionsOf(FaceChanges& changes, const BevelSides& bevels);
void TakeAlong(FaceChanges& changes, const Companions& companions);

// Whether a free form may lie where rounds meet: builders make it as smooth as they can, which may be a few degrees
// off.
bool FillsCorner(FaceChanges& changes, int face);

}  // namespace kernel
