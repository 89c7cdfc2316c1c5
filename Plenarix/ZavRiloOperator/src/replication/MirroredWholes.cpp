/*
 * Finds the mirror image of an edge or face even when the other side is divided into different
 * pieces. Pieces on one surface or curve are first joined into wholes, which keep their cells,
 * their outline edges and the length of that outline. A lookup goes from a cell to its whole
 * through _Places, picks candidates of nearly equal length by binary search, and compares outlines
 * and surfaces under the mirror. The answer is the cells of the matching whole, so one cell can
 * yield several. Spheres get a second try that ignores the outline.
 */
#include "MirroredWholes.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "ZavHashTable.h"
#include "ZavLiveBody.h"
#include "ZavMathBox.h"
#include "ZavMathTransformation.h"
#include "ZavRiloShapeUtilities.h"

MirroredWholes::MirroredWholes(const ZavListPtrZavBody& bodies, double tolerance) : _Tolerance(tolerance) {
  for (const ZavBody* body : bodies) AddFaces(*body), AddEdges(*body);
  // Sorting has to come before _Places is filled, because _Places holds positions in the sorted
  // vectors. GetImages also relies on the order by length for its binary search.
  for (auto& wholes : _Wholes) {
    std::stable_sort(wholes.begin(), wholes.end(), [](const Whole& a, const Whole& b) { return a.length < b.length; });
    for (size_t i = 0; i < wholes.size(); ++i)
      for (const ZavCell* cell : wholes[i].cells) _Places.emplace(cell, i);
  }
}

static double LengthOf(const ZavListPtrZavEdge& edges) {
  double length = 0;
  for (const ZavEdge* edge : edges) length += edge->GetLength();
  return length;
}

// The face with those that continue it on its surface.
static ZavListPtrZavFace WholeOf(ZavFace* face, const ZavBody& body) {
  ZavListPtrZavFace whole{face};
  const ZavLiveBody* live = body.GetLiveBody();
  if (const ZavCellManifold* manifold = live ? live->GetCellManifold(face) : nullptr) {
    manifold->GetFaces(whole);
    whole.RemoveDuplicates();
    return whole;
  }
  // Size is read again on each pass, so faces appended here are visited in turn and the whole
  // spreads until no neighbour shares the surface. The list counts from 1.
  for (int i = 1; i <= whole.Size(); ++i) {
    ZavListPtrZavFace around;
    ZavRiloShapeUtilities::GetAdjacentFaces(whole[i], &body, around);
    for (ZavFace* next : around)
      if (next->GetSurface() == face->GetSurface()) whole.AppendIfAbsent(next);
  }
  return whole;
}

// Whatever a face has inside its outer loop is left out.
void MirroredWholes::AddFaces(const ZavBody& body) {
  ZavListPtrZavFace faces;
  body.GetAllFaces(faces);
  ZavHashTable<ZavFace> seen;
  for (ZavFace* face : faces) {
    if (seen.Contains(face)) continue;
    const ZavListPtrZavFace own = WholeOf(face, body);
    ZavListPtrZavEdge borders, outer;
    ZavRiloShapeUtilities::GetBorders(own, borders);
    for (ZavFace* each : own) seen.Insert(each), ZavRiloShapeUtilities::GetEdgeFromOuterLoop(each, outer);
    // An edge counts only if it borders the whole and is on the outer loop of one of its faces, so
    // a hole changes neither the length nor the outline.
    borders = borders.Intersection(outer);
    _Wholes[2].push_back({LengthOf(borders), ZavListPtrZavCell(own), borders});
  }
}

// Arcs that have both ends in common make a circle, or another closed curve.
void MirroredWholes::AddEdges(const ZavBody& body) {
  std::map<std::pair<const ZavVertex*, const ZavVertex*>, std::vector<size_t>> byEnds;
  std::vector<ZavListPtrZavEdge> wholes;
  ZavListPtrZavCell cells;
  body.GetAllCells(1, cells);
  for (ZavCell* cell : cells) {
    ZavEdge* edge = cell->GetAsEdge();
    // The two ends are ordered by address, so edges running opposite ways between the same
    // vertices share a key. Two half circles between A and B on one circle become one whole; a
    // straight edge from A to B has the same key but another curve and starts its own.
    auto& known = byEnds[std::minmax<const ZavVertex*>(edge->GetStartVertex(), edge->GetEndVertex())];
    const auto whole = std::find_if(known.begin(), known.end(),
                                    [&](size_t i) { return edge->GetCurve()->IsSameAs(wholes[i][1]->GetCurve()); });
    if (whole != known.end()) {
      wholes[*whole].Append(edge);
      continue;
    }
    known.push_back(wholes.size());
    wholes.push_back({edge});
  }
  for (const ZavListPtrZavEdge& edges : wholes)
    _Wholes[1].push_back({LengthOf(edges), ZavListPtrZavCell(edges), edges});
}

static bool LiesOn(const ZavMathPoint& point, const ZavEdge& edge, double tolerance) {
  ZavMathBox room = edge.GetBoundingBox();
  room.Inflate(tolerance);
  if (!room.IsContaining(point)) return false;  // which costs next to nothing
  for (const ZavVertex* end : {edge.GetStartVertex(), edge.GetEndVertex()})
    if (end->GetPoint().DistanceTo(point) <= tolerance) return true;
  double at = 0;
  const ZavCurve* curve = edge.GetCurve();
  if (!curve->GetParamOfPoint(point, at)) return false;
  const ZavCrvLimits limits = edge.GetLimits(), all = curve->GetLimits();
  // On a closed curve the parameter may come back one turn away from the edge's own range. With
  // curve limits 0 to 6.28 and an edge from 5 to 7, a parameter of 0.5 fits only as 6.78.
  for (const double turn : {0.0, all.GetHigh() - all.GetLow(), all.GetLow() - all.GetHigh()})
    if (at + turn >= limits.GetLow() && at + turn <= limits.GetHigh())
      return edge.GetPointAt(at + turn).DistanceTo(point) <= tolerance;
  return false;
}

// The test runs one way: start, middle and end of each outline edge must land on the candidate's
// outline, while GetImages has already made sure that the lengths agree. An empty outline passes
// at once and leaves the decision to the surface. Wholes made of edges have no surface to compare.
bool MirroredWholes::IsImage(const Whole& whole, const Whole& candidate, const ZavMathTransformation& mirror) const {
  const auto isThere = [&](const ZavMathPoint& point) {
    return std::any_of(candidate.outline.begin(), candidate.outline.end(),
                       [&](const ZavEdge* edge) { return LiesOn(mirror * point, *edge, _Tolerance); });
  };
  for (const ZavEdge* edge : whole.outline)
    if (!isThere(edge->GetMiddlePoint()) || !isThere(edge->GetStartVertex()->GetPoint()) ||
        !isThere(edge->GetEndVertex()->GetPoint()))
      return false;
  const ZavFace *face = whole.cells[1]->GetAsFace(), *other = candidate.cells[1]->GetAsFace();
  return !face || face->GetSurface()->IsSameAs(other->GetSurface(), mirror);
}

ZavListPtrZavCell MirroredWholes::GetImages(const ZavCell* cell, const ZavMathTransformation& mirror) const {
  const auto place = _Places.find(cell);
  if (place == _Places.end()) return {};
  const auto& wholes = _Wholes[cell->GetDimension()];
  const Whole& own = wholes[place->second];
  // Each outline edge may add its own error to the length, so the window grows with their number:
  // 4 edges and a tolerance of 0.001 allow 0.005 either way.
  const double tolerance = _Tolerance * (1 + own.outline.Size());
  auto candidate = std::lower_bound(wholes.begin(), wholes.end(), own.length - tolerance,
                                    [](const Whole& each, double least) { return each.length < least; });
  for (; candidate != wholes.end() && candidate->length <= own.length + tolerance; ++candidate)
    if (IsImage(own, *candidate, mirror)) return candidate->cells;
  return GetImageOfBall(own, mirror);
}

// Its centre and its radius say enough, wherever it ends.
ZavListPtrZavCell MirroredWholes::GetImageOfBall(const Whole& ball, const ZavMathTransformation& mirror) const {
  const ZavFace* face = ball.cells[1]->GetAsFace();
  if (!face || face->GetSurface()->GetCanonicalType() != ZavTypeId_Sphere) return {};
  ZavListPtrZavCell image;
  for (const Whole& each : _Wholes[2]) {
    if (!face->GetSurface()->IsSameAs(each.cells[1]->GetAsFace()->GetSurface(), mirror)) continue;
    // A second whole on the mirrored sphere makes the answer ambiguous, so none is given.
    if (!image.IsEmpty()) return {};
    image = each.cells;
  }
  return image;
}
