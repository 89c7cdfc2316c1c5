#pragma once
// How much a solid gains when some of its faces are exchanged, from these faces alone.

#include <TopTools_MapOfShape.hxx>
#include <TopoDS_Face.hxx>
#include <cmath>
#include <gp_Pln.hxx>
#include <optional>
#include <vector>

#include "TolerancesKernel.h"

inline namespace kernel {

// The room between a face and a plane, negative where the face looks down on it. Those of all faces of a solid add up
// to its volume, whatever the plane; one that lies near the faces makes for small errors. Borders of flat faces can be
// left out, where another face has them, too.
struct FaceShare {
  double volume = 0, area = 0;
  double uncertain = 0;  // how far off the volume may be
};
gp_Pln PlaneNear(const TopoDS_Face& face);  // its normal leaves the material
bool IsFlat(const TopoDS_Face& face);
// Whether two faces on one surface, or on parallel ones, have the material on the same side.
bool LookAlike(const TopoDS_Face& one, const TopoDS_Face& other);
// Whether a flat or cylindrical face runs in a direction all over; false for others.
bool IsUpright(const TopoDS_Face& face, const gp_Dir& up, double angle = SameDirection);
FaceShare ShareOf(const TopoDS_Face& face, const gp_Pln& from, const TopTools_MapOfShape& without = {});
// Told sooner than by MeasureArea where the face is flat; negative when its border runs the wrong way round.
double AreaOf(const TopoDS_Face& face);
// Within a thousandth or so, for who only wants to know how wide a face is: free forms are measured much sooner.
double RoughAreaOf(const TopoDS_Face& face);
// As a vector that points out of the solid: half of what `point x tangent` adds up to around the face. Faces with the
// same border have the same.
gp_Vec DirectedAreaOf(const TopoDS_Face& face);

struct Gain {
  double amount = 0;     // of volume; negative for a loss
  double uncertain = 0;  // how far off it may be
  // Whether no more was gained or lost than there was room for.
  bool Fits(double room) const { return std::abs(amount) <= room + uncertain; }
};
Gain GainBetween(std::vector<TopoDS_Face> gone, std::vector<TopoDS_Face> come, const gp_Pln& from);

struct FacesOfTwo {
  std::vector<TopoDS_Face> gone, come;
};
FacesOfTwo FacesExchanged(const TopoDS_Shape& before, const TopoDS_Shape& after);  // those that only one of them has

// Whether flat faces have come that have a length, but no width: what builders leave between edges that should be one.
bool HasNewThreads(const FacesOfTwo& exchanged);

// What an edit made of a solid, compared once for all who judge it.
struct SolidChange {
  SolidChange(const TopoDS_Shape& before, const TopoDS_Shape& after);
  TopoDS_Shape before, after;
  FacesOfTwo exchanged;
  TopTools_MapOfShape oldBorders;  // the wires of the faces that are gone: new ones may share them

  // What it gained, measured from near a face that the first who asks names: best one that has changed.
  const Gain& GainNear(const TopoDS_Face& face) const;

 private:
  mutable std::optional<Gain> _Gain;
};

}  // namespace kernel
