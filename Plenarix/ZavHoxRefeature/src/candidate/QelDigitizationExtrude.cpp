/*
 * Turns 3D points into a height along the extrude direction and two coordinates in the profile
 * plane, so that limits and outline can be tested apart. Limits are signed heights. With leaning
 * sides the outline depends on the height, so a section is built for each height asked for. JSON
 * import fills a copy, which replaces the object only once everything has been read.
 */
#include "QelDigitizationExtrude.h"

#include <cmath>
#include <limits>

#include "QelCADSketchBRep.h"
#include "QelJsonReading.h"
#include "QelSwitches.h"
#include "QelWireProfile.h"

QelDigitizationExtrude::QelDigitizationExtrude(const ZavJexJsonParser& json) : QelDigitizationExtrude(nullptr, false) {
  QelDigitizationExtrude::importFromJson(json);
}

// The second length runs against the extrude direction, so lengths 5 and 2 give the limits -2 and
// 5.
std::pair<double, double> QelDigitizationExtrude::getLimitValues() const {
  const auto [first, second] = getExtrudeLengths();
  return {-second, first};
}

void QelDigitizationExtrude::extendExtrudeLimitsToBoundingSphere(double radius, const Eigen::Vector3d& center) {
  const Eigen::Vector3d planeCenter = std::get<0>(getProfile()->getPlane()->getPlaneParameters());
  // A centre 10 above the plane and a radius of 20 give the limits -11 and 31; the extra 5% puts
  // both ends beyond the sphere.
  const double height = getExtrudeDirection().dot(center - planeCenter);
  setLimitValues(height - 1.05 * radius, height + 1.05 * radius);
}

Eigen::Matrix<double, 2, 3> QelDigitizationExtrude::getProjectionMatrix() const {
  const auto [center, first, second] = getProfile()->getPlane()->getPlaneParameters();
  Eigen::Matrix<double, 2, 3> rows;
  rows << first.transpose(), second.transpose();
  return rows;
}

// Where heights and coordinates of the profile count from.
Eigen::Vector3d QelDigitizationExtrude::origin() const {
  if (QelIsProfileOriginDisabled()) return {0, 0, 0};
  return std::get<0>(getProfile()->getPlane()->getPlaneParameters());
}

QelOctree::OrientedBoundingBox QelDigitizationExtrude::computeBoundingBox(double margin) const {
  const auto [center, first, second] = getProfile()->getPlane()->getPlaneParameters();
  const auto [lower, upper] = getLimitValues();
  Eigen::AlignedBox3d range;  // along the axes below
  // The offset of leaning sides is linear in the height, so the sections at the two limits stand
  // for those between. Heights -2 and 5 give a centre of 1.5 and a half extent of 3.5 before the
  // margin.
  for (const double height : {lower, upper}) {
    const std::shared_ptr<QelCADSketch> section = getIsDrafted() ? sectionAt(height) : getProfile();
    for (const Eigen::Vector2d& point : section->getPointsForBoundingBox())
      range.extend(Eigen::Vector3d(point.x(), point.y(), height));
  }
  QelOctree::OrientedBoundingBox box;
  box.axes = {first, second, getExtrudeDirection()};
  box.center = origin();
  for (int i = 0; i < 3; ++i) box.center += range.center()[i] * box.axes[i];
  box.halfExtents = range.sizes().array() / 2 + margin;
  return box;
}

bool QelDigitizationExtrude::admitsPointBetweenLimits(const Eigen::Vector3d& point, double tolerance) const {
  const auto [lower, upper] = getLimitValues();
  const double height = heightOf(point);
  return lower - tolerance <= height && height <= upper + tolerance;
}

double QelDigitizationExtrude::distanceToLimits(const Eigen::Vector3d& point, const Eigen::Vector3d& normal) const {
  const auto [lower, upper] = getLimitValues();
  // The sign flips for all types but Add, as the faces that a removal leaves look into the removed
  // volume. A normal along neither end direction yields the largest double, which isLimitFace
  // finds too far.
  const double along = normal.dot(getExtrudeDirection()) * (getActionType() == Add ? 1 : -1);
  if (along >= _minNormalOrientationCos) return std::abs(heightOf(point) - upper);
  if (-along >= _minNormalOrientationCos) return std::abs(heightOf(point) - lower);
  return std::numeric_limits<double>::max();
}

Eigen::Vector2d QelDigitizationExtrude::projectPointToProfilePlane(const Eigen::Vector3d& point) const {
  return getProfile()->getPlane()->projectVector(point - origin());
}

// With leaning sides it is narrower or wider there than the profile.
std::shared_ptr<QelDigitizationProfile> QelDigitizationExtrude::sectionAt(double height) const {
  const QelCADSketch& profile = *getProfile();
  auto section = std::make_shared<QelDigitizationProfile>(profile.getPlane(), true, 0);
  // At a draft of 45 degrees, height 2 moves the sides inwards by 2 and height -2 outwards by 2.
  // The single QelCADSketchBRep also makes pointAndNormalLieClose leave out its normal test.
  section->addSegment(std::make_shared<QelCADSketchBRep>(
      nullptr, profile.getPlane(),
      QelMovedInwards(profile.getAllSegmentPoints(false, false), height * std::tan(getDraftAngle())), 0));
  return section;
}

ZavJexJsonObject QelDigitizationExtrude::exportToJson() const {
  ZavJexJsonObject json = QelCADExtrude::exportToJson();
  addProfileShapeAttributesToJson(json);
  return json;
}

void QelDigitizationExtrude::importFromJson(const ZavJexJsonParser& json) {
  QelDigitizationExtrude read(*this);
  read.QelCADExtrude::importFromJson(json);
  read.QelDigitizationProfileShape::importFromJson(json);
  read.readDigitizationProfile(json);
  *this = read;
}
