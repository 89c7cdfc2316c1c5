/*
 * Answers whether a swept shape covers or contains a 3D point, for any kind of sweep. Each test
 * asks the derived class whether the point is between the limits, then projects it and compares it
 * with the profile that holds at that point. The profile itself lives in the CAD surface, which
 * also stores whether the shape adds, removes or is a mere surface. The face lists are kept here
 * and travel through JSON.
 */
#include "QelDigitizationProfileShape.h"

#include <algorithm>

#include "QelJsonReading.h"

namespace {

std::vector<unsigned> ReadFaces(const ZavJexJsonParser& json, const char* key, std::vector<unsigned> faces) {
  std::vector<int> numbers;
  // An absent key leaves the given faces as they are, and faces that are read go after them
  // instead of replacing them. Negative numbers are refused, since as unsigned indices they would
  // become huge.
  if (!json.Exist(key)) return faces;
  if (FAILED(json.ReadIntegers(key, numbers)) ||
      std::any_of(numbers.begin(), numbers.end(), [](int n) { return n < 0; }))
    QEL_UNREADABLE("QelDigitizationProfileShape : " + std::string(key));
  faces.insert(faces.end(), numbers.begin(), numbers.end());
  return faces;
}

}  // namespace

QelDigitizationProfileShape::ActionType QelDigitizationProfileShape::getActionType() const {
  const QelCADProfileSurface& surface = getCADProfileSurface();
  if (!surface.isSolid()) return Surface;
  return surface.getRemoveVolume() ? Remove : Add;
}

void QelDigitizationProfileShape::setActionType(ActionType type) {
  getCADProfileSurface().isSolid(type != Surface);
  // For Surface the remove flag keeps its old value, which getActionType ignores as long as the
  // surface is not solid.
  if (type != Surface) getCADProfileSurface().setRemoveVolume(type == Remove);
}

std::shared_ptr<QelCADProfileSurface> QelDigitizationProfileShape::getCADProfileSurface(
    const std::shared_ptr<QelDigitizationProfileShape>& shape) {
  // The result shares ownership of the whole shape, so the surface inside it stays valid for as
  // long as the pointer is held.
  return shape ? std::shared_ptr<QelCADProfileSurface>(shape, &shape->getCADProfileSurface()) : nullptr;
}

std::shared_ptr<QelDigitizationProfile> QelDigitizationProfileShape::getDigitizationProfile() const {
  // Null when the surface holds another kind of sketch.
  return std::dynamic_pointer_cast<QelDigitizationProfile>(getCADProfileSurface().getProfile());
}

void QelDigitizationProfileShape::setDigitizationProfile(std::shared_ptr<QelDigitizationProfile> profile) {
  getCADProfileSurface().setProfile(std::move(profile));
}

bool QelDigitizationProfileShape::containsPoint(const Eigen::Vector3d& point, double tolerance) const {
  return admitsPointBetweenLimits(point, tolerance) &&
         profileAt(point)->pointLiesInside(projectPointToProfilePlane(point), isReversed());
}

bool QelDigitizationProfileShape::coversPoint(const Eigen::Vector3d& point, double tolerance) const {
  return admitsPointBetweenLimits(point, tolerance) &&
         profileAt(point)->pointLiesClose(projectPointToProfilePlane(point), tolerance);
}

bool QelDigitizationProfileShape::coversPoint(const Eigen::Vector3d& point, const Eigen::Vector3d& normal,
                                              double tolerance) const {
  if (!admitsPointBetweenLimits(point, tolerance)) return false;
  const Eigen::Vector2d projected = projectPointToProfilePlane(point);
  // The normal is projected as the difference of two projected points, so a part that leaves the
  // profile plane shortens it and lowers the cosine. For a revolve at radius 3, a radial unit
  // normal keeps length 1, but a tangential one shrinks to sqrt(10) - 3, about 0.16.
  return profileAt(point)->pointAndNormalLieClose(projected, projectPointToProfilePlane(point + normal) - projected,
                                                  tolerance, _minNormalOrientationCos);
}

bool QelDigitizationProfileShape::isLimitFace(const Eigen::Vector3d& point, const Eigen::Vector3d& normal,
                                              double tolerance) const {
  return distanceToLimits(point, normal) < tolerance &&
         profileAt(point)->pointLiesInside(projectPointToProfilePlane(point), isReversed());
}

std::tuple<bool, bool, bool, bool> QelDigitizationProfileShape::coversOrContainsPoint(const Eigen::Vector3d& point,
                                                                                      double strictTolerance,
                                                                                      double coverTolerance,
                                                                                      double containTolerance) const {
  // Points beyond the larger of these two tolerances end here, so the strict tolerance is expected
  // to be no larger than they are.
  if (!admitsPointBetweenLimits(point, std::max(coverTolerance, containTolerance))) return {false, false, false, false};
  const auto profile = profileAt(point);
  const Eigen::Vector2d projected = projectPointToProfilePlane(point);
  const auto [several, closest, normal] = profile->computeSeveralSegmentsClosestPointAndNormalFromPoint(projected);
  const double distance = (closest - projected).norm();
  const auto isInside = [&, closest = closest, normal = normal, several = several] {
    return several ? profile->pointLiesInside(projected, isReversed())
                   : profile->pointLiesInside(projected, isReversed(), closest, normal);
  };
  if (admitsPointBetweenLimits(point, strictTolerance)) {
    const bool coversStrictly = distance < strictTolerance;
    // A point strictly on the border is covered, not contained. With a strict tolerance of 0.1 and
    // a cover tolerance of 0.5, an inner point 0.3 from the border gives false, true, true, true.
    const bool contains = !coversStrictly && isInside();
    return {coversStrictly, contains, distance < coverTolerance, contains};
  }
  // Past the strict limits only the loose answers can hold, each with its own tolerance. At 0.7
  // beyond a limit, with 0.5 for cover and 1 for containment, only the last can be true.
  return {false, false, distance < coverTolerance && admitsPointBetweenLimits(point, coverTolerance),
          admitsPointBetweenLimits(point, containTolerance) && isInside()};
}

QelOctree::OrientedBoundingBox QelDigitizationProfileShape::computeBoundingBox(
    const QelOctree::AxisAlignedBoundingBox& meshBox, double margin) const {
  // A surface takes the box of the mesh instead of one from its limits, and the margin is not
  // applied to it.
  if (getActionType() != Surface) return computeBoundingBox(margin);
  QelOctree::OrientedBoundingBox box;
  box.center = (meshBox.minimum + meshBox.maximum) / 2;
  const double rounding = 1e-15 * (meshBox.minimum.norm() + meshBox.maximum.norm());  // else its ends may lie outside
  box.halfExtents = (meshBox.maximum - meshBox.minimum).array() / 2 + rounding;
  return box;
}

void QelDigitizationProfileShape::addProfileShapeAttributesToJson(ZavJexJsonObject& json) const {
  const auto add = [&](const char* key, const std::vector<unsigned>& faces) {
    json.Add(key, std::vector<int>(faces.begin(), faces.end()));
  };
  add("inf up to faces", _InfUpToFaces);
  add("sup up to faces", _SupUpToFaces);
  add("inf sketch support faces", _InfSketchSupportFaces);
  add("sup sketch support faces", _SupSketchSupportFaces);
}

void QelDigitizationProfileShape::importFromJson(const ZavJexJsonParser& json) {
  // Three lists wait in locals until the fourth has been read, so a failed read leaves every
  // member unchanged.
  auto infUpTo = ReadFaces(json, "inf up to faces", _InfUpToFaces);
  auto supUpTo = ReadFaces(json, "sup up to faces", _SupUpToFaces);
  auto infSupport = ReadFaces(json, "inf sketch support faces", _InfSketchSupportFaces);
  _SupSketchSupportFaces = ReadFaces(json, "sup sketch support faces", _SupSketchSupportFaces);
  _InfUpToFaces = std::move(infUpTo), _SupUpToFaces = std::move(supUpTo);
  _InfSketchSupportFaces = std::move(infSupport);
}

void QelDigitizationProfileShape::readDigitizationProfile(const ZavJexJsonParser& json) {
  ZavJexJsonParser profile;
  if (FAILED(json.ReadObject("profile", profile))) QEL_UNREADABLE("QelDigitizationProfileShape : profile");
  setDigitizationProfile(std::make_shared<QelDigitizationProfile>(profile));
}
