/*
 * Stands for a whole profile as one segment, backed by a body whose edges are turned into a
 * polyline in the plane. The constructor that takes a face gathers the length, then the points,
 * and finally gives them the wanted orientation. Later calls work on the points: most build a
 * temporary spline and ask it, while angles and closest points are computed directly on the sides.
 * A closed polyline does not store its first point again at the end, and the code adds the closing
 * side where it is needed.
 */
#include "QelCADSketchBRep.h"

#include <algorithm>
#include <limits>
#include <numbers>

#include "QelCADSketchLine.h"
#include "QelCADSketchSpline.h"
#include "QelSketchGeometry.h"
#include "QelSwitches.h"
#include "QelWireProfile.h"
#include "ZavBody.h"
#include "ZavHoxTessBody.h"
#include "ZavHoxnull.h"
#include "ZavJexJsonObject.h"
#include "ZavJexJsonParser.h"
#include "ZavTopData.h"

QelCADSketchBRep::QelCADSketchBRep(ZavBody* profileBody, std::shared_ptr<QelCADPlane> plane,
                                   const std::vector<Eigen::Vector2d>& points, double length)
    : _ProfileBody(profileBody), _Plane(std::move(plane)), _Points(points), _Length(length) {}

// The JSON written by exportToJson holds a type and a tag but no geometry, so there are no points
// to take from it.
QelCADSketchBRep::QelCADSketchBRep(const ZavJexJsonParser&) {}

QelCADSketchBRep::QelCADSketchBRep(ZavGeoFactory* factory, ZavTopData* topData, ZavPJexTessBody* tessellation,
                                   ZavFace* face, ZavBody* profileBody, std::shared_ptr<QelCADPlane> plane,
                                   bool orientation)
    : _ProfileBody(profileBody), _Plane(std::move(plane)) {
  // The tessellation is not among the required inputs, since TakeBoundary can make its own. With
  // anything else missing, the segment is left without points.
  if (!factory || !topData || !topData->GetSoftwareConfiguration() || !face || !profileBody || !_Plane) {
    ZavHoxnull();
    return;
  }
  if (!QelIsProfileOriginDisabled()) {
    const auto [center, first, second] = _Plane->getPlaneParameters();
    const ZavMathPoint inside = face->GetInnerPoint();
    // Moves the origin to a point inside the face and keeps both axes. This must happen before
    // TakeBoundary, whose points are relative to the plane. The plane is shared, so other holders
    // see the new origin too.
    _Plane->setPlaneParameters({inside.GetX(), inside.GetY(), inside.GetZ()}, first, second);
  }
  ZavListPtrZavEdge edges;
  profileBody->GetAllEdges(edges);
  // Needed before TakeBoundary, which derives its step from the length.
  for (const ZavEdge* edge : edges) _Length += edge->GetLength();
  TakeBoundary(topData->GetSoftwareConfiguration(), tessellation);
  if (_Points.empty()) ZavHoxnull();

  double area = 0;
  // Adds up twice the signed area, of which just the sign matters. The unit square run
  // counter-clockwise gives 2, so it is kept when orientation is true and reversed when it is
  // false.
  ForEachSide([&](const QelCADSketchLine& side) { area += QelCross(side.getStartPoint(), side.getEndPoint()); });
  if ((area > 0) != orientation) reverseSegment();
}

void QelCADSketchBRep::TakeBoundary(ZavSoftwareConfiguration* configuration, const ZavPJexTessBody* tessellation) {
  // A hundredth of the length, within limits: length 200 gives a step of 2, length 30 gives 0.5
  // and length 1000 gives 5.
  const double step = std::clamp(_Length / 100, 0.5, 5.);
  ZavHoxTessellateParam parameters(step / 2);
  parameters.SetStep(step);
  SharedPtr<ZavHoxTessBody> own;  // for edges that the given tessellation lacks
  _Points = QelPointsOfWire(*_ProfileBody, *_Plane, [&](const ZavEdge* edge) {
    const std::vector<ZavMathPoint>* points = tessellation ? tessellation->GetEdgePoints(edge) : nullptr;
    // Made at the first edge without points and reused for later ones. It lives outside the lambda
    // so that the returned pointers stay valid while the wire is being read.
    if (!points && !own) own = own.Take(ZavHoxCreateTessBody(_ProfileBody, configuration, parameters));
    return points ? points : own->GetEdgePoints(edge);
  });
}

// What a polyline can do is done there; a closed one ends where it begins.
QelCADSketchSpline QelCADSketchBRep::AsSpline() const {
  std::vector<Eigen::Vector2d> points = _Points;
  // A closed triangle stored as three points becomes a spline of four.
  if (IsClosed() && !points.empty()) points.push_back(points.front());
  return QelCADSketchSpline(std::move(points));
}

Eigen::Vector2d QelCADSketchBRep::getStartPoint() const {
  return AsSpline().getStartPoint();
}
Eigen::Vector2d QelCADSketchBRep::getEndPoint() const {
  return AsSpline().getEndPoint();
}
Eigen::Vector2d QelCADSketchBRep::computePointOnSegment() const {
  return AsSpline().computePointOnSegment();
}
Eigen::Vector2d QelCADSketchBRep::computeStartNormal() const {
  return AsSpline().computeStartNormal();
}
Eigen::Vector2d QelCADSketchBRep::computeEndNormal() const {
  return AsSpline().computeEndNormal();
}
bool QelCADSketchBRep::isEqualTo(const QelCADSketchSegment& other, double tolerance) const {
  const auto* profile = dynamic_cast<const QelCADSketchBRep*>(&other);
  // Another kind of segment is never equal, even when it runs through the same points.
  return profile && AsSpline().isEqualTo(profile->AsSpline(), tolerance);
}

void QelCADSketchBRep::inflate(double distance) {
  QelCADSketchSpline moved = AsSpline();
  moved.inflate(distance);
  // The length is stored rather than computed from the points, so it has to follow the new shape.
  _Length = moved.getLength();
  TakePoints(moved);
  _ProfileBody = nullptr;  // it is still where it was
}
void QelCADSketchBRep::projectOnNewPlane(std::shared_ptr<QelCADPlane> oldPlane, std::shared_ptr<QelCADPlane> newPlane) {
  QelCADSketchSpline moved = AsSpline();
  moved.projectOnNewPlane(std::move(oldPlane), std::move(newPlane));
  TakePoints(moved);
}
void QelCADSketchBRep::rotateOntoNewPlane(const Eigen::Matrix4d& rotation) {
  QelCADSketchSpline moved = AsSpline();
  moved.rotateOntoNewPlane(rotation);
  TakePoints(moved);
}
void QelCADSketchBRep::TakePoints(const QelCADSketchSpline& moved) {
  const std::vector<Eigen::Vector2d> points = moved.getPoints();
  // The spline of a closed profile has one point more than _Points; copying by the old size drops
  // that repeated start.
  std::copy_n(points.begin(), _Points.size(), _Points.begin());
}

QelCADSketchSegment::Junction QelCADSketchBRep::intersectWithSegment(const QelCADSketchSegment& next) const {
  return AsSpline().intersectWithSegment(next);
}
QelCADSketchSegment::Junction QelCADSketchBRep::intersectWithLine(const QelCADSketchLine& line, bool follows) const {
  return AsSpline().intersectWithLine(line, follows);
}
QelCADSketchSegment::Junction QelCADSketchBRep::intersectWithArc(const QelCADSketchArc& arc, bool follows) const {
  return AsSpline().intersectWithArc(arc, follows);
}
QelCADSketchSegment::Junction QelCADSketchBRep::intersectWithSpline(const QelCADSketchSpline& spline,
                                                                    bool follows) const {
  return AsSpline().intersectWithSpline(spline, follows);
}

template <class Visit>
void QelCADSketchBRep::ForEachSide(Visit visit) const {
  // Writing i + 1 < size instead of i < size - 1 avoids the unsigned wrap for an empty list.
  for (std::size_t i = 0; i + 1 < _Points.size(); ++i) visit(QelCADSketchLine(_Points[i], _Points[i + 1]));
  if (IsClosed() && !_Points.empty()) visit(QelCADSketchLine(_Points.back(), _Points.front()));
}

// Asked, as the next one, for every point of a mesh: nothing is made for the single sides, and of a closed polyline
// only those count that pass the point on one hand.
double QelCADSketchBRep::computeAngleFromPoint(const Eigen::Vector2d& point) const {
  if (!IsClosed()) return AsSpline().computeAngleFromPoint(point);
  // Counts how often the polyline winds around the point by looking at the sides to the right of
  // it. Inside a simple counter-clockwise outline the result is 2 pi, inside a clockwise one -2
  // pi, and outside 0.
  int turns = 0;
  for (std::size_t i = 0; i < _Points.size(); ++i) {
    const Eigen::Vector2d &from = _Points[i], &to = _Points[i + 1 < _Points.size() ? i + 1 : 0];
    // A corner exactly at the height of the point counts as below for both of its sides, so a
    // crossing there is not counted twice.
    const bool rises = from.y() <= point.y();
    if (rises == (to.y() <= point.y())) continue;
    // For the unit square and the point (0.5, 0.5), the right side rises with the point on its
    // left and adds 1; the left side falls, also with the point on its left, and adds nothing.
    if (rises == (QelCross(to - from, point - from) > 0)) turns += rises ? 1 : -1;
  }
  return 2 * std::numbers::pi * turns;
}

QelCADSketchSegment::PointAndNormal QelCADSketchBRep::computeClosestPointAndNormalFromPoint(
    const Eigen::Vector2d& point) const {
  double least = std::numeric_limits<double>::max();
  Eigen::Vector2d closest(0, 0), direction(0, 0);
  // An open polyline has one side fewer than points. The test for empty keeps the subtraction from
  // wrapping.
  const std::size_t sides = _Points.empty() ? 0 : _Points.size() - (IsClosed() ? 0 : 1);
  for (std::size_t i = 0; i < sides; ++i) {
    const Eigen::Vector2d& from = _Points[i];
    const Eigen::Vector2d along = _Points[i + 1 < _Points.size() ? i + 1 : 0] - from;
    const double length = along.squaredNorm();
    // Clamping keeps the foot on the side: from (0, 0) to (4, 0), the point (5, 1) gives 1.25, cut
    // to 1, and so the corner (4, 0). A side without length uses its start instead of dividing by
    // 0.
    const double place = length > 0 ? std::clamp((point - from).dot(along) / length, 0., 1.) : 0;
    const Eigen::Vector2d at = from + place * along;
    const double distance = (at - point).squaredNorm();
    // On a tie, as at a shared corner, the earlier side stays and supplies the normal.
    if (distance >= least) continue;
    least = distance;
    closest = at;
    direction = along;
  }
  // The normal follows the order of the points, so the orientation set in the constructor decides
  // its side; for a counter-clockwise outline it points outwards.
  return {closest, QelRightNormal(direction)};
}

void QelCADSketchBRep::reverseSegment() {
  // Length and body do not depend on the direction. A closed profile A, B, C becomes C, B, A and
  // now starts at C.
  std::reverse(_Points.begin(), _Points.end());
}

ZavJexJsonObject QelCADSketchBRep::exportToJson() const {
  ZavJexJsonObject json;
  json.Add("type", "BRep");
  // 0 is written when there is no body, as after inflate.
  json.Add("tag", _ProfileBody ? static_cast<int>(_ProfileBody->GetTag()) : 0);
  return json;
}
