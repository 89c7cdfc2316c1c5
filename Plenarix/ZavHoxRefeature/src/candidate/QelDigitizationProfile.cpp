/*
 * Measures how a planar outline turns and on which side of it points lie. The total turn is the
 * sum over segments and joints, and tells closed outlines that go round once from those that do
 * not. Whether a point is inside follows from the normal at the nearest place on the border or,
 * where that cannot decide, from the angles that the segments sweep around the point. An outline
 * can also be lengthened at both ends to reach past a sphere.
 */
#include "QelDigitizationProfile.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <stdexcept>

#include "QelCADSketchArc.h"
#include "QelCADSketchBRep.h"
#include "QelCADSketchCircle.h"
#include "QelCADSketchLine.h"
#include "QelErrorMessage.h"
#include "QelSketchGeometry.h"
#include "VopLoggerInterface.h"

using std::numbers::pi;

namespace {

constexpr double EnclosingAngle = pi / 30;  // what a profile sweeps at least as seen from a point inside it
constexpr double InsideTolerance = 0.001;
constexpr double AboutAsNear = 1.01;
constexpr double TotalCurvatureTolerance = 0.1;

bool AreOpposite(const Eigen::Vector2d& a, const Eigen::Vector2d& b) {
  // Holds for unit vectors only, whose dot product is -1 when they are opposite.
  return std::abs(a.dot(b) + 1) < QelDigitizationProfile::getDotProductTolerance();
}

// Goes from the start tangent over the chords to the end tangent, so that the bend before the
// first chord and after the last counts too. A half circle with points at 0, 90 and 180 degrees
// turns by 45, 90 and 45 degrees, together 180.
double TurnAlong(const QelCADSketchSegment& segment) {
  const std::vector<Eigen::Vector2d> points = segment.getPoints();
  if (points.size() < 2)
    throw std::runtime_error(formatErrorMessage("The current segment has no point.",
                                                "computeTotalCurvatureNonConnectedProfile", __FILE__, __LINE__));
  double turn = 0;
  Eigen::Vector2d direction = segment.computeStartTangent();
  const auto turnTo = [&](const Eigen::Vector2d& next) {
    if (next.isZero()) return;  // between points that coincide
    turn += QelDigitizationProfile::computeAngleBetweenVectors(direction, next);
    direction = next;
  };
  for (std::size_t i = 1; i < points.size(); ++i) turnTo((points[i] - points[i - 1]).normalized());
  turnTo(segment.computeEndTangent());
  return turn;
}

// Where a ray from inside a circle leaves it; its start when it never does.
Eigen::Vector2d LeaveCircle(const Eigen::Vector2d& start, const Eigen::Vector2d& direction,
                            const Eigen::Vector2d& center, double radius) {
  // Takes the larger root of a quadratic whose leading factor is 1, so the direction must be a
  // unit vector. From the centre of a circle of radius 1, b is 0, the discriminant 4 and the step
  // 1. The negated comparison also catches NaN.
  const double b = 2 * (start - center).dot(direction);
  const double discriminant = b * b - 4 * ((start - center).squaredNorm() - radius * radius);
  if (!(discriminant >= 0)) return start;
  return start + (std::sqrt(discriminant) - b) / 2 * direction;
}

}  // namespace

double QelDigitizationProfile::computeAngleBetweenVectors(const Eigen::Vector2d& a, const Eigen::Vector2d& b) {
  const double angle = std::atan2(QelCross(a, b) + 0.0, a.dot(b));  // never from -0, which would answer -pi
  if (std::isnan(angle)) QEL_THROW("Angle is Nan.");
  return angle;
}

double QelDigitizationProfile::computeAngleBetweenAdjacentSegments(const SegmentPtr& first, const SegmentPtr& second) {
  const Eigen::Vector2d end = first->computeEndTangent().normalized(),
                        start = second->computeStartTangent().normalized();
  // At a reversal the turn is pi or -pi, and the tangents alone cannot tell which. A direction
  // between them settles it: from (1, 0) over (0, 1) to (-1, 0) makes pi, over (0, -1) it makes
  // -pi.
  if (AreOpposite(end, start)) {
    const auto [found, side] = computeOrthogonalDirectionBetweenPointedSegments(first, second);
    if (found) return computeAngleBetweenVectors(end, side) + computeAngleBetweenVectors(side, start);
    VopLoggerInterface::log_info(1) << "computeAngleBetweenAdjacentSegments"
                                    << ", non-robust curvature computation on pointed profile" << std::endl;
  }
  return computeAngleBetweenVectors(end, start);
}

std::pair<bool, Eigen::Vector2d> QelDigitizationProfile::computeOrthogonalDirectionBetweenPointedSegments(
    const SegmentPtr& first, const SegmentPtr& second) {
  const Eigen::Vector2d point = first->getEndPoint();
  // The side follows from how the segments bend where they meet: towards the centre of the second
  // or away from that of the first. If both bend to the same side, the tighter one lies within the
  // other: radii 2 and 1 give the way towards the centres, 1 and 2 the way from them, and equal
  // radii no answer.
  const auto [firstFound, firstCenter, firstRadius] = getCurvatureCircle(first, false);
  const auto [secondFound, secondCenter, secondRadius] = getCurvatureCircle(second, true);
  if (!firstFound && !secondFound) return {false, {0, 0}};
  if (!firstFound) return {true, (secondCenter - point).normalized()};
  const Eigen::Vector2d away = (point - firstCenter).normalized();
  if (!secondFound || (secondCenter - point).dot(firstCenter - point) < 0) return {true, away};
  if (firstRadius == secondRadius) return {false, {0, 0}};
  return {true, firstRadius > secondRadius ? Eigen::Vector2d(-away) : away};
}

std::tuple<bool, Eigen::Vector2d, double> QelDigitizationProfile::getCurvatureCircle(const SegmentPtr& segment,
                                                                                     bool atStart) {
  const std::tuple<bool, Eigen::Vector2d, double> none(false, {0, 0}, 0);
  std::vector<Eigen::Vector2d> points = segment->getPoints();
  if (points.size() < 3) return none;
  if (const auto* arc = dynamic_cast<const QelCADSketchArc*>(segment.get())) {
    const auto [center, radius] = arc->getCenterAndRadius();
    return arc->getAbsoluteAngleRange() > 0 ? std::tuple(true, center, radius) : none;
  }
  // Puts the end in question first, so that the circle runs through the three points nearest to
  // it. Points in line have no circle: seen from the middle one, the outer two are then opposite.
  if (!atStart) std::reverse(points.begin(), points.end());
  if (AreOpposite((points[0] - points[1]).normalized(), (points[2] - points[1]).normalized())) return none;
  const auto [center, radius] = QelCADSketchArc(points[0], points[1], points[2]).getCenterAndRadius();
  return {true, center, radius};
}

void QelDigitizationProfile::computeTotalCurvature() {
  const SegmentList& segments = getSegments();
  _TotalCurvature = 0;
  if (segments.empty()) return;
  // A full circle has no joints, so its orientation alone gives the turn.
  if (const auto [isCircle, circle] = segments.front()->isCircle(); isCircle) {
    if (segments.size() > 1)
      QEL_THROW("The profile contains more than one segment, but the first segment if a closed circle.");
    _TotalCurvature = circle->getOuterOtientation() ? 2 * pi : -2 * pi;
    return;
  }
  double total = 0;
  for (std::size_t i = 0; i < segments.size(); ++i) {
    if (i > 0) total += computeAngleBetweenAdjacentSegments(segments[i - 1], segments[i]);
    total += TurnAlong(*segments[i]);
  }
  if (isClosed()) total += computeAngleBetweenAdjacentSegments(segments.back(), segments.front());
  _TotalCurvature = total;
}

bool QelDigitizationProfile::isNonManifold() {
  computeTotalCurvature();
  // A closed outline that never meets itself turns by 2 pi one way or the other; a figure of eight
  // sums to 0 and is reported. The call also refreshes _TotalCurvature.
  return isClosed() && std::abs(std::abs(_TotalCurvature) - 2 * pi) >= TotalCurvatureTolerance;
}

std::pair<unsigned, double> QelDigitizationProfile::getClosestSegment(const Eigen::Vector2d& point) const {
  // Without segments these limits are the answer, so the index needs a check before use. At equal
  // distances the earlier segment wins.
  std::pair closest(std::numeric_limits<unsigned>::max(), std::numeric_limits<double>::max());
  for (unsigned i = 0; i < getSegments().size(); ++i) {
    const double distance = (getSegments()[i]->computeClosestPointAndNormalFromPoint(point).first - point).norm();
    if (distance < closest.second) closest = {i, distance};
  }
  return closest;
}

std::tuple<bool, Eigen::Vector2d, Eigen::Vector2d>
QelDigitizationProfile::computeSeveralSegmentsClosestPointAndNormalFromPoint(const Eigen::Vector2d& point) const {
  bool several = false;
  PointAndNormal closest({0, 0}, {0, 0});
  double smallest = std::numeric_limits<double>::max();
  for (const SegmentPtr& segment : getSegments()) {
    const PointAndNormal candidate = segment->computeClosestPointAndNormalFromPoint(point);
    const double distance = (candidate.first - point).norm();
    // Notes a rival within about 1%: distances of 1.00 and 1.005 count, 1.00 and 1.02 do not. The
    // nearest normal is then doubtful, as it is near a corner, and coversOrContainsPoint turns to
    // the swept angles.
    several |= distance < smallest ? AboutAsNear * distance > smallest : AboutAsNear * smallest > distance;
    if (distance < smallest) closest = candidate, smallest = distance;
  }
  return {several, closest.first, closest.second};
}

QelDigitizationProfile::PointAndNormal QelDigitizationProfile::computeClosestPointAndNormalFromPoint(
    const Eigen::Vector2d& point) const {
  const auto [several, closest, normal] = computeSeveralSegmentsClosestPointAndNormalFromPoint(point);
  return {closest, normal};
}

bool QelDigitizationProfile::pointLiesClose(const Eigen::Vector2d& point, double tolerance) const {
  return pointLiesClose(getClosestSegment(point).second, tolerance);
}

bool QelDigitizationProfile::pointAndNormalLieClose(const Eigen::Vector2d& point, const Eigen::Vector2d& normal,
                                                    double tolerance, double smallestCosine) const {
  const bool hasNormals = getSegments().empty() || !dynamic_cast<const QelCADSketchBRep*>(getSegments().front().get());
  const auto [closest, profileNormal] = computeClosestPointAndNormalFromPoint(point);
  return (closest - point).norm() < tolerance && (!hasNormals || profileNormal.dot(normal) >= smallestCosine);
}

bool QelDigitizationProfile::pointLiesInside(const Eigen::Vector2d& point, bool reversed) const {
  // A closed outline sweeps a full turn around a point inside and nothing around one outside. An
  // open one sweeps less than a full turn, so 6 degrees are enough. The sign depends on the way
  // the outline runs, hence the flip for reversed.
  double swept = 0;
  for (const SegmentPtr& segment : getSegments()) swept += segment->computeAngleFromPoint(point);
  return (reversed ? -swept : swept) > EnclosingAngle;
}

bool QelDigitizationProfile::pointLiesInside(const Eigen::Vector2d& point, bool reversed,
                                             const Eigen::Vector2d& closestPoint,
                                             const Eigen::Vector2d& closestNormal) const {
  // A point is inside when the way to the border goes along the normal there, or against it when
  // reversed. Within 0.001 of the border it counts as inside. A way almost at right angles to the
  // normal shows no side, so the swept angles decide.
  const Eigen::Vector2d way = closestPoint - point;
  if (way.norm() < InsideTolerance) return true;
  const double cosine = way.normalized().dot(closestNormal);
  if (std::abs(cosine) < InsideTolerance) return pointLiesInside(point, reversed);
  return reversed ? cosine < 0 : cosine > 0;
}

void QelDigitizationProfile::extendProfileToBoundingSphere(double radius, const Eigen::Vector3d& center) {
  const double reach = 1.05 * radius;
  const Eigen::Vector2d middle = getPlane()->projectPoint(center);
  const Eigen::Vector2d start = getStartPoint(), end = getEndPoint();
  const Eigen::Vector2d before = LeaveCircle(start, -computeStartTangent(), middle, reach);
  const Eigen::Vector2d after = LeaveCircle(end, computeEndTangent(), middle, reach);
  const auto isLine = [](const SegmentPtr& segment) {
    return dynamic_cast<QelCADSketchLine*>(segment.get()) != nullptr;
  };

  // Copying the list copies only pointers, so a line at either end is moved in place, while other
  // kinds get a new line along their tangent. A lone line is both first and last and has both ends
  // moved. The list must not be empty.
  SegmentList segments = getSegments();
  if (isLine(segments.front()))
    segments.front()->setStartPoint(before);
  else
    segments.insert(segments.begin(), std::make_shared<QelCADSketchLine>(before, start));
  if (isLine(segments.back()))
    segments.back()->setEndPoint(after);
  else
    segments.push_back(std::make_shared<QelCADSketchLine>(end, after));
  setSegments(std::move(segments));
}
