/*
 * Turns a list of sketch segments into a closed wire body with a face profile, and offers helpers
 * that work on the polyline of a wire. Building makes one curve body per segment, joins them,
 * fills the closed wire and hands face and wire to a QelCADSketchBRep. Bodies are registered as
 * scratch as soon as they are made, so they are removed on every way out unless they are kept. The
 * polygon helpers treat their points as a ring whose last point joins the first.
 */
#include "QelWireProfile.h"

#include <algorithm>

#include "OperatorResult.h"
#include "QelCADSketchArc.h"
#include "QelCADSketchBRep.h"
#include "QelCADSketchCircle.h"
#include "QelCADSketchSpline.h"
#include "QelErrorMessage.h"
#include "QelSketchGeometry.h"
#include "ZavBody.h"
#include "ZavError.h"
#include "ZavGeoFactory.h"
#include "ZavTopAssemble.h"
#include "ZavTopCurveOperator.h"
#include "ZavTopologicalAutomaticFill.h"

// The message has to be a string literal, since it is joined to the prefix by the compiler.
#define WIRE_PROFILE_ERROR(message) \
  throw std::runtime_error(formatErrorMessage("QelCADSketch : " message, "importFromJson", __FILE__, __LINE__))

namespace {

// Bodies that go when the work is done, however it ends.
class Scratch {
 public:
  explicit Scratch(ZavGeoFactory& factory) : _Factory(factory) {}
  ~Scratch() {
    for (ZavBody* body : _Bodies) _Factory.Remove(body);
  }
  // A copy would remove the same bodies a second time.
  Scratch(const Scratch&) = delete;
  Scratch& operator=(const Scratch&) = delete;

  // Null passes through without being listed, so a result can be registered first and tested
  // afterwards.
  ZavBody* Add(ZavBody* body) {
    if (body) _Bodies.Append(body);
    return body;
  }
  // Takes the body off the list, so the destructor leaves it alone and its new holder is
  // responsible for it.
  void Keep(ZavBody* body) { _Bodies.Remove(body); }

 private:
  ZavGeoFactory& _Factory;
  ZavListPtrZavBody _Bodies;
};

struct PieceMaker {
  // Only a reference is held, so the plane has to outlive the maker.
  const QelCADPlane& plane;
  ZavGeoFactory* factory;
  ZavTopData* topData;

  ZavMathPoint InSpace(const Eigen::Vector2d& point) const {
    const Eigen::Vector3d lifted = plane.unprojectPoint(point);
    return {lifted.x(), lifted.y(), lifted.z()};
  }
  ZavMathPlane PlaneAround(const Eigen::Vector2d& center) const {
    const auto [origin, first, second] = plane.getPlaneParameters();
    // The axes keep the directions of the sketch plane, and only the origin moves to the center.
    return {InSpace(center), ZavMathVector(first.x(), first.y(), first.z()),
            ZavMathVector(second.x(), second.y(), second.z())};
  }

  ZavBody* Make(const QelCADSketchSegment& segment) const {
    if (const auto* circle = dynamic_cast<const QelCADSketchCircle*>(&segment))
      return ResultOf(
          ZavPJexCreateTopCircleCenterRadius(factory, topData, PlaneAround(circle->getOrigin()), circle->getRadius()));
    // An arc without an angle falls through to the straight line at the end.
    if (const auto* arc = dynamic_cast<const QelCADSketchArc*>(&segment); arc && arc->getAbsoluteAngleRange() > 0) {
      // The curve runs counter-clockwise.
      const auto [center, radius] = arc->getCenterAndRadius();
      ZavMathPoint from = InSpace(arc->getStartPoint()), to = InSpace(arc->getEndPoint());
      // A clockwise arc covers the same points as the counter-clockwise one from its end to its
      // start.
      if (arc->isClockWise()) std::swap(from, to);
      return ResultOf(ZavPJexCreateTopCircle(factory, topData, PlaneAround(center), radius, from, to));
    }
    if (const auto* spline = dynamic_cast<const QelCADSketchSpline*>(&segment)) {
      std::vector<ZavMathPoint> points;
      for (const Eigen::Vector2d& point : spline->getPoints()) points.push_back(InSpace(point));
      return ResultOf(ZavPJexCreateTopStableSplineOperator(factory, topData, points));
    }
    return ResultOf(ZavPJexCreateTopLineOperatorFromPoints(factory, topData, InSpace(segment.getStartPoint()),
                                                           InSpace(segment.getEndPoint())));
  }
};

// Do the segments run counter-clockwise about the normal of their plane?
bool RunCounterClockwise(const QelCADSketchSegment::SegmentList& segments) {
  double area = 0;
  Eigen::Vector2d before(0, 0);
  for (const auto& segment : segments) {
    // A circle settles the question by its own flag, without an area.
    if (const auto circle = segment->isCircle().second) return circle->getOuterOtientation();
    for (const Eigen::Vector2d& point : segment->getPoints()) {
      // Adds up twice the signed area: (0, 0), (1, 0), (1, 1), (0, 0) gives 1, which is positive
      // and so counter-clockwise. A point shared by two segments adds 0, so repeats do no harm.
      area += QelCross(before, point);
      before = point;
    }
  }
  return area > 0;
}

}  // namespace

std::shared_ptr<QelCADSketchSegment> QelBuildWireProfile(const QelCADSketchSegment::SegmentList& segments,
                                                         std::shared_ptr<QelCADPlane> plane, ZavGeoFactory& factory,
                                                         ZavTopData& topData, ZavPJexTessBody* tessellation) {
  Scratch scratch(factory);
  const PieceMaker maker{*plane, &factory, &topData};
  ZavListPtrZavBody pieces;
  for (const auto& segment : segments) {
    if (dynamic_cast<const QelCADSketchBRep*>(segment.get())) continue;  // documents do not hold its body
    pieces.Append(scratch.Add(maker.Make(*segment)));
    // The list counts from 1, so this is the body just appended.
    if (pieces[pieces.Size()]) continue;
    if (segment->isCircle().second) WIRE_PROFILE_ERROR("CircleBody is NULL.");
    if (dynamic_cast<const QelCADSketchSpline*>(segment.get()))
      WIRE_PROFILE_ERROR("Spline : TopSplineOperator result is NULL");
    WIRE_PROFILE_ERROR("a segment makes no curve.");
  }
  ZavBody* wire = scratch.Add(ResultOf(ZavCreateTopAssemble(&factory, &topData, pieces)));
  if (!wire) WIRE_PROFILE_ERROR("Profile WireBody is NULL");
  // Null is the answer for a wire that is open or in several parts, while a step that yields no
  // body throws.
  if (wire->GetNbDomains() != 1 || !wire->GetDomain(1)->IsClosed()) return nullptr;

  ZavBody* fill = scratch.Add(ResultOf(ZavPJexCreateTopologicalAutomaticFill(&factory, &topData, wire)));
  if (!fill) WIRE_PROFILE_ERROR("Fill result is NULL");
  ZavListPtrZavFace faces;
  fill->GetAllFaces(faces);
  if (faces.Size() != 1) WIRE_PROFILE_ERROR("Profile face body has multiple faces");
  auto profile = std::make_shared<QelCADSketchBRep>(&factory, &topData, tessellation, faces[1], wire, plane,
                                                    RunCounterClockwise(segments));
  // The wire is kept only once the profile exists; if its constructor throws, the wire is removed
  // too. The curve bodies and the fill body go on return.
  scratch.Keep(wire);
  return profile;
}

std::vector<Eigen::Vector2d> QelPointsOfWire(
    const ZavBody& wire, const QelCADPlane& plane,
    const std::function<const std::vector<ZavMathPoint>*(const ZavEdge*)>& pointsOf) {
  std::vector<Eigen::Vector2d> polyline;
  for (int i = 1; i <= wire.GetNbDomains(); ++i) {
    const ZavDomain* chain = wire.GetDomain(i);
    if (i > 1 && chain->IsClosed()) break;  // windows
    for (int j = 1; chain->IsWire() && j <= chain->GetNbCells(); ++j) {
      const ZavEdge* edge = chain->GetCell(j)->GetAsEdge();
      // A copy, because it may be reversed below. The function must not return null for an edge of
      // the wire.
      std::vector<ZavMathPoint> points = *pointsOf(edge);
      if (chain->GetOrientation(edge) < 0) std::reverse(points.begin(), points.end());
      // Each edge begins where the one before ended, so its first point is skipped. A closed chain
      // skips the very first one as well, since its last edge ends there: a square of four
      // straight edges gives four points, an open chain of three gives four.
      for (std::size_t k = polyline.empty() && !chain->IsClosed() ? 0 : 1; k < points.size(); ++k)
        polyline.push_back(plane.projectPoint({points[k].GetX(), points[k].GetY(), points[k].GetZ()}));
    }
  }
  return polyline;
}

double QelTurnOf(const std::vector<Eigen::Vector2d>& points) {
  double turn = 0;
  // Twice the signed area, positive when the points run counter-clockwise: 2 for a unit square,
  // and 0 for no points.
  for (std::size_t i = 0; i < points.size(); ++i) turn += QelCross(points[i], points[(i + 1) % points.size()]);
  return turn;
}

std::vector<Eigen::Vector2d> QelMovedInwards(std::vector<Eigen::Vector2d> points, double distance) {
  // Equal neighbours would make a side without length, which has no normal.
  points.erase(std::unique(points.begin(), points.end()), points.end());
  while (points.size() > 1 && points.front() == points.back()) points.pop_back();
  // The right normal points outwards on a counter-clockwise ring and inwards on a clockwise one,
  // so the sign follows the turn.
  const double outwards = QelTurnOf(points) > 0 ? -distance : distance;
  std::vector<Eigen::Vector2d> moved;
  // The first corner also needs the normal of the side that closes the ring.
  Eigen::Vector2d before = points.empty() ? Eigen::Vector2d(0, 0) : QelRightNormal(points.front() - points.back());
  for (std::size_t i = 0; i < points.size(); ++i) {
    const Eigen::Vector2d after = QelRightNormal(points[(i + 1) % points.size()] - points[i]);
    // Each side moves by the full distance and the corner goes where the moved sides meet. At the
    // corner (10, 0) with normals (0, -1) and (1, 0) and a distance of 1, the point becomes (9,
    // 1). A side that turns straight back has no such corner, as the divisor is then 0.
    moved.push_back(points[i] + outwards / (1 + before.dot(after)) * (before + after));
    before = after;
  }
  return moved;
}

// On a line that meets no corner, in the middle of where it runs inside for the longest way.
Eigen::Vector2d QelPointWithin(const std::vector<Eigen::Vector2d>& points) {
  std::vector<double> heights;
  for (const Eigen::Vector2d& point : points) heights.push_back(point.y());
  std::sort(heights.begin(), heights.end());
  // Finds the widest gap between neighbouring heights; at least two points are needed. Heights of
  // 0, 0, 2 and 10 give the gap from 2 to 10 and so a line at 6.
  std::size_t wide = 0;
  for (std::size_t i = 0; i + 1 < heights.size(); ++i)
    if (heights[i + 1] - heights[i] > heights[wide + 1] - heights[wide]) wide = i;
  const double height = (heights[wide] + heights[wide + 1]) / 2;
  std::vector<double> crossings;
  for (std::size_t i = 0; i < points.size(); ++i) {
    const Eigen::Vector2d &from = points[i], &to = points[(i + 1) % points.size()];
    // A level side has both ends on the same side of the line and is left out, so the division
    // below never meets a zero height.
    if ((from.y() <= height) != (to.y() <= height))
      crossings.push_back(from.x() + (height - from.y()) / (to.y() - from.y()) * (to.x() - from.x()));
  }
  std::sort(crossings.begin(), crossings.end());
  Eigen::Vector2d inside(0, height);
  double longest = 0;
  // Sorted crossings enter and leave by turns, hence the step of 2. Crossings at 1, 3, 4 and 9
  // give the ways 1 to 3 and 4 to 9, and the longer one puts x at 6.5.
  for (std::size_t i = 0; i + 1 < crossings.size(); i += 2)
    if (const double way = crossings[i + 1] - crossings[i]; way > longest)
      longest = way, inside.x() = (crossings[i] + crossings[i + 1]) / 2;
  return inside;
}

// Small loops at a corner do not count: a free line may overshoot there.
bool QelCrossesItself(const std::vector<Eigen::Vector2d>& points) {
  constexpr double Apart = 1e-6;  // mm: sides that come nearer run along each other
  constexpr double Loop = 0.02;   // of the whole way
  const std::size_t count = points.size();
  // Entry i is the length of the way before side i, and the last entry is the whole way round.
  std::vector<double> ways{0};  // up to each side
  for (std::size_t i = 0; i < count; ++i) ways.push_back(ways.back() + (points[(i + 1) % count] - points[i]).norm());
  const auto side = [&](std::size_t i) { return std::pair(points[i], points[(i + 1) % count]); };
  for (std::size_t i = 0; i < count; ++i) {
    const auto [a, b] = side(i);
    const Eigen::Vector2d along = (b - a).normalized();
    for (std::size_t k = i + 1; k < count; ++k) {
      const auto [c, d] = side(k);
      const double first = QelCross(along, c - a), second = QelCross(along, d - a);
      // Both ends of the second side lie clearly on one side of the first, so they cannot meet.
      if (std::min(first, second) > Apart || std::max(first, second) < -Apart) continue;
      if (std::max(std::abs(first), std::abs(second)) <= Apart) {
        // Both sides lie on one line, so their extents along it are compared; sharing just a
        // corner is no overlap. The list form of minmax returns values, not references to the
        // temporaries.
        const auto [low, high] = std::minmax({(c - a).dot(along), (d - a).dot(along)});
        if (std::min(high, (b - a).norm()) - std::max(low, 0.) > Apart) return true;
        continue;
      }
      const Eigen::Vector2d across = (d - c).normalized();
      // Each side must have its ends strictly on both sides of the other, so merely touching at a
      // corner does not count.
      const bool crosses = first * second < 0 && QelCross(across, a - c) * QelCross(across, b - c) < 0;
      const double between = ways[k] - ways[i + 1];
      // The crossing divides the way into two loops and the shorter one decides: with a whole way
      // of 400, a loop of up to 8 is ignored.
      if (crosses && std::min(between, ways.back() - between) > Loop * ways.back()) return true;
    }
  }
  return false;
}
