/*
 * Turns points into radius, height and angle in a frame and back again, and finds how much of a
 * turn a set of angles takes up. PlaceAbout and PointAbout undo each other as long as both get the
 * same frame.
 */
#include "AxialPlaces.h"

#include "SheetKernel.h"

inline namespace kernel {

double AngleAbout(const gp_Ax3& frame, const gp_Vec& way) {
  return std::atan2(way * gp_Vec(frame.YDirection()), way * gp_Vec(frame.XDirection()));
}

gp_Vec FromAxis(const gp_Ax1& axis, const gp_Pnt& point) {
  const gp_Vec from(axis.Location(), point), along(axis.Direction());
  return from - along * from.Dot(along);
}

AxialPlace PlaceAbout(const gp_Ax3& frame, const gp_Pnt& point) {
  const gp_Vec way(frame.Location(), point);
  const double x = way * gp_Vec(frame.XDirection()), y = way * gp_Vec(frame.YDirection());
  return {std::hypot(x, y), way * gp_Vec(frame.Direction()), std::atan2(y, x)};
}

gp_Pnt PointAbout(const gp_Ax3& frame, const AxialPlace& place) {
  const gp_XYZ out =
      frame.XDirection().XYZ() * std::cos(place.angle) + frame.YDirection().XYZ() * std::sin(place.angle);
  return gp_Pnt(frame.Location().XYZ() + out * place.radius + frame.Direction().XYZ() * place.height);
}

std::optional<gp_Ax1> AxisOf(const Sheet& sheet) {
  if (sheet.Type() == GeomAbs_Cylinder) return sheet.Adaptor().Cylinder().Axis();
  if (sheet.Type() == GeomAbs_Cone) return sheet.Adaptor().Cone().Axis();
  if (sheet.Type() == GeomAbs_Torus) return sheet.Adaptor().Torus().Axis();
  return {};
}

// Starts with the span from the smallest to the largest angle, then tries each gap between
// neighbours as the one to leave out. Angles 0, 1 and 6 give 6, then 5.28 from 1, then 1.28 from 6
// on, past the full turn to 1.
Sector SectorOf(std::vector<double> angles) {
  if (angles.empty()) return {};
  std::ranges::sort(angles);
  Sector sector{angles.front(), angles.back() - angles.front()};
  for (size_t i = 1; i < angles.size(); ++i)
    if (const double angle = 2 * ZavMathPI - (angles[i] - angles[i - 1]); angle < sector.angle)
      sector = {angles[i], angle};
  return sector;
}

}  // namespace kernel
