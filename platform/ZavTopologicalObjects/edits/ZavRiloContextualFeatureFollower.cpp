/*
 * Holds what followers of all kinds share when they are merged, lose a cell or look for the
 * feature that came back. Created features are remembered by the identities of their faces, so
 * they can be found again in a later body.
 */
#include "ZavRiloContextualFeatureFollower.h"

#include <algorithm>

#include "ZavLiveBody.h"
#include "ZavPersistentCellInfra.h"

void ZavRiloContextualFeatureFollower::Merge(ZavRiloContextualFeatureFollower& other) {
  _SelectedFaces.AppendIfAbsent(other._SelectedFaces);
  _Created.insert(_Created.end(), other._Created.begin(), other._Created.end());
  // A mark on either follower survives. Redo status, erasure, build rank and the initial bodies
  // are not taken over.
  _Marked = _Marked || other._Marked;
}

void ZavRiloContextualFeatureFollower::RemovePersistentCell(const ZavPersistentCell* cell) {
  if (cell->GetDimension() != 2) return;
  const auto* face = static_cast<const ZavPersistentFace*>(cell);
  _SelectedFaces.Remove(face);
  for (auto& [body, faces] : _Created) faces.Remove(face);
}

void ZavRiloContextualFeatureFollower::AppendCreatedDeclarativeManifold(ZavDeclarativeManifold* feature,
                                                                        ZavPersistentBody* body) {
  if (!feature || !body) return;
  ZavListPtrZavFace faces;
  feature->GetFaces(faces);
  ZavListPtrZavPersistentFace identities;
  _Infra->GetListOfPersistentFacesInContainer(faces, body, identities);
  _Created.emplace_back(body, identities);
}

void ZavRiloContextualFeatureFollower::GetCreatedDeclarativeManifoldsInContainer(
    ZavPersistentBody* body, ZavListPtrZavDeclarativeManifold& features) const {
  const ZavBody* plain = body ? body->GetBody() : nullptr;
  const ZavLiveBody* live = plain ? plain->GetLiveBody() : nullptr;
  if (!live) return;
  for (const auto& [createdIn, identities] : _Created) {
    ZavListPtrZavFace faces;
    _Infra->GetListOfPersistentFacesRepresentation(identities, body, faces);
    // A feature is found through each of its faces that has an image: three such faces lead to it
    // three times, but it is listed once.
    for (const ZavFace* face : faces)
      if (ZavDeclarativeManifold* feature = live->GetDeclarativeManifold(face)) features.AppendIfAbsent(feature);
  }
}
