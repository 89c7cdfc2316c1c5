// Features that programs gave names to: none may get lost, and new names are given after the edit.

#include "ZavError.h"
#include "ZavJexDRepLabelUtilities.h"
#include "ZavJexSpecInfra.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavRiloShapeUtilities.h"

// Carries names from the input of an edit over to its result. The journal of cells is first turned
// into one of manifolds, and both later steps search it through GetImages to learn what became of
// a named manifold. The check for lost names comes before new ones are given or withdrawn, so it
// compares the names as the edit left them, and it throws if it finds the counts different.
// Without a live body on both sides, or without a journal, nothing is checked or named.
void ZavRiloShapeSingleModifyFaceImpl::UpdatePersistentNamingOnResult() {
  const ZavBody* body = GetResult();
  ZavLiveBody *result = body ? body->GetLiveBody() : nullptr, *input = GetLiveBodyHox();
  if (!result || !input || !GetJournalForLastResult()) return;
  ZavListPtrZavBody inputs;
  GetRefInputBodies(inputs);
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  GetPersistentCellInfra()->CreateJournalOfCellManifoldsFromJournalOfCells(
      GetJournalForLastResult(), GetInputPersistentBodies(), GetResultPersistentBody(), &journal);
  CheckPreservationDRepRegardingNaming(inputs, *result, journal);
  if (GetLiveInfra().GetSpecInfra()) NameWhatParametersAskFor(*input, *result, journal);
  CheckKnowledgeConsistencyWithNaming(inputs, result);
}

static void GetImages(ZavManifold* manifold, const ZavLiveBody& result, const ZavHoxJournalList& journal,
                      ZavListPtrZavManifold& images) {
  // A feature is followed through the journal even if the result still contains it; other
  // manifolds are looked up there only when the result no longer holds them.
  if (auto* feature = ZavCast<ZavDeclarativeManifold>(manifold)) {
    ZavListPtrZavDeclarativeManifold features;
    ZavRiloShapeUtilities::FollowDeclarativeManifolds({feature}, &result, &journal, features);
    images.Append(features);
  } else if (result.Contains(manifold)) {
    images.Append(manifold);
  } else {
    ZavListPtrZavGeometry lasts;
    journal.FindLasts(manifold, lasts);
    for (ZavGeometry* last : lasts)
      if (auto* image = ZavCast<ZavManifold>(last)) images.Append(image);
  }
}

void ZavRiloShapeSingleModifyFaceImpl::CheckPreservationDRepRegardingNaming(const ZavListPtrZavBody& inputs,
                                                                            const ZavLiveBody& result,
                                                                            const ZavHoxJournalList& journal) const {
  const ZavJexDRepLabelUtilities labels(GetSoftwareConfiguration());
  ZavListPtrZavManifold before, after;
  for (const ZavBody* input : inputs)
    if (input->GetLiveBody()) labels.GetPublishedManifoldList(input->GetLiveBody(), before);
  labels.GetPublishedManifoldList(&result, after);
  if (before.Size() == after.Size()) return;
  ZavListPtrZavCell lost;
  for (ZavManifold* named : before) {
    ZavListPtrZavManifold images;
    GetImages(named, result, journal, images);
    // One image among the published manifolds of the result is enough: a manifold that was split
    // in two keeps its name if either piece has it.
    if (!images.Intersection(after).IsEmpty()) continue;
    ZavListPtrZavFace faces;
    ZavRiloShapeUtilities::GetFaces({named}, faces);
    lost.AppendIfAbsent(faces);
  }
  GetLiveInfra().SetLastError("TopOpInDirectEditApplicativeKnowledgeCst_ERR_8818", lost);
  ZAV_THROW(InternalOperator);
}

// Parameters that were published name the features of the result; without any, those that were withdrawn lose their
// names.
void ZavRiloShapeSingleModifyFaceImpl::NameWhatParametersAskFor(const ZavLiveBody& input, ZavLiveBody& result,
                                                                const ZavHoxJournalList& journal) {
  const ZavJexSpecInfra& wishes = *GetLiveInfra().GetSpecInfra();
  const ZavJexDRepLabelUtilities labels(GetSoftwareConfiguration());
  ZavListPtrZavManifoldParameter parameters;
  wishes.GetManifoldParamList(GetNumOperatorId(), ZavJexSpecInfra::Push, parameters);
  const bool push = !parameters.IsEmpty();
  // Withdrawals are read only when there is nothing to publish, so a run with both kinds of
  // parameter handles the published ones alone.
  if (!push) wishes.GetManifoldParamList(GetNumOperatorId(), ZavJexSpecInfra::Remove, parameters);
  for (const ZavManifoldParameter* parameter : parameters) {
    ZavDeclarativeManifold* feature = parameter->GetDeclaration();
    if (!feature) continue;
    if (!input.Contains(feature)) ZAV_THROW(InternalOperator);
    ZavListPtrZavManifold images;
    GetImages(feature, result, journal, images);
    // Two images are refused either way, as a name needs one owner. No image is refused only when
    // publishing; a withdrawal goes on with an empty list.
    if (images.Size() > 1 || (push && images.IsEmpty())) ZAV_THROW(InternalOperator);
    if (push)
      labels.PushLabelRequest(&result, labels.GetDRepName(&input, feature), images, {parameter->GetKey()});
    else
      labels.RemoveLabelRequest(&result, images, {parameter->GetKey()});
  }
}
