// Features off and on again, with the operators that do it. What a removal leaves for the next one and for the redo
// waits in the structure of the fillets.

#include <utility>

#include "ZavDRepBehavior.h"
#include "ZavError.h"
#include "ZavRiloBorderFacesFollower.h"
#include "ZavRiloCreateBorderFacesOpe.h"
#include "ZavRiloInfra.h"
#include "ZavRiloRedoFeatureOpe.h"
#include "ZavRiloRemoveFeatureOpe.h"
#include "ZavfynContext.h"
#include "ZavfynModifyFaceUtil.h"

// Null means failure or no body, and the unchanged input means there was nothing to do. With
// minimum propagation a failed removal also gives back the input, so callers that must tell these
// apart need more than the returned pointer.
ZavPersistentBody* ZavRiloInfra::RemoveFeature(ZavPersistentBody* body, const Faces& faces,
                                               const ZavfynRemoveFeatureSettings& settings, ZavHoxJournalList* journal,
                                               ZavRemoveFeatureResultData* resultData) {
  if (!body) return nullptr;
  if (!IsPersistentBodyAlreadyLive(body)) return body;  // nobody knows of features
  // The operator logs into a local journal, which is copied to the caller's at the end if there is
  // one. The operator thus has a journal even when the caller passes none.
  ZavHoxJournalList own(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &own);
  const auto op = ZavCreateRiloRemoveFeatureOpe(GetFactory(), &data, body, faces, this, settings);
  if (!op) return nullptr;
  // A one-shot request: the exchange clears it, so it holds for this removal and not for the next.
  // The early returns above leave it pending.
  if (std::exchange(_StraightRibbonRemoval, false)) op->SetStraightRemoval();
  if (!_AllowRemovePattern) op->SetAllowPatternRemoveRedo(false);
  ZavBoneFollowerPersistentFaceStructure& fillets = _Structures.fillet;
  ZavListPtrZavDeclarativeManifold sensitive;
  // What earlier removals left in the fillet structure is handed to the operator here, before it
  // runs; the updated state is fetched back after the run.
  fillets.GetSensitiveDeclarativeManifolds(sensitive);
  op->SetSensitiveDM(sensitive);
  op->SetPersistentLimitingBodies(fillets.GetRemoveFeaturePersistentLimitingBodies());
  op->SetRemoveFilletStoppedOnJoint(fillets.GetRemoveFilletStoppedOnJoint());
  op->SetRemoveFeatureResultData(resultData);
  TransfertDRepBehavior(op.get());

  ZavfynPersistentContext* context = settings.GetPersistentContext();
  if (context) {
    // Pure defeaturing gives the removal the whole progress bar. Otherwise it takes 20 of it and
    // leaves the rest to later work.
    const bool isAll =
        GetDRepBehavior() && GetDRepBehavior()->GetDeclarativeApplication() == ZavDRepBehavior::Defeaturing;
    op->GetPersistentOperatorImpl()->GetPersistentContext()->SetProgressCallback(
        context->CreateAChildProgressBar(0, isAll ? 100 : 20));
  }
  ZavPersistentBody* result = nullptr;
  const int status = RunSameInfraOperator(op.get(), result, context);
  op->GetPersistentOperatorImpl()->TransfertInterruptionToOtherContext(context);
  if (status != 0) result = nullptr;
  // State is carried over just when there is a context and it was not interrupted, so a cancelled
  // run leaves the earlier state alone. The status is not asked for, so a run that failed without
  // interruption still updates it.
  if (context && !context->IsInterrupted(false, 7006001, "ZavRiloInfra")) {
    op->GetSensitiveDM(sensitive);
    fillets.SetSensitiveDeclarativeManifolds(sensitive, body);
    ZavListPtrZavPersistentBody limits;
    op->GetPersistentLimitingBodies(limits);
    fillets.SetRemoveFeaturePersistentLimitingBodies(limits);
    // Once set, the stop on a joint is kept: a later removal that reports none does not clear it.
    if (!fillets.GetRemoveFilletStoppedOnJoint())
      fillets.SetRemoveFilletStoppedOnJoint(op->GetRemoveFilletStoppedOnJoint());
  }
  // Copied before the result is looked at, so the caller gets the journal of a failed removal too.
  if (journal) own.Duplicate(journal);
  if (!result) return settings.GetMinimumPropagation() ? body : nullptr;
  // An unchanged body normally means no feature came off, and no follower is recorded. The pattern
  // flag is the exception: there the followers matter although the body is the same.
  if (result == body && !op->GetEditNoRemoveRedoPattern()) return body;

  // Followers are what a later redo works from. Under minimum propagation they are not taken from
  // the operator, unless the Morvanex mode asks for them.
  if (!settings.GetMinimumPropagation() || _MorvanexMode) {
    ZavRiloFeatureFollowers followers = op->TakeContextualFeatureFollowers();
    for (const auto& follower : followers) follower->SetSelectedPersistentFaces(faces);
    AddContextualFeatureFollowers(std::move(followers));
    _BodiesNotToRemove.AppendIfAbsent(result);
    // Kept for RedoFeature, which passes these faces to its operator. Each removal that gets here
    // replaces those of the one before.
    _SelectedFaces = faces;
  }
  AddToCreatedPersistentBodiesList(result);
  return result;
}

// A non-zero status gives null. A run that yields no body but reports its output as fine gives
// back the input, meaning nothing had to be restored.
ZavPersistentBody* ZavRiloInfra::RedoFeature(ZavPersistentBody* body, int numOperatorId, const Bodies& initialBodies,
                                             const Faces& facesToKeep, ZavRiloShapeRunOptions* options,
                                             ZavHoxJournalList* journal, ZavfynPersistentContext* context,
                                             ZavfynAgentInputDataCarrier* carrier) {
  if (!body) return nullptr;
  const ZavTopData data(GetSoftwareConfiguration(), journal);
  const auto op = ZavCreateRiloRedoFeatureOpe(GetFactory(), &data, body, this, initialBodies, numOperatorId, carrier);
  if (!op) ZAV_THROW(InvalidInternalData);
  TransfertDRepBehavior(op.get());
  op->SetSelectedPersistentFaces(_SelectedFaces);
  op->SetPersistentFacesToKeep(facesToKeep);
  op->SetRunOptions(options);

  ZavPersistentBody* result = nullptr;
  const int status = RunSameInfraOperator(op.get(), result, context);
  op->GetPersistentOperatorImpl()->TransfertInterruptionToOtherContext(context);
  if (status != 0) return nullptr;
  if (!result) return op->GetRedoOutputIsOk() ? body : nullptr;
  // The input body was not created here, so it is registered as created only when the run made a
  // new one.
  if (result != body) AddToCreatedPersistentBodiesList(result);
  return result;
}

// --- Border faces -----------------------------------------------------------------------------------------------

ZavPersistentBody* ZavRiloInfra::CreateBorderFaces(ZavPersistentBody* body, int numOperatorId, const Faces& faces,
                                                   const Faces& otherFaces, ZavBody* bodyForThickDirection,
                                                   ZavfynPersistentContext* context) {
  if (!body) ZAV_THROW(InvalidInternalData);
  // Followers of other operators stay. Without this, running the same operator again would pile up
  // followers, and RemoveBorderFaces would handle the stale ones as well.
  std::erase_if(_BorderFacesFollowers,  // of the run before
                [&](const auto& each) { return each->GetNumOperatorIdForFollowers() == numOperatorId; });
  const ZavTopData data(GetSoftwareConfiguration());
  const auto op = ZavCreateRiloCreateBorderFacesOpe(GetFactory(), &data, body, faces, otherFaces, this, numOperatorId);
  if (!op) ZAV_THROW(InvalidInternalData);
  op->SetBodyForThickDirection(bodyForThickDirection);
  ZavPersistentBody* result = nullptr;
  return RunSameInfraOperator(op.get(), result, context) == 0 ? result : nullptr;
}

// Undoes the border faces of one operator, follower by follower: its border faces leave the shell,
// then its other body, if it has one, is joined on. Each step works on the body the previous one
// returned.
ZavPersistentBody* ZavRiloInfra::RemoveBorderFaces(ZavPersistentBody* body, const Bodies& inputs, int numOperatorId,
                                                   ZavfynPersistentContext* context) {
  if (!body) ZAV_THROW(InvalidInternalData);
  for (const auto& follower : _BorderFacesFollowers) {
    if (follower->GetNumOperatorIdForFollowers() != numOperatorId) continue;
    Faces identities;
    ZavListPtrZavFace borders;
    follower->GetBorderPersistentFaceList(identities);
    // The identities are looked up on the current body, which earlier rounds of the loop may have
    // changed; an empty list means there is nothing to take out.
    GetListOfPersistentFacesRepresentation(identities, body, borders);
    if (!borders.IsEmpty()) body = ZavfynModifyFaceUtil::CallRemoveFacesInShell(body, borders, context);
    ZavPersistentBody* other = follower->GetOtherPersistentBody();
    // A null body from the face removal skips the assembly and leads to the null return below.
    if (body && other) body = ZavfynModifyFaceUtil::CallAssembleShell({body, other}, context);
    if (!body) return nullptr;
  }
  return body;
}
