/*
 * Represents a circular arc by its start, mid and end points and derives the rest from them:
 * centre, radius, turning sense, signed angle and end normals. Changes of shape go through
 * setPoints, which builds a new arc, so the derived values keep matching the points. An angle
 * range of exactly 0 marks points that lie on a line, and the methods that need a circle test for
 * it first and fall back on the chord. Normals point to the right of the direction of travel,
 * which is outwards on a counter-clockwise arc and inwards on a clockwise one.
 */
#include "QelCADSketchArc.h"

#include <algorithm>

#include "QelCADSketchLine.h"
#include "QelCADSketchSpline.h"
#include "QelJsonReading.h"
#include "QelSketchGeometry.h"

using std::numbers::pi;

namespace {

// The angle from one direction to another one, turning the way the arc runs, in [0, 2 pi). Rounding just below a full
// turn counts as none, so that a cut at the start does not go round the whole circle.
double AngleTravelled(const Eigen::Vector2d& from, const Eigen::Vector2d& to, bool clockWise) {
  constexpr double Rounding = 1e-9;
  double angle = QelAngleBetween(from, to);
  // A signed angle of pi/2 stays pi/2 for a counter-clockwise arc; for a clockwise one it becomes
  // -pi/2 and then 3 pi/2, the long way round.
  if (clockWise) angle = -angle;
  if (angle < 0) angle += 2 * pi;
  return angle > 2 * pi - Rounding ? 0 : angle;
}

std::pair<QelCADSketchArc, QelCADSketchArc> SplitArc(const QelCADSketchArc& arc, const Eigen::Vector2d& point) {
  const Eigen::Vector2d start = arc.getStartPoint(), end = arc.getEndPoint();
  // Halfway points on the chord keep both pieces straight when their attributes are computed
  // again.
  if (arc.getAbsoluteAngleRange() == 0) return {{start, (start + point) / 2, point}, {point, (point + end) / 2, end}};

  const auto [center, radius] = arc.getCenterAndRadius();
  // The point may lie off the arc, so it is first moved along its radius onto the circle; both
  // pieces then keep the centre and radius.
  const Eigen::Vector2d cut = center + radius * (point - center).normalized();
  const double turn = arc.isClockWise() ? -0.5 : 0.5;  // half way, in the direction of travel
  const auto middle = [&, center = center](const Eigen::Vector2d& from, const Eigen::Vector2d& to) -> Eigen::Vector2d {
    // Each piece needs its own mid point. A counter-clockwise half circle from angle 0 to pi, cut
    // at pi/2, gets mid points at pi/4 and 3 pi/4.
    return center + QelRotate(from - center, turn * AngleTravelled(from - center, to - center, arc.isClockWise()));
  };
  return {{start, middle(start, cut), cut}, {cut, middle(cut, end), end}};
}

}  // namespace

QelCADSketchArc::QelCADSketchArc(const Eigen::Vector2d& start, const Eigen::Vector2d& mid, const Eigen::Vector2d& end)
    : _Start(start), _Mid(mid), _End(end) {
  computeArcAttributes();
}

QelCADSketchArc::QelCADSketchArc(const ZavJexJsonParser& json) {
  QelCADSketchArc::importFromJson(json);
}

// Derives the circle through the three points. Start (0, 0), mid (1, 1) and end (2, 0) have the
// cross product -2, so the arc is clockwise, with centre (1, 0), radius 1 and an angle range of
// -pi.
void QelCADSketchArc::computeArcAttributes() {
  constexpr double Straight =
      1e-8;  // sine of the angle at the start; the arc then leaves its chord by less than rounding
  const Eigen::Vector2d toMid = _Mid - _Start, toEnd = _End - _Start;
  const double cross = QelCross(toMid, toEnd);
  _ClockWise = cross < 0;
  // Scaling by both lengths makes the test independent of the size of the arc. With <=, points
  // that coincide count as straight too, so a full circle, whose start equals its end, cannot be
  // held as one arc.
  if (std::abs(cross) <= Straight * toMid.norm() * toEnd.norm()) {
    _ClockWise = false;
    // The middle and half the length of the chord stand in for the circle, so the square used for
    // the bounding box still covers the chord.
    _Center = (_Start + _End) / 2;
    _Radius = toEnd.norm() / 2;
    _AngleRange = 0;
    _StartNormal = _EndNormal = QelRightNormal(toEnd);
    return;
  }
  // The centre of the circle through three points, relative to the start. The division relies on
  // the straight case, with a cross product near 0, having returned above.
  const Eigen::Vector2d toCenter = (toMid.squaredNorm() * Eigen::Vector2d(toEnd.y(), -toEnd.x()) -
                                    toEnd.squaredNorm() * Eigen::Vector2d(toMid.y(), -toMid.x())) /
                                   (2 * cross);
  _Center = _Start + toCenter;
  _Radius = toCenter.norm();
  const double outwards = _ClockWise ? -1 : 1;
  _StartNormal = outwards * (_Start - _Center).normalized();
  _EndNormal = outwards * (_End - _Center).normalized();
  // The sign carries the turning sense: positive for counter-clockwise, negative for clockwise.
  _AngleRange = outwards * AngleTravelled(_Start - _Center, _End - _Center, _ClockWise);
}

void QelCADSketchArc::setPoints(const std::vector<Eigen::Vector2d>& points) {
  // Fewer than three points leave the arc unchanged, and points after the third are ignored. The
  // setters pass copies in a vector, so the assignment does not overwrite what it reads.
  if (points.size() >= 3) *this = QelCADSketchArc(points[0], points[1], points[2]);
}
void QelCADSketchArc::setStartPoint(const Eigen::Vector2d& point) {
  setPoints({point, _Mid, _End});
}
void QelCADSketchArc::setMidPoint(const Eigen::Vector2d& point) {
  setPoints({_Start, point, _End});
}
void QelCADSketchArc::setEndPoint(const Eigen::Vector2d& point) {
  setPoints({_Start, _Mid, point});
}
void QelCADSketchArc::reverseSegment() {
  // The circle stays the same, but the turning sense flips, and with it the sign of the angle
  // range and the side of the normals.
  setPoints({_End, _Mid, _Start});
}

double QelCADSketchArc::getAbsoluteAngleRange() const {
  return std::abs(_AngleRange);
}

double QelCADSketchArc::getLength() const {
  // Angle times radius would be 0 for a straight arc, so its chord is measured instead.
  return _AngleRange == 0 ? (_End - _Start).norm() : std::abs(_AngleRange) * _Radius;
}

std::vector<Eigen::Vector2d> QelCADSketchArc::getBoundingBoxPoints() const {
  // Covers the whole circle, so the box can be larger than the arc itself.
  return QelSquareAround(_Center, _Radius);
}

bool QelCADSketchArc::isEqualTo(const QelCADSketchSegment& other, double tolerance) const {
  const auto* arc = dynamic_cast<const QelCADSketchArc*>(&other);
  return arc &&
         std::max({(_Start - arc->_Start).norm(), (_End - arc->_End).norm(), (_Mid - arc->_Mid).norm()}) < tolerance;
}

double QelCADSketchArc::computeAngleFromPoint(const Eigen::Vector2d& point) const {
  const double angle = QelCADSketchSegment::computeAngleFromPoint(point);
  if (_AngleRange == 0 || (point - _Center).norm() >= _Radius) return angle;
  const double turn = _ClockWise ? -1 : 1;  // from inside the circle the arc sweeps the way it runs
  // An angle against the direction of travel is the short way round. For a counter-clockwise arc,
  // -pi/2 becomes 3 pi/2.
  return angle * turn < 0 ? angle + 2 * pi * turn : angle;
}

QelCADSketchSegment::PointAndNormal QelCADSketchArc::computeClosestPointAndNormalFromPoint(
    const Eigen::Vector2d& point) const {
  if (_AngleRange == 0) return QelCADSketchLine(_Start, _End).computeClosestPointAndNormalFromPoint(point);
  // The point lies outside the sector of the arc, so one of the ends is nearest: an arc from angle
  // 0 to pi/2 does not reach a point at angle pi.
  if (AngleTravelled(_Start - _Center, point - _Center, _ClockWise) > std::abs(_AngleRange))
    return computeClosestExtremePointAndNormalFromPoint(point);
  const Eigen::Vector2d outwards = (point - _Center).normalized();
  return {_Center + _Radius * outwards, _ClockWise ? -outwards : outwards};
}

QelCADSketchSegment::SegmentList QelCADSketchArc::splitSegment(const std::vector<Eigen::Vector2d>& points) const {
  // The map sorts the cuts in the direction of travel, whatever order they come in; of cuts with
  // the same key the last one stays.
  std::map<double, Eigen::Vector2d> ordered;
  const Eigen::Vector2d along = (_End - _Start).normalized();
  for (const Eigen::Vector2d& point : points) {
    if (_AngleRange == 0) {
      const double place = (point - _Start).dot(along);
      // The cut is projected onto the chord here, because SplitArc uses the point as given for a
      // straight arc.
      ordered[place] = _Start + place * along;
    } else {
      ordered[AngleTravelled(_Start - _Center, point - _Center, _ClockWise)] = point;
    }
  }
  return QelSplitInOrder(*this, ordered, SplitArc);
}

void QelCADSketchArc::inflate(double distance) {
  const Eigen::Vector2d outwards = (_Mid - _Center).normalized();
  const Eigen::Vector2d midNormal = _AngleRange == 0 ? _StartNormal
                                    : _ClockWise     ? Eigen::Vector2d(-outwards)
                                                     : outwards;
  // All three points move along their right-hand normals, which keeps the centre. With radius 2
  // and distance 0.5, a counter-clockwise arc grows to 2.5 and a clockwise one shrinks to 1.5.
  setPoints({_Start + distance * _StartNormal, _Mid + distance * midNormal, _End + distance * _EndNormal});
}

void QelCADSketchArc::projectOnNewPlane(std::shared_ptr<QelCADPlane> oldPlane, std::shared_ptr<QelCADPlane> newPlane) {
  std::vector<Eigen::Vector2d> points = getPoints();
  for (Eigen::Vector2d& point : points) point = QelProjectOnNewPlane(point, *oldPlane, *newPlane);
  // The result is again an arc through the three projected points, even where planes at an angle
  // would turn the circle into an ellipse.
  setPoints(points);
}

void QelCADSketchArc::rotateOntoNewPlane(const Eigen::Matrix4d& rotation) {
  std::vector<Eigen::Vector2d> points = getPoints();
  for (Eigen::Vector2d& point : points) point = QelCADPlane::rotateOntoNewPlane(point, rotation);
  setPoints(points);
}

QelCADSketchSegment::Junction QelCADSketchArc::intersectWithSegment(const QelCADSketchSegment& next) const {
  // The next segment knows its own type, so the call is handed to it; true tells it that it
  // follows this arc.
  return next.intersectWithArc(*this, true);
}

QelCADSketchSegment::Junction QelCADSketchArc::intersectWithLine(const QelCADSketchLine& line, bool follows) const {
  // Seen from the line the order is the other way round, hence the negated flag.
  return line.intersectWithArc(*this, !follows);
}

QelCADSketchSegment::Junction QelCADSketchArc::intersectWithArc(const QelCADSketchArc& arc, bool follows) const {
  constexpr double SameCenter = 0.001;
  constexpr double Touching = 1e-9;  // of the radius squared: circles that touch may miss each other by rounding
  if (_AngleRange == 0) return QelCADSketchLine(_Start, _End).intersectWithArc(arc, follows);
  if (arc._AngleRange == 0) return intersectWithLine({arc._Start, arc._End}, follows);

  const QelCADSketchArc &before = follows ? arc : *this, &after = follows ? *this : arc;
  const Eigen::Vector2d between = after._Center - before._Center;
  // Circles with nearly the same centre give no usable direction between them, and the division by
  // distance below would fail at 0.
  if (between.cwiseAbs().maxCoeff() <= SameCenter) return {false, {0, 0}};
  const double squaredRadius = before._Radius * before._Radius, distance = between.norm();
  // Distance from the first centre to the line through both crossings. Radii 5 and 5 with centres
  // (0, 0) and (6, 0) give 3, a half chord of 4 and the crossings (3, 4) and (3, -4).
  const double toChord = (squaredRadius - after._Radius * after._Radius + distance * distance) / (2 * distance);
  const double halfChordSquared = squaredRadius - toChord * toChord;
  // Clearly negative means that the circles do not meet: they lie apart or one inside the other.
  if (halfChordSquared < -Touching * squaredRadius) return {false, {0, 0}};

  const Eigen::Vector2d along = between / distance;
  const Eigen::Vector2d foot = before._Center + toChord * along;
  Eigen::Vector2d halfChord = std::sqrt(std::max(halfChordSquared, 0.)) * Eigen::Vector2d(-along.y(), along.x());
  // Fixes which crossing is called upper, so that a tie does not depend on the order of the arcs.
  // When the centres are one above the other, the chord is level and the right-hand crossing takes
  // that part.
  if ((std::abs(between.x()) > SameCenter ? halfChord.y() : halfChord.x()) < 0) halfChord = -halfChord;
  const Eigen::Vector2d upper = foot + halfChord, lower = foot - halfChord;  // the upper one wins when both are as near
  return {true, (upper - before._End).norm() <= (lower - before._End).norm() ? upper : lower};
}

QelCADSketchSegment::Junction QelCADSketchArc::intersectWithSpline(const QelCADSketchSpline& spline,
                                                                   bool follows) const {
  return QelIntersectWithPolyline(*this, spline.getPoints(), follows);
}

ZavJexJsonObject QelCADSketchArc::exportToJson() const {
  ZavJexJsonObject json;
  json.Add("type", "arc");
  QelAddVector(json, "start point", _Start);
  QelAddVector(json, "mid point", _Mid);
  QelAddVector(json, "end point", _End);
  return json;
}

void QelCADSketchArc::importFromJson(const ZavJexJsonParser& json) {
  Eigen::Vector2d start, mid, end;
  if (!QelReadVector(json, "start point", start)) QEL_UNREADABLE("QelCADSketchArc : start point");
  if (!QelReadVector(json, "mid point", mid)) QEL_UNREADABLE("QelCADSketchArc : mid point");
  if (!QelReadVector(json, "end point", end)) QEL_UNREADABLE("QelCADSketchArc : end point");
  // The three points are enough, as setPoints derives everything else again.
  setPoints({start, mid, end});
}
