/*
 * Builds the solid of a straight prism, cuts one shape from another, and tells where a point lies
 * by splitting it into a height above the profile and a foot on it.
 */
#include "PrismKernel.h"

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <cmath>

double Along(const gp_Pnt& point, const gp_Dir& direction) {
  return gp_Vec(point.XYZ()).Dot(gp_Vec(direction));
}

TopoDS_Shape Minus(const TopoDS_Shape& a, const TopoDS_Shape& b) {
  BRepAlgoAPI_Cut cut(a, b);
  if (!cut.IsDone()) throw KernelFailure("the bodies cannot be combined", {a, b});
  return cut.Shape();
}

TopoDS_Shape Prism::Solid() const {
  return BRepPrimAPI_MakePrism(profile, gp_Vec(direction) * depth).Shape();
}

double Prism::Start() const {
  return Along(FormOf(profile).frame.Location(), direction);
}

bool Prism::Holds(const gp_Pnt& point) const {
  const double height = Along(point, direction) - Start();
  return height >= -LengthTolerance && height <= depth + LengthTolerance &&
         LocateInFace(profile, point.Translated(gp_Vec(direction) * -height)) <= 0;
}

Prism::Place Prism::Locate(const gp_Pnt& point) const {
  if (!Holds(point)) return Apart;
  const double height = Along(point, direction) - Start();
  // The ends are asked first, so a point on the rim of the profile is Begin or End, not Wall.
  if (std::abs(height) <= LengthTolerance) return Begin;
  if (std::abs(height - depth) <= LengthTolerance) return End;
  // Holds has passed here, so this Apart means strictly inside.
  return LocateInFace(profile, point.Translated(gp_Vec(direction) * -height)) == 0 ? Wall : Apart;
}
