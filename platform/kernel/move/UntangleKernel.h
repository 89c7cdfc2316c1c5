#pragma once
// Makes a sound solid of faces that run through each other.

#include <TopoDS_Face.hxx>
#include <vector>

#include "GainKernel.h"
#include "ResultKernel.h"

inline namespace kernel {

// Overrun faces would stay as borders, with the material on their wrong side. The same faces arranged a little
// otherwise come to the same end.
struct TurnedFaces : KernelFailure {
  using KernelFailure::KernelFailure;
};

// Free forms lie almost on each other. Their intersection takes as long however the faces are arranged.
struct EndlessCrossing : KernelFailure {
  using KernelFailure::KernelFailure;
};

struct CrossedFace {
  TopoDS_Face face;
  bool isPassed = false;  // a face beside it has gone beyond its other end, as over a boss: it bounds a recess now
};

// The faces bound a closed region, as those of a solid do, but may cross each other; the borders of the `crossed` ones
// may even cross themselves or run the wrong way round. What they enclose more often from inside than from outside is
// kept: folds that have turned inside out vanish, parts that have grown into each other become one. The history leads
// from the given faces, edges and vertices to those of the solid. Throws KernelFailure when nothing is left. `before`
// is the sound solid that they come from: faces that it had are not compared with each other. Rounds that were overrun
// give way to the faces beside them, but not where these have passed them; `allGiveWay`: so do all others, which costs
// far more, and may fill or open more than was meant.
KernelResult Untangle(const std::vector<TopoDS_Face>& faces, const std::vector<CrossedFace>& crossed,
                      const TopoDS_Shape& before, bool allGiveWay = false);

// What a solid has lost that became another one; what it has gained, when they are swapped. Costs what differs, while a
// difference of bodies compares all their faces.
TopoDS_Shape LostSpace(const TopoDS_Shape& before, const TopoDS_Shape& after);

// What lies between faces of a solid and those that come in their place, which may run through others, and the
// `crossed` ones through their own borders. Both null where there is nothing. The history leads from the new cells to
// those around the space.
struct SpaceBetween {
  TopoDS_Shape gained, lost;
  Handle(BRepTools_History) history = new BRepTools_History;
};
SpaceBetween CellsBetween(const FacesOfTwo& exchanged, const std::vector<TopoDS_Face>& crossed);

}  // namespace kernel
