#pragma once
#include <cmath>
#include <map>
#include <numbers>

#include "QelCADPlane.h"
#include "QelCADSketchSegment.h"

// Small geometry that all kinds of segments share.

inline double QelWrapAngle(double angle) {  // of a difference of two directions, into [-pi, pi]
  using std::numbers::pi;
  if (angle > pi) angle -= 2 * pi;
  if (angle < -pi) angle += 2 * pi;
  return angle;
}
inline double QelDirection(const Eigen::Vector2d& vector) {
  return std::atan2(vector.y(), vector.x());
}
inline double QelAngleBetween(const Eigen::Vector2d& from, const Eigen::Vector2d& to) {
  return QelWrapAngle(QelDirection(to) - QelDirection(from));
}
inline double QelCross(const Eigen::Vector2d& a, const Eigen::Vector2d& b) {
  return a.x() * b.y() - a.y() * b.x();
}
inline Eigen::Vector2d QelRotate(const Eigen::Vector2d& vector, double angle) {
  const double c = std::cos(angle), s = std::sin(angle);
  return {c * vector.x() - s * vector.y(), s * vector.x() + c * vector.y()};
}
// Unit vector to the right of a direction; zero for a zero direction.
inline Eigen::Vector2d QelRightNormal(const Eigen::Vector2d& direction) {
  const Eigen::Vector2d along = direction.normalized();
  return {along.y(), -along.x()};
}

// The corners of the square around a circle.
inline std::vector<Eigen::Vector2d> QelSquareAround(const Eigen::Vector2d& center, double radius) {
  const double x = center.x(), y = center.y();
  return {{x - radius, y - radius}, {x - radius, y + radius}, {x + radius, y - radius}, {x + radius, y + radius}};
}

inline Eigen::Vector2d QelProjectOnNewPlane(const Eigen::Vector2d& point, const QelCADPlane& from,
                                            const QelCADPlane& to) {
  return to.projectPoint(from.unprojectPoint(point));
}

// Cuts a segment at points that are already in order: `split` cuts a segment at one point into two.
template <class Segment, class Points, class Split>
QelCADSketchSegment::SegmentList QelSplitInOrder(const Segment& whole, const Points& ordered, Split split) {
  QelCADSketchSegment::SegmentList pieces;
  auto rest = std::make_shared<Segment>(whole);
  for (const auto& [place, point] : ordered) {
    auto [first, second] = split(*rest, point);
    pieces.push_back(std::make_shared<Segment>(std::move(first)));
    rest = std::make_shared<Segment>(std::move(second));
  }
  pieces.push_back(rest);
  return pieces;
}

// Where a line or arc meets a polyline; `follows` tells whether the segment comes after the polyline.
QelCADSketchSegment::Junction QelIntersectWithPolyline(const QelCADSketchSegment& segment,
                                                       const std::vector<Eigen::Vector2d>& points, bool follows);
