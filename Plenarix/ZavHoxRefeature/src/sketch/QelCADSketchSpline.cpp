/*
 * Treats a spline as the polyline through its points, so that nearly all its geometry comes down
 * to straight pieces handled by QelCADSketchLine. Piece i runs from point i to point i + 1, and a
 * spline whose first and last points are exactly equal is a loop. Splitting first sorts the cuts
 * along the polyline, then opens a loop at its first cut and cuts the rest as an open polyline.
 * Intersections look for a crossing on the real pieces first and extend the ends only when there
 * is none.
 */
#include "QelCADSketchSpline.h"

#include <algorithm>
#include <limits>
#include <stdexcept>

#include "QelCADSketchArc.h"
#include "QelCADSketchLine.h"
#include "QelErrorMessage.h"
#include "QelJsonReading.h"
#include "QelSketchGeometry.h"
#include "ZavMathPoint2D.h"

namespace {

using Points = std::vector<Eigen::Vector2d>;
using Hits = std::map<std::size_t, Eigen::Vector2d>;  // by number of the piece

std::size_t NumberOfPieces(const Points& points) {
  // The sizes are unsigned, so an empty list needs its own case: 0 - 1 would wrap to a huge
  // number.
  return points.empty() ? 0 : points.size() - 1;
}
// Needs i below NumberOfPieces, since it reads the point after i as well.
QelCADSketchLine Piece(const Points& points, std::size_t i) {
  return {points[i], points[i + 1]};
}
bool IsLoop(const Points& points) {
  // The comparison is exact, so code that moves the points of a loop has to keep both ends
  // identical. A single point counts as a loop too, which is why callers check the number of
  // points first.
  return !points.empty() && points.front() == points.back();
}

struct Closest {
  std::size_t piece = 0;
  // Starts at the largest value so that the first piece measured replaces it; without pieces these
  // defaults are the result.
  double distance = std::numeric_limits<double>::max();
  QelCADSketchSegment::PointAndNormal at{{0, 0}, {0, 0}};
};

Closest FindClosestPiece(const Points& points, const Eigen::Vector2d& point) {
  Closest best;
  for (std::size_t i = 0; i < NumberOfPieces(points); ++i) {
    const auto at = Piece(points, i).computeClosestPointAndNormalFromPoint(point);
    const double distance = (at.first - point).norm();
    // The strict comparison keeps the earlier piece when two are equally near, as they are at a
    // shared vertex.
    if (distance < best.distance) best = {i, distance, at};
  }
  return best;
}

Eigen::Vector2d ProjectOnPiece(const Points& points, std::size_t i, const Eigen::Vector2d& point) {
  const Eigen::Vector2d along = (points[i + 1] - points[i]).normalized();
  // The place is not clamped to the piece, so a point beyond its ends lands on its extension.
  return points[i] + (point - points[i]).dot(along) * along;
}

constexpr double VertexShare = 0.01;  // a cut this near to a vertex, as a share of the piece, goes through the vertex

std::pair<QelCADSketchSpline, QelCADSketchSpline> SplitOpen(const QelCADSketchSpline& spline,
                                                            const Eigen::Vector2d& point) {
  const Points points = spline.getPoints();
  if (points.size() < 2) return {spline, spline};  // cut at its end before
  const std::size_t i = FindClosestPiece(points, point).piece;
  // On a piece 20 long a cut within 0.2 of a vertex goes through the vertex, which avoids tiny
  // leftover pieces.
  const double near = VertexShare * (points[i + 1] - points[i]).norm();
  // The vertex belongs to both parts: cutting four points at vertex 1 gives points 0 to 1 and
  // points 1 to 3. A cut at the first or last vertex leaves a part with a single point.
  const auto cutAt = [&](std::size_t vertex) {
    return std::pair(QelCADSketchSpline(Points(points.begin(), points.begin() + vertex + 1)),
                     QelCADSketchSpline(Points(points.begin() + vertex, points.end())));
  };
  if ((point - points[i]).norm() < near) return cutAt(i);
  if ((point - points[i + 1]).norm() < near) return cutAt(i + 1);

  // The cut is put on the piece itself, so that both parts keep the shape of the polyline and
  // share exactly the same point.
  const Eigen::Vector2d cut = ProjectOnPiece(points, i, point);
  Points before(points.begin(), points.begin() + i + 1), after{cut};
  before.push_back(cut);
  after.insert(after.end(), points.begin() + i + 1, points.end());
  return {QelCADSketchSpline(std::move(before)), QelCADSketchSpline(std::move(after))};
}

// The same loop, starting and ending at a place on its i-th piece.
QelCADSketchSpline OpenLoopAt(const Points& points, std::size_t i, double place) {
  const Eigen::Vector2d direction = points[i + 1] - points[i];
  const double length = direction.norm();
  // A place below 0 counts as the start, so a cut slightly outside the piece still goes through
  // its vertex.
  const bool atStart = place < VertexShare * length, atEnd = !atStart && place > (1 - VertexShare) * length;
  // For the loop A B C A cut within B C, the tail from C gives C A and the head up to B adds B, so
  // that the cut X at both ends makes X C A B X. A cut at B gives B C A B.
  const std::size_t first = atStart ? i : i + 1, last = atEnd ? i + 1 : i;
  Points loop(points.begin() + first, points.end());
  // The head starts at the second point, because the first one repeats the end of the tail.
  loop.insert(loop.end(), points.begin() + 1, points.begin() + last + 1);
  if (!atStart && !atEnd) {
    const Eigen::Vector2d cut = points[i] + place * direction.normalized();
    loop.insert(loop.begin(), cut);
    loop.push_back(cut);
  }
  return QelCADSketchSpline(std::move(loop));
}

// Where an extended line crosses the pieces of a polyline that `follows` it or not.
Hits IntersectLineWithPieces(const QelCADSketchLine& line, const Points& points, bool follows) {
  Hits hits;
  for (std::size_t i = 0; i < NumberOfPieces(points); ++i) {
    const QelCADSketchLine piece = Piece(points, i);
    // The flag goes on unchanged, so true means that the line comes after the polyline. The line
    // may be extended to reach the point, while the piece has to contain it.
    const auto [found, point] = line.intersectWithLine(piece, follows);
    if (found && piece.isPointInSegment(point)) hits[i] = point;
  }
  return hits;
}

}  // namespace

// Here follows means that the segment comes after the polyline. A crossing counts only if it lies
// on both the segment and the piece, because intersectWithLine also finds crossings on extensions.
QelCADSketchSegment::Junction QelIntersectWithPolyline(const QelCADSketchSegment& segment, const Points& points,
                                                       bool follows) {
  const std::size_t pieces = NumberOfPieces(points);
  if (pieces == 0) return {false, {0, 0}};
  Hits hits;
  for (std::size_t i = 0; i < pieces; ++i) {
    const QelCADSketchLine piece = Piece(points, i);
    const auto [found, point] = segment.intersectWithLine(piece, follows);
    if (found && segment.isPointInSegment(point) && piece.isPointInSegment(point)) hits[i] = point;
  }
  // The choice leaves the shortest polyline. With crossings on pieces 1 and 3, one that comes
  // first ends at piece 1, and one that comes second starts at piece 3.
  if (!hits.empty()) return {true, follows ? hits.begin()->second : hits.rbegin()->second};

  // Nothing crosses: extend the end of the polyline that shall meet the segment.
  const auto [found, point] = segment.intersectWithLine(Piece(points, follows ? pieces - 1 : 0), follows);
  return {found, found ? point : Eigen::Vector2d(0, 0)};
}

QelCADSketchSpline::QelCADSketchSpline(const ZavJexJsonParser& json) {
  QelCADSketchSpline::importFromJson(json);
}

double QelCADSketchSpline::getLength() const {
  double length = 0;
  for (std::size_t i = 0; i < NumberOfPieces(_Points); ++i) length += (_Points[i + 1] - _Points[i]).norm();
  return length;
}

Eigen::Vector2d QelCADSketchSpline::getStartPoint() const {
  checkNotEmpty();
  return _Points.front();
}
Eigen::Vector2d QelCADSketchSpline::getEndPoint() const {
  checkNotEmpty();
  return _Points.back();
}
void QelCADSketchSpline::setStartPoint(const Eigen::Vector2d& point) {
  checkNotEmpty();
  _Points.front() = point;
}
void QelCADSketchSpline::setEndPoint(const Eigen::Vector2d& point) {
  checkNotEmpty();
  _Points.back() = point;
}
Eigen::Vector2d QelCADSketchSpline::computePointOnSegment() const {
  checkNotEmpty();
  // This is a vertex near the middle by number, not by length: of five points it is the third, of
  // two the end.
  return _Points[_Points.size() / 2];
}

void QelCADSketchSpline::checkNotEmpty() const {
  if (_Points.empty()) QEL_THROW("Spline has no points.");
}

Eigen::Vector2d QelCADSketchSpline::computeSegmentNormal(std::size_t piece) const {
  // The check comes before the index is used, which matters for computeEndNormal: with fewer than
  // two points its size - 2 wraps round.
  if (_Points.size() < 2) QEL_THROW("Spline has less than 2 points.");
  return QelRightNormal(_Points[piece + 1] - _Points[piece]);
}
Eigen::Vector2d QelCADSketchSpline::computeStartNormal() const {
  return computeSegmentNormal(0);
}
Eigen::Vector2d QelCADSketchSpline::computeEndNormal() const {
  return computeSegmentNormal(_Points.size() - 2);
}

bool QelCADSketchSpline::isEqualTo(const QelCADSketchSegment& other, double tolerance) const {
  const auto* spline = dynamic_cast<const QelCADSketchSpline*>(&other);
  // Given both end iterators, std::equal also compares the number of points. Order counts, so a
  // reversed spline is not equal.
  return spline && std::equal(_Points.begin(), _Points.end(), spline->_Points.begin(), spline->_Points.end(),
                              [&](const auto& a, const auto& b) { return (a - b).norm() < tolerance; });
}

double QelCADSketchSpline::computeAngleFromPoint(const Eigen::Vector2d& point) const {
  double angle = 0;
  // The signed angles of the pieces add up, so a loop that does not cross itself gives a full turn
  // from inside and 0 from outside.
  for (std::size_t i = 0; i < NumberOfPieces(_Points); ++i) angle += Piece(_Points, i).computeAngleFromPoint(point);
  return angle;
}

QelCADSketchSegment::PointAndNormal QelCADSketchSpline::computeClosestPointAndNormalFromPoint(
    const Eigen::Vector2d& point) const {
  return FindClosestPiece(_Points, point).at;
}

QelCADSketchSegment::SegmentList QelCADSketchSpline::splitSegment(const std::vector<Eigen::Vector2d>& points) const {
  if (points.empty() || _Points.size() < 2) return {clone()};
  std::map<std::pair<std::size_t, double>, Eigen::Vector2d> ordered;  // by piece, then by place on it
  for (const Eigen::Vector2d& point : points) {
    const std::size_t i = FindClosestPiece(_Points, point).piece;
    // The key only sets the order of the cuts. SplitOpen looks for the piece again, because the
    // numbers change with each cut and when a loop is opened.
    ordered[{i, (point - _Points[i]).dot((_Points[i + 1] - _Points[i]).normalized())}] = point;
  }
  if (!IsLoop(_Points)) return QelSplitInOrder(*this, ordered, SplitOpen);

  // The key is copied out, since erasing the entry would leave a reference dangling. The first cut
  // only opens the loop, so a single cut gives one part with both ends there.
  const auto [piece, place] = ordered.begin()->first;
  ordered.erase(ordered.begin());
  return QelSplitInOrder(OpenLoopAt(_Points, piece, place), ordered, SplitOpen);
}

void QelCADSketchSpline::reverseSegment() {
  std::reverse(_Points.begin(), _Points.end());
}

void QelCADSketchSpline::inflate(double distance) {
  const std::size_t pieces = NumberOfPieces(_Points);
  if (pieces == 0) return;
  std::vector<Eigen::Vector2d> normals(pieces);
  // All normals are taken before any point moves, since they are computed from the points
  // themselves.
  for (std::size_t i = 0; i < pieces; ++i) normals[i] = computeSegmentNormal(i);
  const bool closed = IsLoop(_Points);
  for (std::size_t i = 0; i <= pieces; ++i) {
    Eigen::Vector2d normal(0, 0);
    if (i < pieces) normal += normals[i];
    if (i > 0) normal += normals[i - 1];
    // The first point of a loop is also the end of its last piece, so that normal counts as well.
    if (i == 0 && closed) normal += normals.back();
    // The point itself moves by the distance, along the middle direction of the pieces that meet
    // there.
    _Points[i] += distance * normal.normalized();
  }
  // The last point saw only its own piece; copying the first one keeps the loop exactly closed, as
  // IsLoop demands.
  if (closed) _Points.back() = _Points.front();
}

void QelCADSketchSpline::projectOnNewPlane(std::shared_ptr<QelCADPlane> oldPlane,
                                           std::shared_ptr<QelCADPlane> newPlane) {
  for (Eigen::Vector2d& point : _Points) point = QelProjectOnNewPlane(point, *oldPlane, *newPlane);
}

void QelCADSketchSpline::rotateOntoNewPlane(const Eigen::Matrix4d& rotation) {
  std::vector<Eigen::Vector2d> points = _Points;
  // The work is done on a copy, so a failure half way leaves the spline as it was.
  for (Eigen::Vector2d& point : points) point = QelCADPlane::rotateOntoNewPlane(point, rotation);
  _Points = std::move(points);
}

QelCADSketchSegment::Junction QelCADSketchSpline::intersectWithSegment(const QelCADSketchSegment& next) const {
  return next.intersectWithSpline(*this, true);
}
QelCADSketchSegment::Junction QelCADSketchSpline::intersectWithLine(const QelCADSketchLine& line, bool follows) const {
  // The flag is turned round because it now speaks for the line: the line follows exactly when
  // this spline does not.
  return QelIntersectWithPolyline(line, _Points, !follows);
}
QelCADSketchSegment::Junction QelCADSketchSpline::intersectWithArc(const QelCADSketchArc& arc, bool follows) const {
  return arc.intersectWithSpline(*this, !follows);
}

QelCADSketchSegment::Junction QelCADSketchSpline::intersectWithSpline(const QelCADSketchSpline& spline,
                                                                      bool follows) const {
  // From here on the names give the order along the sketch, whichever spline was asked.
  const Points &before = follows ? spline._Points : _Points, &after = follows ? _Points : spline._Points;
  if (before.size() < 2 || after.size() < 2) return {false, {0, 0}};

  // The last crossing along the first spline, and along the second one where the first has several on one piece.
  for (std::size_t i = NumberOfPieces(before); i-- > 0;) {
    const QelCADSketchLine piece = Piece(before, i);
    const Hits hits = IntersectLineWithPieces(piece, after, false);
    const auto last =
        std::find_if(hits.rbegin(), hits.rend(), [&](const auto& hit) { return piece.isPointInSegment(hit.second); });
    if (last != hits.rend()) return {true, last->second};
  }
  // Extend one of the two, then both.
  const QelCADSketchLine end = Piece(before, before.size() - 2), start = Piece(after, 0);
  Hits hits = IntersectLineWithPieces(end, after, false);
  // The start of the second spline is extended backwards, so it is the line that follows here.
  if (hits.empty()) hits = IntersectLineWithPieces(start, before, true);
  return hits.empty() ? end.intersectWithLine(start, false) : Junction{true, hits.rbegin()->second};
}

ZavJexJsonObject QelCADSketchSpline::exportToJson() const {
  std::vector<ZavMathPoint2D> points;
  for (const Eigen::Vector2d& point : _Points) points.emplace_back(point.x(), point.y());
  ZavJexJsonObject json;
  json.Add("type", "spline");
  json.Add("points", points);
  return json;
}

void QelCADSketchSpline::importFromJson(const ZavJexJsonParser& json) {
  std::vector<ZavMathPoint2D> points;
  if (FAILED(json.Read2DPoints("points", points))) QEL_UNREADABLE("QelCADSketchSpline : points");
  for (const ZavMathPoint2D& point : points) _Points.emplace_back(point.GetX(), point.GetY());
}
