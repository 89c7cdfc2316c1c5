#pragma once
// Closes the gap that faces leave when they go: the faces around it grow until they meet. Free-form walls end where
// their surface does; modellers often trim that to the face, or draw the wall just up to the floor.

#include <Bnd_Box.hxx>

#include "FaceNet.h"
#include "GapRim.h"
#include "KernelBasics.h"

inline namespace kernel {

struct ClosedGap {
  struct Stretch {  // a piece of an edge where none was before
    Handle(Geom_Curve) curve;
    double from = 0, to = 0;
    Bnd_Box box;
    int faces[2] = {-1, -1};
  };
  std::vector<std::pair<int, TopoDS_Face>> faces;  // what replaces each face around the gap; null: it is gone
  Handle(BRepTools_History) history;
  std::vector<Stretch> stretches;
  bool turnsFace = false;            // the other side of a face bounds the solid now
  bool losesFace = false;            // nothing is left between the neighbours of a face, as of the sides of a rib
  std::vector<TopoDS_Shape> parted;  // its corners that now lie within an edge
  std::vector<TopoDS_Shape> beside;  // edges where other faces than before meet now, perhaps on one surface
  bool endsMidway = false;  // an edge goes on beyond such a face: what was removed ended there, and could not return
};

// Keeps surfaces, lines and conics exact and touches only the faces around the gap. `removed` are connected faces of
// the net. Nothing when the faces around do not close the gap; the net is left alone. With `forNow`, what was removed
// shall return. `twists` becomes true when they would meet, but with borders that run across each other.
std::optional<ClosedGap> CloseGap(const FaceNet& net, const std::vector<int>& removed, bool forNow = false,
                                  bool* twists = nullptr);

// Whether a new edge pierces a face that has nothing to do with the gap.
bool RunsThroughOthers(const FaceNet& net, const std::vector<int>& removed, const ClosedGap& closed);

// Where a ring of faces goes, gives the faces beside it surfaces that go on smoothly if they end there. False: nothing
// had to change. The history leads from the faces of the net to the new ones.
bool LengthenSurfaces(FaceNet& net, const GapRim& rim, BRepTools_History& history);

}  // namespace kernel
