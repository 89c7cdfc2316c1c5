#pragma once
// How round faces follow others: as a whole, and wider or thicker.

#include <gp_Ax1.hxx>
#include <optional>

#include "AxialPlaces.h"
#include "ChangeKernel.h"

inline namespace kernel {

// A cylinder, sphere or torus seen as a ball rolled along a spine; a cone as one that shrinks on its way along the
// axis.
struct Tube {
  gp_Pnt centre;  // of the ball at a place
  gp_Vec along;   // the spine there; null for a sphere
  double radius = 0;
};

Tube TubeAt(const Sheet& sheet, const gp_Pnt& point);  // radius 0: not a tube
// Whether a round face bends out of the solid, as that of a pin does.
bool BulgesOut(const TopoDS_Face& round);

bool IsSameAxis(const gp_Ax1& a, const gp_Ax1& b);
gp_Vec AwayFrom(const gp_Ax1& axis, const gp_Pnt& point);  // null on the axis

// How a face follows: it shifts, a torus gets wider, a tube thicker.
struct Drift {
  gp_Vec shift;
  double widening = 0, thickening = 0;
};
FaceChange Drifted(const Sheet& old, const Drift& drift);
// Along its axis a cylinder goes nowhere, and neither do its borders; a cone would get another radius at each height.
gp_Vec Across(const Sheet& sheet, const gp_Vec& shift);
double SlantOf(const Sheet& sheet);  // how much thicker a cylinder or cone gets on its way outwards

}  // namespace kernel
