#pragma once
// Places about an axis: how far away from it, how far along it, and at which angle.

#include <gp_Ax3.hxx>
#include <optional>

#include "KernelBasics.h"
#include "ZavMathConstants.h"

inline namespace kernel {

// From the X direction of the frame, between minus and plus half a turn.
double AngleAbout(const gp_Ax3& frame, const gp_Vec& way);
inline double AngleAbout(const gp_Ax3& frame, const gp_Pnt& point) {
  return AngleAbout(frame, gp_Vec(frame.Location(), point));
}

gp_Vec FromAxis(const gp_Ax1& axis, const gp_Pnt& point);  // the shortest way

struct AxialPlace {
  double radius = 0, height = 0, angle = 0;
};
AxialPlace PlaceAbout(const gp_Ax3& frame, const gp_Pnt& point);
gp_Pnt PointAbout(const gp_Ax3& frame, const AxialPlace& place);

class Sheet;
std::optional<gp_Ax1> AxisOf(const Sheet& sheet);  // of cylinders, cones and tori

// From where on, and how far, places reach around an axis: past all but the widest gap between their angles.
struct Sector {
  double from = 0, angle = 2 * ZavMathPI;
};
Sector SectorOf(std::vector<double> angles);

}  // namespace kernel
