// Features off and on again, as far as edits can do without the removal and the redo.

#include "ZavError.h"
#include "ZavLiveBody.h"
#include "ZavRiloInfra.h"
#include "ZavfynRemoveFeatureSettings.h"

// Whether fillets, chamfers or drafts lie on the faces or lean on them.
static bool HasFeaturesOn(const ZavLiveBody& live, const ZavListPtrZavFace& faces) {
  // Works on cell manifolds, not faces, because features name what they touch that way. Faces
  // without a manifold drop out.
  ZavListPtrZavCellManifold selected;
  for (const ZavFace* face : faces)
    if (ZavCellManifold* manifold = live.GetCellManifold(face)) selected.AppendIfAbsent(manifold);
  ZavListPtrZavDeclarativeManifold features;
  live.GetDeclarativeManifolds(features);
  for (ZavDeclarativeManifold* feature : features) {
    if (!feature->IsContextual()) continue;
    ZavListPtrZavCellManifold touched = feature->GetCellManifolds();
    // The manifolds a feature leans on join its own ones, so a fillet counts even if only a
    // neighbouring face was selected.
    feature->GetContextCellManifolds(touched);
    if (!touched.Intersection(selected).IsEmpty()) return true;
  }
  return false;
}

// Returns the same body when it is not live, when the settings forbid removal and redo, or when no
// contextual feature touches the faces. Otherwise it throws.
ZavPersistentBody* ZavRiloInfra::RemoveFeature(ZavPersistentBody* body, const Faces& faces,
                                               const ZavfynRemoveFeatureSettings& settings, ZavHoxJournalList*,
                                               ZavRemoveFeatureResultData*) {
  if (!IsPersistentBodyAlreadyLive(body) || !settings.GetAllowFilletChamferRemoveRedo()) return body;
  ZavListPtrZavFace selected;
  // The given faces are persistent ones; the test needs the faces that represent them in this
  // body.
  GetListOfPersistentFacesRepresentation(faces, body, selected);
  if (HasFeaturesOn(*body->GetBody()->GetLiveBody(), selected)) throw ZavInternalError("TopOpIntNotImplemented");
  return body;
}

// Returns the body unchanged unless a follower of this operator has an initial body without its
// feature, in which case it throws. Keep-top followers and erased ribbons are not looked at.
ZavPersistentBody* ZavRiloInfra::RedoFeature(ZavPersistentBody* body, int numOperatorId, const Bodies&, const Faces&,
                                             ZavRiloShapeRunOptions*, ZavHoxJournalList*, ZavfynPersistentContext*,
                                             ZavfynAgentInputDataCarrier*) {
  Followers waiting;
  GetAllFollowerList(numOperatorId, waiting);
  for (const ZavRiloContextualFeatureFollower* feature : waiting)
    if (feature->GetInitialPersistentBodyWithoutContextualFeature()) throw ZavInternalError("TopOpIntNotImplemented");
  return body;
}

ZavPersistentBody* ZavRiloInfra::CreateBorderFaces(ZavPersistentBody*, int, const Faces&, const Faces&, ZavBody*,
                                                   ZavfynPersistentContext*) {
  throw ZavInternalError("TopOpIntNotImplemented");
}

ZavPersistentBody* ZavRiloInfra::RemoveBorderFaces(ZavPersistentBody* body, const Bodies&, int,
                                                   ZavfynPersistentContext*) {
  // Any held follower of border faces counts here, whatever its operator number.
  if (!_BorderFacesFollowers.empty()) throw ZavInternalError("TopOpIntNotImplemented");
  return body;
}
