/*
 * Models a full circle as a sketch segment: a center, a radius and a flag that turns its normal
 * outwards or inwards. The flag also sets the sign of the angle seen from a point and the order
 * and direction of the arcs that come out of a split. Moving to another plane changes the center
 * alone.
 */
#include "QelCADSketchCircle.h"

#include <algorithm>
#include <stdexcept>

#include "QelCADSketchArc.h"
#include "QelErrorMessage.h"
#include "QelJsonReading.h"
#include "QelSketchGeometry.h"
#include "QelSwitches.h"

using std::numbers::pi;

QelCADSketchCircle::QelCADSketchCircle(const ZavJexJsonParser& json) {
  QelCADSketchCircle::importFromJson(json);
}

double QelCADSketchCircle::getLength() const {
  return 2 * pi * _Radius;
}

QelCADSketchSegment::PointAndNormal QelCADSketchCircle::pickStartingPointAndNormal() const {
  return {computePointOnSegment(), {_OuterOrientation ? 1 : -1, 0}};
}

std::vector<Eigen::Vector2d> QelCADSketchCircle::getBoundingBoxPoints() const {
  return QelSquareAround(_Origin, _Radius);
}

std::pair<bool, std::shared_ptr<QelCADSketchCircle>> QelCADSketchCircle::isCircle() const {
  return {true, std::make_shared<QelCADSketchCircle>(*this)};
}

bool QelCADSketchCircle::isEqualTo(const QelCADSketchSegment& other, double tolerance) const {
  const auto* circle = dynamic_cast<const QelCADSketchCircle*>(&other);
  // The outer orientation is not compared, so two circles that differ only there count as equal.
  return circle && std::max((_Origin - circle->_Origin).norm(), std::abs(_Radius - circle->_Radius)) < tolerance;
}

double QelCADSketchCircle::computeAngleFromPoint(const Eigen::Vector2d& point) const {
  // A full turn is seen from inside and none from outside; a point exactly on the circle counts as
  // outside.
  if ((point - _Origin).norm() >= _Radius) return 0;
  return _OuterOrientation ? 2 * pi : -2 * pi;
}

QelCADSketchSegment::PointAndNormal QelCADSketchCircle::computeClosestPointAndNormalFromPoint(
    const Eigen::Vector2d& point) const {
  const Eigen::Vector2d outwards = (point - _Origin).normalized();
  return {_Origin + _Radius * outwards, _OuterOrientation ? outwards : -outwards};
}

QelCADSketchSegment::SegmentList QelCADSketchCircle::splitSegment(const std::vector<Eigen::Vector2d>& points) const {
  constexpr double SamePlace = 1e-8;  // radians; arcs that end so near to their start have no circle
  if (points.size() < 2) return {clone()};
  std::map<double, Eigen::Vector2d> ordered;  // counter-clockwise from the direction of x
  for (const Eigen::Vector2d& point : points) {
    // The center has no direction, so no place on the circle belongs to it.
    if (point == _Origin) QEL_THROW("Cannot split a circle by its center.");
    const double angle = QelDirection(point - _Origin);
    // The angle is brought into 0 to 2 pi, so -pi/2 becomes 3 pi/2, and the point is moved
    // radially onto the circle.
    ordered[angle < 0 ? angle + 2 * pi : angle] = _Origin + _Radius * (point - _Origin).normalized();
  }
  for (auto place = ordered.begin(); ordered.size() > 1 && place != ordered.end();) {
    const auto next = std::next(place);
    // The last place is compared with the first one a full turn later, so places at 0 and just
    // under 2 pi merge too.
    const double turn = (next == ordered.end() ? ordered.begin()->first + 2 * pi : next->first) - place->first;
    place = turn < SamePlace ? ordered.erase(place) : next;
  }
  if (ordered.size() < 2) return {clone()};

  SegmentList pieces;
  for (auto from = ordered.begin(); from != ordered.end(); ++from) {
    const auto next = std::next(from);
    const auto& [angle, start] = *from;
    const auto& [nextAngle, end] = next == ordered.end() ? *ordered.begin() : *next;
    // The last arc passes the angle 0: from 3 pi/2 to 0 the turn is -3 pi/2 + 2 pi = pi/2.
    const double turn = nextAngle > angle ? nextAngle - angle : nextAngle - angle + 2 * pi;
    const Eigen::Vector2d middle = _Origin + QelRotate(start - _Origin, turn / 2);
    pieces.push_back(std::make_shared<QelCADSketchArc>(start, middle, end));
  }
  // The arcs were built counter-clockwise; an inner circle needs both the list and each arc turned
  // round, so that they still join end to end.
  if (!_OuterOrientation) {
    std::reverse(pieces.begin(), pieces.end());
    for (const auto& piece : pieces) piece->reverseSegment();
  }
  return pieces;
}

void QelCADSketchCircle::projectOnNewPlane(std::shared_ptr<QelCADPlane> oldPlane,
                                           std::shared_ptr<QelCADPlane> newPlane) {
  _Origin = QelProjectOnNewPlane(_Origin, *oldPlane, *newPlane);
}

void QelCADSketchCircle::rotateOntoNewPlane(const Eigen::Matrix4d& rotation) {
  _Origin = QelCADPlane::rotateOntoNewPlane(_Origin, rotation);
}

ZavJexJsonObject QelCADSketchCircle::exportToJson() const {
  ZavJexJsonObject json;
  json.Add("type", "circle");
  QelAddVector(json, "origin", _Origin);
  json.Add("radius", _Radius);
  json.Add("outerOrientation", int{_OuterOrientation});
  return json;
}

void QelCADSketchCircle::importFromJson(const ZavJexJsonParser& json) {
  double radius = 0;
  Eigen::Vector2d origin;
  if (FAILED(json.ReadDouble("radius", radius))) QEL_UNREADABLE("QelCADSketchCircle : radius");
  if (!QelReadVector(json, "origin", origin)) QEL_UNREADABLE("QelCADSketchCircle : origin");
  // Only when sketches are read as wires may the flag be missing, and it then counts as false.
  const bool mayBeAbsent = QelReadsSketchesAsWires() && !json.Exist("outerOrientation");
  const std::optional<bool> outerOrientation = mayBeAbsent ? false : QelReadFlag(json, "outerOrientation");
  if (!outerOrientation) QEL_UNREADABLE("QelCADSketchCircle : outerOrientation");
  // The members are set after all three values were read, so a circle is not left half changed by
  // unreadable JSON.
  _Origin = origin, _Radius = radius, _OuterOrientation = *outerOrientation;
}
