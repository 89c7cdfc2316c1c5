#include "ZavRiloMirrorUtilities.h"

#include <algorithm>

#include "ZavGeoFactory.h"
#include "ZavMathTransformation.h"

namespace {

// Vertices first: they tell most cells apart and cost little.
bool IsImage(const ZavCell* cell, const ZavCell* candidate, const ZavMathTransformation& mirror, double tolerance) {
  const auto isAt = [&](const ZavMathPoint& from, const ZavMathPoint& to) {
    return (mirror * from).DistanceTo(to) <= tolerance;
  };
  const auto verticesOf = [](const ZavCell* of) {
    ZavListPtrZavCell vertices;
    of->GetCells(0, vertices);
    return vertices;
  };
  if (cell->GetDimension() == 0)
    return isAt(static_cast<const ZavVertex*>(cell)->GetPoint(), static_cast<const ZavVertex*>(candidate)->GetPoint());
  const ZavListPtrZavCell ends = verticesOf(cell), others = verticesOf(candidate);
  const auto hasImage = [&](const ZavCell* end) {
    return std::any_of(others.begin(), others.end(),
                       [&](const ZavCell* other) { return IsImage(end, other, mirror, tolerance); });
  };
  if (ends.Size() != others.Size() || !std::all_of(ends.begin(), ends.end(), hasImage)) return false;
  if (cell->GetDimension() == 1)
    return isAt(static_cast<const ZavEdge*>(cell)->GetMiddlePoint(),
                static_cast<const ZavEdge*>(candidate)->GetMiddlePoint());
  if (cell->GetDimension() != 2) return true;
  const auto *face = static_cast<const ZavFace*>(cell), *other = static_cast<const ZavFace*>(candidate);
  return std::abs(face->GetArea() - other->GetArea()) <= tolerance * (1 + face->GetArea()) &&
         other->Locate(mirror * face->GetInnerPoint()) != 1;
}

}  // namespace

ZavCell* ZavRiloMirrorUtilities::GetSymmetricCell(const ZavCell* cell, const ZavMathPlane& plane) const {
  if (!cell) return nullptr;
  const ZavMathTransformation mirror(plane);
  for (const ZavBody* body : _Bodies) {
    if (!body) continue;
    ZavListPtrZavCell candidates;
    body->GetAllCells(cell->GetDimension(), candidates);
    for (ZavCell* candidate : candidates)
      if (IsImage(cell, candidate, mirror, body->GetFactory()->GetResolution())) return candidate;
  }
  return nullptr;
}

bool ZavRiloMirrorUtilities::MirrorCells(const ZavListPtrZavCell& cells, const ZavMathPlane& mirror,
                                         ZavListPtrZavCell& images) const {
  bool hasAll = true;
  for (const ZavCell* cell : cells) {
    ZavCell* image = GetSymmetricCell(cell, mirror);
    image ? void(images.AppendIfAbsent(image)) : void(hasAll = false);
  }
  return hasAll;
}

bool ZavRiloMirrorUtilities::IsSymmetric(ZavBody* body, const ZavMathPlane& mirror) {
  ZavListPtrZavCell cells, images;
  body->GetAllCells(std::min(body->GetHighestDimension(), 2), cells);
  return ZavRiloMirrorUtilities({body}).MirrorCells(cells, mirror, images);
}
