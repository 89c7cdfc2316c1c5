/*
 * Models a straight, directed segment between two points, with its normal on the right of the
 * direction. Its larger part finds where it joins a neighbouring segment: intersectWithSegment
 * hands the line to the neighbour, which calls back the method for a line with a flag that says
 * who follows whom. The segment that follows moves its start to the junction, the other one its
 * end. A junction that would turn the line round is refused, and the point in a junction counts
 * only when its flag is true.
 */
#include "QelCADSketchLine.h"

#include <algorithm>

#include "QelCADSketchArc.h"
#include "QelCADSketchSpline.h"
#include "QelJsonReading.h"
#include "QelSketchGeometry.h"

QelCADSketchLine::QelCADSketchLine(const ZavJexJsonParser& json) {
  QelCADSketchLine::importFromJson(json);
}

void QelCADSketchLine::setPoints(const std::vector<Eigen::Vector2d>& points) {
  // Fewer than two points leave the line as it is, and points after the second are ignored.
  if (points.size() >= 2) _Start = points[0], _End = points[1];
}

Eigen::Vector2d QelCADSketchLine::computeStartNormal() const {
  return QelRightNormal(_End - _Start);
}

bool QelCADSketchLine::isEqualTo(const QelCADSketchSegment& other, double tolerance) const {
  const auto* line = dynamic_cast<const QelCADSketchLine*>(&other);
  // Start is compared with start and end with end, so the same line run backwards is not equal.
  return line && std::max((_Start - line->_Start).norm(), (_End - line->_End).norm()) < tolerance;
}

QelCADSketchSegment::PointAndNormal QelCADSketchLine::computeClosestPointAndNormalFromPoint(
    const Eigen::Vector2d& point) const {
  const Eigen::Vector2d along = (_End - _Start).normalized();
  const double place = (point - _Start).dot(along), length = (_End - _Start).dot(along);
  // The place along the line is clamped to its ends: on a line from (0, 0) to (10, 0) the point
  // (12, 3) has place 12 and gets the end. The sum is made a Vector2d because the branches must
  // share one type.
  const Eigen::Vector2d closest = place > length ? _End : place >= 0 ? Eigen::Vector2d(_Start + place * along) : _Start;
  return {closest, {along.y(), -along.x()}};
}

QelCADSketchSegment::SegmentList QelCADSketchLine::splitSegment(const std::vector<Eigen::Vector2d>& points) const {
  const Eigen::Vector2d along = (_End - _Start).normalized();
  std::map<double, Eigen::Vector2d> ordered;
  for (const Eigen::Vector2d& point : points) {
    const double place = (point - _Start).dot(along);
    // The map sorts the cuts from start to end whatever order they came in, and cuts at the same
    // place become one.
    ordered[place] = _Start + place * along;
  }
  return QelSplitInOrder(*this, ordered, [](const QelCADSketchLine& line, const Eigen::Vector2d& point) {
    return std::pair(QelCADSketchLine(line._Start, point), QelCADSketchLine(point, line._End));
  });
}

void QelCADSketchLine::inflate(double distance) {
  // The shift is taken once, before either end moves, because the normal depends on both ends.
  const Eigen::Vector2d shift = distance * computeStartNormal();
  _Start += shift;
  _End += shift;
}

void QelCADSketchLine::projectOnNewPlane(std::shared_ptr<QelCADPlane> oldPlane, std::shared_ptr<QelCADPlane> newPlane) {
  for (Eigen::Vector2d* point : {&_Start, &_End}) *point = QelProjectOnNewPlane(*point, *oldPlane, *newPlane);
}

void QelCADSketchLine::rotateOntoNewPlane(const Eigen::Matrix4d& rotation) {
  // Both ends are rotated before a member is set, so a failure at the second one leaves the line
  // as it was.
  const QelCADSketchLine rotated(QelCADPlane::rotateOntoNewPlane(_Start, rotation),
                                 QelCADPlane::rotateOntoNewPlane(_End, rotation));
  _Start = rotated._Start, _End = rotated._End;
}

bool QelCADSketchLine::doesIntersectionRevertSegment(const Eigen::Vector2d& point, bool movesStart) const {
  const Eigen::Vector2d direction = _End - _Start;
  // Tells whether moving one end to the point would flip the direction. On a line from (0, 0) to
  // (10, 0), an end moved to (-1, 0) gives -10 and flips it; a line shrunk to a single point gives
  // 0 and does not.
  return (movesStart ? _End - point : point - _Start).dot(direction) < 0;
}

QelCADSketchSegment::Junction QelCADSketchLine::intersectWithSegment(const QelCADSketchSegment& next) const {
  // The true says that the next segment follows this line.
  return next.intersectWithLine(*this, true);
}

QelCADSketchSegment::Junction QelCADSketchLine::intersectWithLine(const QelCADSketchLine& line, bool follows) const {
  constexpr double Parallel = 0.001;
  const Eigen::Vector2d direction = _End - _Start, lineDirection = line._End - line._Start;
  const double cross = QelCross(lineDirection, direction);
  if (std::abs(cross) < Parallel) return {false, {0, 0}};
  // The crossing may lie beyond the ends of both lines. With line from (0, 0) to (4, 0) and this
  // one from (6, 1) to (6, 5) the factor is 24 / 16 = 1.5, which gives (6, 0).
  const Eigen::Vector2d point = line._Start + QelCross(_Start - line._Start, direction) / cross * lineDirection;
  if (doesIntersectionRevertSegment(point, follows) || line.doesIntersectionRevertSegment(point, !follows))
    return {false, {0, 0}};
  return {true, point};
}

QelCADSketchSegment::Junction QelCADSketchLine::intersectWithArc(const QelCADSketchArc& arc, bool follows) const {
  constexpr double NearMiss = 0.1;  // of the arc's length
  // An arc without an angle is treated as the straight line between its ends.
  if (arc.getAbsoluteAngleRange() == 0) return intersectWithLine({arc.getStartPoint(), arc.getEndPoint()}, follows);

  const auto [center, radius] = arc.getCenterAndRadius();
  const Eigen::Vector2d along = (_End - _Start).normalized();
  const Eigen::Vector2d foot = _Start + (center - _Start).dot(along) * along;  // nearest to the center
  // By Pythagoras: a radius of 5 and a center 3 away from the line leave 25 - 9 = 16, so the
  // crossings lie 4 to either side of the foot. A negative value means that the line misses the
  // circle.
  const double halfChordSquared = radius * radius - (foot - center).squaredNorm();
  Junction junction;
  if (halfChordSquared >= 0 && along.squaredNorm() > 0) {
    // The half chord never points down, so the order of the two points, which settles a tie, stays
    // the same when a line that is not level is reversed.
    const Eigen::Vector2d halfChord = std::sqrt(halfChordSquared) * (along.y() < 0 ? -along : along);
    junction = {true, chooseBetweenIntersectionPoints(arc, foot + halfChord, foot - halfChord, follows)};
  } else {
    // A line that just misses the circle still meets the arc at the foot, if the arc passes close
    // enough to it.
    junction = {arc.isPointInSegment(foot, NearMiss * arc.getLength()), foot};
  }
  if (doesIntersectionRevertSegment(junction.second, follows)) return {false, {0, 0}};
  return junction;
}

Eigen::Vector2d QelCADSketchLine::chooseBetweenIntersectionPoints(const QelCADSketchArc& arc,
                                                                  const Eigen::Vector2d& point1,
                                                                  const Eigen::Vector2d& point2, bool follows) const {
  // The meeting end is the one that joins the arc and will be moved.
  const Eigen::Vector2d &meeting = follows ? _Start : _End, &other = follows ? _End : _Start;
  const bool firstIsNear = (point2 - meeting).norm() > (point1 - meeting).norm();
  const Eigen::Vector2d &near = firstIsNear ? point1 : point2, &far = firstIsNear ? point2 : point1;
  if (doesIntersectionRevertSegment(near, follows)) return far;
  // A far point in the half of the line away from the meeting end would cut off too much of it.
  if ((far - other).norm() <= (far - meeting).norm()) return near;
  if (doesIntersectionRevertSegment(far, follows)) return near;

  // The far point wins when it still lies on both segments after they were trimmed at the near one.
  QelCADSketchLine trimmedLine = *this;
  (follows ? trimmedLine._Start : trimmedLine._End) = near;
  std::shared_ptr<QelCADSketchSegment> trimmedArc;
  if (arc.isPointInSegment(near)) {
    // When the line follows, the arc comes first and keeps its part before the near point,
    // otherwise the part after it.
    trimmedArc = arc.splitSegment({near})[follows ? 0 : 1];
  } else {
    trimmedArc = arc.clone();
    // The near point is off the arc, so the arc is stretched to reach it instead of being cut.
    follows ? trimmedArc->setEndPoint(near) : trimmedArc->setStartPoint(near);
  }
  return trimmedLine.isPointInSegment(far) && trimmedArc->isPointInSegment(far) ? far : near;
}

QelCADSketchSegment::Junction QelCADSketchLine::intersectWithSpline(const QelCADSketchSpline& spline,
                                                                    bool follows) const {
  return QelIntersectWithPolyline(*this, spline.getPoints(), follows);
}

ZavJexJsonObject QelCADSketchLine::exportToJson() const {
  ZavJexJsonObject json;
  json.Add("type", "line");
  QelAddVector(json, "start point", _Start);
  QelAddVector(json, "end point", _End);
  return json;
}

void QelCADSketchLine::importFromJson(const ZavJexJsonParser& json) {
  Eigen::Vector2d start, end;
  if (!QelReadVector(json, "start point", start)) QEL_UNREADABLE("QelCADSketchLine : start point");
  if (!QelReadVector(json, "end point", end)) QEL_UNREADABLE("QelCADSketchLine : end point");
  _Start = start, _End = end;
}
