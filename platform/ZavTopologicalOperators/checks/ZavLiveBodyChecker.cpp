/*
 * Checks that a live body and its body cover each other: every face has a manifold, each manifold
 * has cells of this body, and each feature has manifolds of this live body. The first fault ends
 * the search, so a result says nothing about the later steps.
 */
#include "ZavLiveBodyChecker.h"

#include <algorithm>

#include "ZavBody.h"
#include "ZavLiveBody.h"

int ZavLiveBodyChecker::CheckLiveBody(const ZavLiveBody* live, int) const {
  if (!live) return Sound;
  const ZavBody* body = live->GetBody();
  ZavListPtrZavFace faces;
  body->GetAllFaces(faces);
  for (const ZavFace* face : faces)
    if (!live->GetCellManifold(face)) return FaceWithoutManifold;

  // Emptiness is asked for separately, because all_of holds for an empty list.
  const auto holds = [&](const ZavListPtrZavCell& cells) {
    return !cells.IsEmpty() &&
           std::all_of(cells.begin(), cells.end(), [&](ZavCell* cell) { return body->Contains(cell); });
  };
  ZavListPtrZavCellManifold manifolds;
  live->GetCellManifolds(-1, manifolds);
  for (const ZavCellManifold* manifold : manifolds)
    if (!holds(manifold->GetCells())) return ManifoldWithoutCell;

  ZavListPtrZavDeclarativeManifold features;
  live->GetDeclarativeManifolds(features);
  for (const ZavDeclarativeManifold* feature : features) {
    const ZavListPtrZavCellManifold& own = feature->GetCellManifolds();
    // As above, a feature without manifolds would otherwise pass.
    if (own.IsEmpty() ||
        !std::all_of(own.begin(), own.end(), [&](ZavCellManifold* each) { return live->Contains(each); }))
      return FeatureWithoutManifold;
  }
  return Sound;
}

void ZavLiveBodyChecker::RemoveLiveBody(ZavBody* body) const {
  if (body) body->SetLiveBody(nullptr);
}
