/*
 * Maps 3D points to the profile of a revolve by their distance to the axis and their height along
 * it, so that a whole circle around the axis falls on one profile point. The angle that this drops
 * is compared with the limits separately, in radians, while the CAD base stores degrees.
 * Tolerances are lengths and are therefore divided by the radius when they apply to angles.
 */
#include "QelDigitizationRevolve.h"

#include <cmath>
#include <limits>
#include <numbers>

#include "QelJsonReading.h"

namespace {

constexpr double FullTurn = 2 * std::numbers::pi;
constexpr double OnAxis = 1e-8;  // nearer to the axis a point has no angle

double AngularDistance(double a, double b) {
  // Takes the short way round: 3 and -3 are 6 apart, which becomes 2 pi - 6, about 0.28.
  const double distance = std::fmod(std::abs(a - b), FullTurn);
  return distance > std::numbers::pi ? FullTurn - distance : distance;
}

}  // namespace

QelDigitizationRevolve::QelDigitizationRevolve(const ZavJexJsonParser& json) : QelDigitizationRevolve(nullptr) {
  QelDigitizationRevolve::importFromJson(json);
}

void QelDigitizationRevolve::setAxisAndPlane(const Eigen::Vector3d& center, const Eigen::Vector3d& axis) {
  setAxis(center, axis);
  // The plane is built from the axis, so the axis has to be set first.
  buildPlaneContainingAxis();
}

std::pair<double, double> QelDigitizationRevolve::getLimitValues() const {
  const auto [first, second] = getRevolveAngles();
  // The second angle turns backwards: 90 and 30 degrees become the limits -pi/6 and pi/2.
  return {-second * FullTurn / 360, first * FullTurn / 360};
}

void QelDigitizationRevolve::setLimitValues(double lower, double upper) {
  setRevolveAngles(upper * 360 / FullTurn, lower * -360 / FullTurn);
}

bool QelDigitizationRevolve::isRevolve360() const {
  const auto [lower, upper] = getLimitValues();
  return upper - lower >= FullTurn - 1e-8;
}

Eigen::Vector3d QelDigitizationRevolve::getAngleOriginAxis() const {
  return std::get<1>(getProfile()->getPlane()->getPlaneParameters());
}

double QelDigitizationRevolve::getAngleFromPoint(const Eigen::Vector3d& point) const {
  const auto [center, axis] = getAxis();
  const Eigen::Vector3d origin = getAngleOriginAxis();
  // The angle is 0 along the first axis of the profile plane and comes out between -pi and pi, so
  // comparisons with limits have to allow for full turns.
  return std::atan2(axis.cross(origin).dot(point - center), origin.dot(point - center));
}

double QelDigitizationRevolve::getDistanceToAxis(const Eigen::Vector3d& point) const {
  const auto [center, axis] = getAxis();
  return (point - center).cross(axis).norm();
}

QelOctree::OrientedBoundingBox QelDigitizationRevolve::computeBoundingBox(double margin) const {
  const auto [center, axis] = getAxis();
  Eigen::AlignedBox2d range;
  for (const Eigen::Vector2d& point : getProfile()->getPointsForBoundingBox()) range.extend(point);
  // Profile x is the distance to the axis, so its maximum is the radius of a full turn, which the
  // box takes whatever the limits are. With x from 2 to 5 and y from 0 to 4, the half extents are
  // 5, 5 and 2 before the margin.
  const double radius = range.max().x(), height = range.sizes().y();
  QelOctree::OrientedBoundingBox box;
  box.axes = {getAngleOriginAxis(), axis.cross(getAngleOriginAxis()), axis};
  box.center = center + range.center().y() * axis;
  box.halfExtents = Eigen::Array3d(radius, radius, height / 2) + margin;
  return box;
}

bool QelDigitizationRevolve::admitsPointBetweenLimits(const Eigen::Vector3d& point, double tolerance) const {
  const double radius = getDistanceToAxis(point);
  if (isRevolve360() || radius < OnAxis) return true;
  const auto [lower, upper] = getLimitValues();
  // Counts the angle from the lower limit upwards, within one turn. A point just before that limit
  // then comes out near 2 pi, which the second comparison admits: with limits 0 and pi/2, radius
  // 10 and tolerance 0.1, an angle of -0.005 passes because it is within 0.01.
  double angle = std::fmod(getAngleFromPoint(point) - lower, FullTurn);
  if (angle < 0) angle += FullTurn;
  return angle <= upper - lower + tolerance / radius || angle >= FullTurn - tolerance / radius;
}

double QelDigitizationRevolve::distanceToLimits(const Eigen::Vector3d& point, const Eigen::Vector3d& normal) const {
  if (isRevolve360()) return std::numeric_limits<double>::max();
  const double radius = getDistanceToAxis(point), angle = getAngleFromPoint(point);
  // The two end faces meet on the axis, so a point there is on both.
  if (radius < OnAxis) return 0;
  const auto [center, axis] = getAxis();
  const auto [lower, upper] = getLimitValues();
  const double along = axis.cross(point - center).normalized().dot(normal) * (getActionType() == Add ? 1 : -1);
  if (along >= _minNormalOrientationCos) return AngularDistance(angle, upper) * radius;
  if (-along >= _minNormalOrientationCos) return AngularDistance(angle, lower) * radius;
  return std::numeric_limits<double>::max();
}

Eigen::Vector2d QelDigitizationRevolve::projectPointToProfilePlane(const Eigen::Vector3d& point) const {
  const auto [center, axis] = getAxis();
  return {getDistanceToAxis(point), (point - center).dot(axis)};
}

ZavJexJsonObject QelDigitizationRevolve::exportToJson() const {
  ZavJexJsonObject json = QelCADRevolve::exportToJson();
  addProfileShapeAttributesToJson(json);
  return json;
}

void QelDigitizationRevolve::importFromJson(const ZavJexJsonParser& json) {
  QelDigitizationRevolve read(*this);
  read.QelCADRevolve::importFromJson(json);
  read.QelDigitizationProfileShape::importFromJson(json);
  read.readDigitizationProfile(json);
  *this = read;
}
