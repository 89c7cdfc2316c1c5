/*
 * Finds which cells of one body lie where a cell of another one lies, by sampling points, as
 * nothing links the two bodies. For each point inside the cell the nearest candidate of the same
 * dimension is looked up: within the tolerance it is an image, beyond it the search is repeated
 * among candidates that run alike and have the solid on the same side. Both public queries go
 * through Find and differ only in whether they fall back on those nearest ones. The bodies are
 * held by plain pointers and must outlive the mapping.
 */
#include "ZavBodiesMapping.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "TopologicalBasic.h"
#include "ZavDistanceBodyBody.h"
#include "ZavHoxnull.h"

// Inside the cell, so that cells beside it are farther away.
static std::vector<ZavMathPoint> SamplePoints(ZavCell& cell) {
  constexpr int Count = 5;
  std::vector<ZavMathPoint> points;
  if (const ZavEdge* edge = cell.GetAsEdge()) {
    const ZavCrvLimits limits = edge->GetLimits();
    // The ends are left out, as neighbours meet there: limits 0 and 6 give points at 1, 2, 3, 4
    // and 5.
    for (int k = 1; k <= Count; ++k)
      points.push_back(edge->GetPointAt(limits.GetLow() + k * (limits.GetHigh() - limits.GetLow()) / (Count + 1)));
  } else if (const ZavFace* face = cell.GetAsFace()) {
    double u1, v1, u2, v2;
    face->GetSurLimits().GetExtremities(u1, v1, u2, v2);
    // On a narrow or ragged face all 25 points of the grid may miss, so one inner point is taken
    // in any case.
    points.push_back(face->GetInnerPoint());
    for (int u = 1; u <= Count; ++u)
      for (int v = 1; v <= Count; ++v) {
        const ZavSurParam at{u1 + u * (u2 - u1) / (Count + 1), v1 + v * (v2 - v1) / (Count + 1)};
        if (face->Locate(at) == -1) points.push_back(face->GetSurface()->EvalPoint(at));
      }
  }
  // A cell that is neither edge nor face gives no points, so Find has nothing to measure for it.
  return points;
}

// Along a straight edge, across a flat face; nothing for others.
static std::optional<ZavMathVector> GetDirection(ZavCell& cell) {
  if (const ZavEdge* edge = cell.GetAsEdge()) {
    const ZavCrvLimits limits = edge->GetLimits();
    const ZavMathPoint start = edge->GetPointAt(limits.GetLow()), end = edge->GetPointAt(limits.GetHigh());
    const double length = start.DistanceTo(end);
    // Straight means that the edge is longer than the chord between its ends by less than a
    // billionth. A closed edge has no chord and gives nothing, which also keeps the division from
    // zero.
    if (length > 0 && edge->GetLength() < length * (1 + 1e-9)) return (end - start) / length;
  } else if (const ZavFace* face = cell.GetAsFace(); face && face->GetSurface()->IsPlane()) {
    ZavMathVector normal;
    // A plane has the same normal everywhere, so the parameters need not lie on the face.
    if (face->GetSurface()->EvalNormal({0, 0}, normal)) return normal;
  }
  return {};
}

// About 5.7 degrees.
static constexpr double MostApart = 0.1;  // radians, of what runs alike

// On which side of a cell the solid lies: the rim of a step and its foot run alike.
struct Stance {
  // Stays 0 for faces, and for edges that do not have exactly two faces.
  int convexity = 0;
  std::vector<ZavMathVector> outwards;  // of the flat faces there

  Stance(ZavCell& cell, const ZavBody& body) {
    ZavListPtrZavFace faces;
    if (ZavFace* face = cell.GetAsFace()) faces.Append(face);
    if (const ZavEdge* edge = cell.GetAsEdge()) {
      body.GetBnddFaces(edge, faces);
      if (faces.Size() == 2) convexity = TopologicalBasic::GetGlobalSharpness(edge, &body).GetConvexity();
    }
    ZavMathVector normal;
    for (const ZavFace* face : faces)
      if (face->GetSurface()->IsPlane() && body.GetOutwardNormal(face, face->GetInnerParam(), normal))
        outwards.push_back(normal);
  }
  bool IsLike(const Stance& other) const {
    // Each own normal needs a match, but the other cell may have more of them. Without flat faces
    // here, the convexity alone decides. The dot product rules out normals that point the opposite
    // way, such as those on the two sides of a plate.
    return convexity == other.convexity && std::ranges::all_of(outwards, [&](const ZavMathVector& own) {
             return std::ranges::any_of(other.outwards, [&](const ZavMathVector& its) {
               return its.Dot(own) > 0 && its.IsParallel(own, MostApart);
             });
           });
  }
};

// Those that run the way that the cell does, or bend as it does. What has moved far still does, and others may lie
// nearer.
static ZavListPtrZavCell GetParallel(ZavCell& cell, const ZavListPtrZavCell& candidates) {
  // A cell without a direction, such as an arc, is matched only with candidates that have none
  // either.
  const std::optional<ZavMathVector> direction = GetDirection(cell);
  ZavListPtrZavCell parallel;
  for (ZavCell* candidate : candidates)
    if (const auto other = GetDirection(*candidate);
        direction ? other && other->IsParallel(*direction, MostApart) : !other.has_value())
      parallel.Append(candidate);
  return parallel;
}

// Of these, where there are some, those on the same side of the solid.
static ZavListPtrZavCell GetAlike(ZavCell& cell, const ZavBody& from, const ZavListPtrZavCell& candidates,
                                  const ZavBody& to) {
  const ZavListPtrZavCell parallel = GetParallel(cell, candidates);
  const Stance stance(cell, from);
  ZavListPtrZavCell alike;
  for (ZavCell* candidate : parallel)
    if (stance.IsLike(Stance(*candidate, to))) alike.Append(candidate);
  // The side is a preference, not a condition: where no candidate shares it, all parallel ones
  // stay in play.
  return alike.IsEmpty() ? parallel : alike;
}

void ZavBodiesMapping::Find(ZavCell* cell, ZavListPtrZavCell& there, ZavListPtrZavCell& nearest) const {
  if (!cell || !_From->Contains(cell)) return;
  // A cell that both bodies share is its own image, even when it is not among the targets.
  if (_To->Contains(cell)) {
    there.Append(cell);
    return;
  }
  ZavListPtrZavCell candidates;
  // No targets means all cells. Targets that are all of another dimension leave no candidates, and
  // so no images.
  if (_Targets.IsEmpty()) _To->GetAllCells(cell->GetDimension(), candidates);
  for (ZavCell* target : _Targets)
    if (target->GetDimension() == cell->GetDimension()) candidates.Append(target);
  // Worked out at the first point that misses and kept for the others, since it looks at the faces
  // around every parallel candidate.
  std::optional<ZavListPtrZavCell> alike;
  for (const ZavMathPoint& point : SamplePoints(*cell)) {
    double distance = 0;
    ZavCell* found = ZavFindNearestCell(point, candidates, distance, _Tolerance);
    // With the default tolerance, a point 0.001 away lies on the cell, and one 0.002 away goes on
    // to the nearest ones. The distance means something only when a cell was found.
    if (found && distance <= _Tolerance) {
      there.AppendIfAbsent(found);
      continue;
    }
    if (!alike) alike = GetAlike(*cell, *_From, candidates, *_To);
    // No limit on the distance here: what moved far is still matched.
    if (!alike->IsEmpty()) nearest.AppendIfAbsent(ZavFindNearestCell(point, *alike, distance, _Tolerance));
  }
}

void ZavBodiesMapping::GetImages(ZavCell* cell, ZavListPtrZavCell& images) const {
  images.RemoveAll();
  ZavListPtrZavCell nearest;
  Find(cell, images, nearest);
}

void ZavBodiesMapping::GetNearestImages(ZavCell* cell, ZavListPtrZavCell& images) const {
  images.RemoveAll();
  ZavListPtrZavCell nearest;
  Find(cell, images, nearest);
  // One point that lies on a cell is enough to drop all the nearest ones.
  if (images.IsEmpty()) images = nearest;
}

std::unique_ptr<ZavBodiesMapping> ZavCreateBodiesMapping(const ZavBody* from, const ZavBody* to) {
  // The comma calls ZavHoxnull first and then returns null.
  if (!from || !to) return ZavHoxnull(), nullptr;
  return std::make_unique<ZavBodiesMapping>(from, to);
}
