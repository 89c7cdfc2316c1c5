/*
 * Carries out changed drafts in one run of a draft operator. Each changed feature is put into a
 * full description of the draft it should have, with its faces translated to the body at hand.
 * From that description come further drafts for the faces on the other side of walls. All of them
 * go into the same operator, which gets a face at most once, so the order in which they are handed
 * over decides which draft a face gets.
 */
#include "ZavDraftManifoldUpdater.h"

#include "OppositeDrafts.h"
#include "ZavDRepNavigator.h"
#include "ZavLiveBody.h"
#include "ZavRiloInfra.h"
#include "ZavRiloOffsetUtilities.h"
#include "ZavRiloShapeSingleDraftFaceOpe.h"

using Draft = ZavfynDraftInputData::Data;

Draft ZavDraftManifoldUpdater::GetWanted(const ZavDraftManifold& draft, ZavPersistentBody* body) const {
  // The feature gives the pulling direction to start with, and its parameters then replace it.
  // Unchanged parameters are read as well, because the operator needs the whole draft: if just the
  // direction was edited, the angle still comes from its parameter.
  Draft wanted;
  wanted.pullingDirection = draft.GetPullingDirection();
  for (const auto& parameter : _Parameters) {
    if (parameter->GetDeclaration() != &draft) continue;
    if (const auto* angle = parameter->GetAs<ZavManifoldValue>()) wanted.angle = angle->GetValue();
    if (const auto* pulling = parameter->GetAs<ZavManifoldVector>()) wanted.pullingDirection = pulling->GetValue();
  }
  ZavListPtrZavFace faces, neutral;
  draft.GetFaces(faces);
  for (const ZavCellManifold* manifold : draft.GetNeutralCellManifolds()) manifold->GetFaces(neutral);
  wanted.faces = GetFacesNow(faces, body);
  wanted.neutralFaces = GetFacesNow(neutral, body);
  // On the other side of a wall the plane depends on the angle.
  const bool hasWalls = ZavDRepNavigator(GetBody()->GetBody()->GetLiveBody()).LiveBodyHasOffsets();
  // Neutral faces on the body come first. The plane stands in for them where none is left, unless
  // the body has offsets.
  if (wanted.neutralFaces.IsEmpty() && !hasWalls) wanted.neutralPlane = draft.GetNeutralPlane();
  return wanted;
}

// The other sides of walls have no hinge of their own on the body: it depends on the angle.
std::vector<Draft> ZavDraftManifoldUpdater::GetWantedAcross(const ZavDraftManifold& draft,
                                                            ZavPersistentBody* body) const {
  FacesAcrossWall across;
  ZavListPtrZavFace faces;
  draft.GetFaces(faces);
  for (ZavFace* face : faces) {
    const ZavListPtrZavFace now = GetFacesNow({face}, body);
    const ZavListPtrZavFace opposite =
        GetFacesNow(ZavRiloOffsetUtilities::GetOppositeFaces(*GetBody()->GetBody()->GetLiveBody(), {face}), body);
    // A pair needs both sides on the current body; a face that is gone, or whose opposite is gone,
    // gives no draft across.
    if (!now.IsEmpty() && !opposite.IsEmpty()) across.emplace_back(now[1], opposite);
  }
  return GetOppositeDrafts(GetWanted(draft, body), across, *body->GetBody());
}

ZavPersistentBody* ZavDraftManifoldUpdater::ModifyBRep(ZavPersistentBody* body, ZavfynPersistentContext* context) {
  ZavListPtrZavDeclarativeManifold changed;
  for (const ZavManifoldParameter* parameter : GetChangedParameters())
    changed.AppendIfAbsent(parameter->GetDeclaration());
  if (changed.IsEmpty()) return body;
  ZavRiloInfra& infra = GetInfra();
  // A body without a live description gets one from the body the features belong to before the
  // operator is created.
  if (!body->GetBody()->GetLiveBody() && infra.CreateManifolds(body, nullptr, context, {GetBody()}) == E_FAIL)
    return nullptr;
  const ZavTopData data(infra.GetSoftwareConfiguration());
  const auto op = ZavCreateRiloShapeSingleDraftFaceOpe(infra.GetFactory(), &data, body, &infra);
  op->GetImpl()->SetAllowRemoveRedoFeature(body == GetBody());  // else what would be in the way is off already
  ZavListPtrZavFace given;
  const auto append = [&](Draft draft) {
    // Faces handed over earlier are taken out, and a draft left without faces is dropped. If two
    // drafts share a face, the one appended first keeps it.
    draft.faces.Remove(given);
    given.Append(draft.faces);
    if (!draft.faces.IsEmpty()) op->AppendInputDomain(draft);
  };
  // Both kinds wait until the drafts with a neutral of their own are in. Otherwise a face derived
  // from across a wall could take the place of one whose feature was edited itself.
  std::vector<Draft> across, unhinged;
  for (const ZavDeclarativeManifold* feature : changed) {
    const auto& draft = static_cast<const ZavDraftManifold&>(*feature);
    const Draft wanted = GetWanted(draft, body);
    if (!wanted.HasNeutral()) {
      unhinged.push_back(wanted);
      continue;
    }
    append(wanted);
    for (const Draft& each : GetWantedAcross(draft, body)) across.push_back(each);
  }
  for (const Draft& draft : across) append(draft);
  for (const Draft& draft : unhinged) append(draft);
  ZavPersistentBody* result = nullptr;
  return infra.RunSameInfraOperator(op.get(), result, context) == 0 ? result : nullptr;
}
