/*
 * Compares points up to a tolerance, singly through At or as whole lists through AtPoints, and
 * gives the signed area that one segment adds to a closed profile.
 */
#pragma once
#include <gmock/gmock.h>

#include "QelCADSketchArc.h"
#include "QelCADSketchCircle.h"
#include "QelCADSketchLine.h"
#include "QelCADSketchSpline.h"

// Matches a point or vector, or a list of them, up to rounding.
template <class Vector>
bool IsNear(const Vector& actual, const Vector& expected, double tolerance = 1e-6) {
  return (actual - expected).norm() <= tolerance;
}
MATCHER_P2(At, x, y, "") {
  return IsNear<Eigen::Vector2d>(arg, Eigen::Vector2d(x, y));
}
MATCHER_P3(At, x, y, z, "") {
  return IsNear<Eigen::Vector3d>(arg, Eigen::Vector3d(x, y, z));
}

using Points = std::vector<Eigen::Vector2d>;
MATCHER_P(AtPoints, expected, "") {
  // With both ends given, lists of different length do not match, and the order counts.
  return std::equal(arg.begin(), arg.end(), expected.begin(), expected.end(),
                    [](const auto& a, const auto& b) { return IsNear<Eigen::Vector2d>(a, b); });
}

// What a segment adds to the area of a closed profile, counter-clockwise positive.
inline double AreaUnder(const QelCADSketchSegment& segment) {
  const auto cross = [](const Eigen::Vector2d& a, const Eigen::Vector2d& b) { return a.x() * b.y() - a.y() * b.x(); };
  if (const auto* arc = dynamic_cast<const QelCADSketchArc*>(&segment)) {
    const auto [center, radius] = arc->getCenterAndRadius();
    const double sweep = arc->getAbsoluteAngleRange() * (arc->isClockWise() ? -1 : 1);
    // A quarter of the unit circle about the origin, counter-clockwise, gives (0 + pi/2) / 2 =
    // pi/4; clockwise gives the negative.
    return (cross(center, arc->getEndPoint() - arc->getStartPoint()) + radius * radius * sweep) / 2;
  }
  double area = 0;
  const Points points = segment.getPoints();
  // Sums triangles from the origin, so a curve counts as the polyline of its points; fewer than
  // two points give 0.
  for (std::size_t i = 1; i < points.size(); ++i) area += cross(points[i - 1], points[i]) / 2;
  return area;
}
