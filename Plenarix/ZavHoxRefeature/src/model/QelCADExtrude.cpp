/*
 * Models a profile sketch extruded along a direction between two lengths, optionally with a draft
 * angle. The profile and limits live in QelCADProfileSurface, whose JSON methods are called by the
 * ones here. The draft angle is kept in degrees, as in JSON and the constructor, while
 * getDraftAngle and setDraftAngle use radians.
 */
#include "QelCADExtrude.h"

#include <Eigen/Geometry>
#include <numbers>

#include "QelCADSketch.h"
#include "QelCADSketchSegment.h"
#include "QelJsonReading.h"

QelCADExtrude::QelCADExtrude(std::shared_ptr<QelCADSketch> profile, bool solid, bool drafted)
    : QelCADProfileSurface(std::move(profile), solid), _Drafted(drafted) {}

QelCADExtrude::QelCADExtrude(std::shared_ptr<QelCADSketch> profile, bool solid, const Eigen::Vector3d& direction,
                             double firstLength, bool drafted, double secondLength)
    : QelCADExtrude({}, std::move(profile), solid, direction, firstLength, drafted, secondLength, 0) {}

QelCADExtrude::QelCADExtrude(std::vector<Eigen::Vector3d> pointsNearDraftedFaces, std::shared_ptr<QelCADSketch> profile,
                             bool solid, const Eigen::Vector3d& direction, double firstLength, bool drafted,
                             double secondLength, double draftAngleInDegrees)
    : QelCADProfileSurface(std::move(profile), solid),
      _Direction(direction),
      _Lengths(firstLength, secondLength),
      _Drafted(drafted),
      _PointsNearDraftedFaces(std::move(pointsNearDraftedFaces)),
      _DraftAngle(draftAngleInDegrees) {}

QelCADExtrude::QelCADExtrude(const ZavJexJsonParser& json) {
  QelCADExtrude::importFromJson(json);
}

double QelCADExtrude::getDraftAngle() const {
  return _DraftAngle * std::numbers::pi / 180;
}
void QelCADExtrude::setDraftAngle(double radians) {
  _DraftAngle = radians * 180 / std::numbers::pi;
}

// Gives the profile's plane the direction as its normal: first is perpendicular to the direction,
// so first x (direction x first) is the direction again. The second vector has unit length if the
// direction has.
void QelCADExtrude::buildOrthogonalProjectionPlane(const Eigen::Vector3d& point) {
  Eigen::Vector3d first(_Direction.y(), -_Direction.x(), 0);
  // A direction along z makes (y, -x, 0) zero, so x is used instead: (0, 0, 1) gives the vectors
  // (1, 0, 0) and (0, 1, 0).
  first = first.squaredNorm() > 0 ? first.normalized() : Eigen::Vector3d::UnitX();
  getProfile()->getPlane()->setPlaneParameters(point, first, _Direction.cross(first));
}

std::pair<Eigen::Vector3d, Eigen::Vector3d> QelCADExtrude::pickCornerPointAndNormal() const {
  // at(0) throws on a sketch without segments.
  const QelCADSketchSegment& segment = *getProfile()->getSegments().at(0);
  const QelCADPlane& plane = *getProfile()->getPlane();
  const auto [point, normal] = segment.computeClosestPointAndNormalFromPoint(segment.computePointOnSegment());
  // The shift by the first length applies to the point alone; a normal has no position to move.
  return {plane.unprojectPoint(point) + _Lengths.first * _Direction, plane.unprojectVector(normal)};
}

ZavJexJsonObject QelCADExtrude::exportToJson() const {
  ZavJexJsonObject json = QelCADProfileSurface::exportToJson();
  QelAddVector(json, "axis", _Direction);
  // Second length first: lengths (10, 0) are written as [0, 10], and importFromJson swaps them
  // back.
  json.Add("height limits", std::vector<double>{_Lengths.second, _Lengths.first});
  json.Add("type", "extrude");
  if (_Drafted) {
    json.Add("draft angle", _DraftAngle);
    QelAddVector(json, "point on neutral face", _NeutralFacePoint);
  }
  return json;
}

void QelCADExtrude::importFromJson(const ZavJexJsonParser& json) {
  Eigen::Vector3d direction, neutralFacePoint(0, 0, 0);
  Eigen::Vector2d heights;
  double draftAngle = 0;
  if (!QelReadVector(json, "axis", direction)) QEL_UNREADABLE("QelCADExtrude : axis");
  if (!QelReadVector(json, "height limits", heights)) QEL_UNREADABLE("QelCADExtrude : height limits");
  // The presence of this key marks a drafted extrusion, and the neutral face point is then
  // required. Without the key, the angle and the point are reset to 0.
  const bool drafted = json.Exist("draft angle");
  if (drafted && FAILED(json.ReadDouble("draft angle", draftAngle))) QEL_UNREADABLE("QelCADExtrude : draft angle");
  if (drafted && !QelReadVector(json, "point on neutral face", neutralFacePoint))
    QEL_UNREADABLE("QelCADExtrude : point on neutral face");
  QelCADProfileSurface::importFromJson(json);
  _Direction = direction;
  _Lengths = {heights[1], heights[0]};
  _Drafted = drafted, _DraftAngle = draftAngle, _NeutralFacePoint = neutralFacePoint;
}
