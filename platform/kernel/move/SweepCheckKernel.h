#pragma once
// Whether a solid can be what became of another one when some of its faces moved. Looks at what changed alone.

#include "ChangeKernel.h"
#include "GainKernel.h"

inline namespace kernel {

// Whether a solid gained or lost no more than the changed faces can have swept over. A result with faces on the wrong
// side of the material can pass every other check. Where faces run into others on their way, they may have been as
// large in between as the solid is wide.
bool SweepIsPlausible(const TopoDS_Shape& before, const FacesOfTwo& exchanged, const BRepTools_History& history,
                      const FaceChanges& changes, bool runIntoOthers);

// Whether all changed faces that are flat, or get another size, shift outwards (1) or inwards (-1); 0 for any other
// change.
int SideOf(const FaceChanges& changes);
// Whether a change to one side took nothing away (1), or added nothing (-1). Asks the corners and the middles of
// changed faces.
bool KeepsToSide(int side, const SolidChange& change);

// What is wrong, in words, with the outcome of a whole edit that moved faces and did more besides, such as taking
// fillets off and putting them back: too much gained or lost, or a flat face that is not where its way leads. Empty
// when nothing is.
struct Sweep {
  TopoDS_Face face;
  gp_Trsf way;
};
ZavReason FaultOfMove(const SolidChange& change, const std::vector<Sweep>& sweeps);
// Of that, the first face that is neither where its way leads nor has gone on it; null without one. Fillets may be off.
const Sweep* FindAstray(const SolidChange& change, const std::vector<Sweep>& sweeps);
inline bool HaveArrived(const SolidChange& change, const std::vector<Sweep>& sweeps) {
  return !FindAstray(change, sweeps);
}

// The same for faces that gave way to skins: no more is gained or lost than there is room between.
struct Replacement {
  std::vector<TopoDS_Face> faces;
  TopoDS_Shape skin;
};
ZavReason FaultOfReplacement(const SolidChange& change, const std::vector<Replacement>& replacements);

}  // namespace kernel
