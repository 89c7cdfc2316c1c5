#pragma once
// Explains faces of a plain solid as turned profiles.

#include <Geom_Curve.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Wire.hxx>
#include <gp_Ax1.hxx>
#include <gp_Pnt2d.hxx>
#include <optional>

#include "FormFeaturesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

// A straight piece of a half-section that other features have taken away: distances from the axis, heights along it.
struct LostWall {
  gp_Pnt2d from, to;
};

// Faces that were turned about an axis.
struct Revolution {
  gp_Ax1 axis;
  double angle = 0;                 // how far it turns, in radians
  gp_Dir start;                     // from the axis to where the turn begins; with angle 0 or a whole turn anywhere
  bool adds = false;                // a shaft; otherwise a bore or groove
  std::vector<TopoDS_Face> faces;   // turned about the axis
  std::vector<TopoDS_Face> caps;    // flat rings and discs across the axis, between or beside them
  std::vector<TopoDS_Face> seats;   // larger flat faces across the axis, on which it stands or ends
  std::vector<TopoDS_Face> limits;  // flat faces through the axis that cut a whole turn off
  bool isPart = false;              // it was turned by its angle only, as the bend of a rod is; then without limits
  std::vector<TopoDS_Face> ends;    // flat faces where such a part begins and ends
  std::vector<LostWall> lost;       // its profile has them, too
  TopoDS_Wire profile;              // closed and flat; null unless its faces do not tell it, see ProfileOf
};
std::vector<Revolution> RecogniseRevolutions(const FaceGraph& graph);
Revolution RevolutionOf(const FormFeature& round);  // a hole or boss as a turned feature

// A free-form face as a line that turned about an axis.
struct FreeTurn {
  gp_Ax1 axis;
  Handle(Geom_Curve) line;  // where the face lies in the middle of its turn
  double first = 0, last = 0;
  double angle = 0;  // of the whole turn
};
// Nothing for any other face, nor for what is a simple form within the tolerance. Its own axis tells, or that of a
// round border.
std::optional<FreeTurn> FreeTurnOf(const TopoDS_Face& face, double tolerance = LengthTolerance);

}  // namespace kernel
