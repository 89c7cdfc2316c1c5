/*
 * Models a profile sketch revolved about an axis through a center, between two angles in degrees.
 * The profile and limits live in QelCADProfileSurface, whose JSON methods are called by the ones
 * here.
 */
#include "QelCADRevolve.h"

#include <Eigen/Geometry>
#include <numbers>

#include "QelCADSketch.h"
#include "QelJsonReading.h"

QelCADRevolve::QelCADRevolve(std::shared_ptr<QelCADSketch> profile, bool solid)
    : QelCADProfileSurface(std::move(profile), solid) {}

QelCADRevolve::QelCADRevolve(std::shared_ptr<QelCADSketch> profile, bool solid, double firstAngle, double secondAngle)
    : QelCADProfileSurface(std::move(profile), solid), _Angles(firstAngle, secondAngle) {}

QelCADRevolve::QelCADRevolve(const ZavJexJsonParser& json) {
  QelCADRevolve::importFromJson(json);
}

void QelCADRevolve::buildPlaneContainingAxis() {
  Eigen::Vector3d first(_Axis.y(), -_Axis.x(), 0);
  // The first vector is perpendicular to the axis; for an axis along z, (y, -x, 0) is zero and x
  // is used.
  first = first.squaredNorm() > 0 ? first.normalized() : Eigen::Vector3d::UnitX();
  getProfile()->getPlane()->setPlaneParameters(_Center, first, _Axis);
}

std::pair<Eigen::Vector3d, Eigen::Vector3d> QelCADRevolve::pickCornerPointAndNormal() const {
  const auto [point, normal] = getProfile()->pickStartingPointAndNormal();
  const Eigen::AngleAxisd turn(_Angles.first * std::numbers::pi / 180, _Axis);
  // The point turns about the axis through _Center, while the normal needs no center. With center
  // 0, axis z and a first angle of 90, (1, 0, 0) goes to (0, 1, 0). The axis must have unit length
  // for this to be a pure rotation.
  return {_Center + turn * (point - _Center), turn * normal};
}

ZavJexJsonObject QelCADRevolve::exportToJson() const {
  ZavJexJsonObject json = QelCADProfileSurface::exportToJson();
  QelAddVector(json, "center", _Center);
  QelAddVector(json, "axis", _Axis);
  // Second angle first: (360, 0) is written as [0, 360] and swapped back on import.
  json.Add("angle limits", std::vector<double>{_Angles.second, _Angles.first});
  json.Add("type", "revolve");
  return json;
}

void QelCADRevolve::importFromJson(const ZavJexJsonParser& json) {
  Eigen::Vector3d center, axis;
  Eigen::Vector2d angles;
  if (!QelReadVector(json, "center", center)) QEL_UNREADABLE("QelCADRevolve : center");
  if (!QelReadVector(json, "axis", axis)) QEL_UNREADABLE("QelCADRevolve : axis");
  if (!QelReadVector(json, "angle limits", angles)) QEL_UNREADABLE("QelCADRevolve : angle limits");
  QelCADProfileSurface::importFromJson(json);
  _Center = center, _Axis = axis;
  _Angles = {angles[1], angles[0]};
}
