/*
 * Carries the names of published manifolds over from the input bodies of an edit to its result.
 * UpdatePersistentNamingOnResult first turns the operator's journal of cells into one of
 * manifolds, through which both later steps find images. The check for lost names runs before any
 * label is pushed or removed, so it judges the result as the edit left it. Either step refuses a
 * result by throwing InternalOperator.
 */
#include "FeatureNaming.h"

#include "ZavError.h"
#include "ZavJexDRepLabelUtilities.h"
#include "ZavJexSpecInfra.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeExtTopOperator.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynTransformFaceContext.h"

// False means that there was nothing to work on, be it the result, the live input or the journal;
// a result whose names don't hold throws instead.
bool FeatureNaming::UpdatePersistentNamingOnResult() {
  ZavPersistentBody* body = _Operator.GetResultPersistentBody();
  ZavLiveBody* result = body ? body->GetBody()->GetLiveBody() : nullptr;
  if (!result || !_Operator.GetLiveBodyHox() || !_Operator.GetJournalForLastResult()) return false;
  ZavListPtrZavPersistentBody inputs;
  _Operator.GetLocalInputPersistentBodyList(inputs);  // a preview of a zone knows the names there
  ZavHoxJournalList journal(_Operator.GetSoftwareConfiguration());
  _Operator.GetLiveInfra().CreateJournalOfCellManifoldsFromJournalOfCells(_Operator.GetJournalForLastResult(), inputs,
                                                                          body, &journal);
  CheckPreservationDRepRegardingNaming(inputs, *result, journal);
  if (_Operator.GetLiveInfra().GetSpecInfra()) NameWhatParametersAskFor(*result, journal);
  return true;
}

static void GetImages(ZavManifold* manifold, const ZavLiveBody& result, const ZavHoxJournalList& journal,
                      ZavListPtrZavManifold& images) {
  // The order matters: a declarative feature is followed through the journal even if the result
  // still contains it, whereas any other manifold that is still there counts as its own image.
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

void FeatureNaming::CheckPreservationDRepRegardingNaming(const ZavListPtrZavPersistentBody& inputs,
                                                         const ZavLiveBody& result,
                                                         const ZavHoxJournalList& journal) const {
  ZavfynTransformFaceContext* move = _Operator.GetPersistentContext()->CastToTransformFaceContext();
  if (move && move->options.pasteMode) return;  // what a body leaves behind where it is pasted, it still has itself
  const ZavJexDRepLabelUtilities labels(_Operator.GetSoftwareConfiguration());
  ZavListPtrZavManifold before, after;
  for (const ZavPersistentBody* input : inputs)
    if (input->GetBody()->GetLiveBody()) labels.GetPublishedManifoldList(input->GetBody()->GetLiveBody(), before);
  labels.GetPublishedManifoldList(&result, after);
  // Only the counts are compared here: five names before and five after end the check without
  // following any of them.
  if (before.Size() == after.Size()) return;
  ZavListPtrZavCell lost;
  for (ZavManifold* named : before) {
    ZavListPtrZavManifold images;
    GetImages(named, result, journal, images);
    // One published image is enough, so a manifold that was split keeps its name as long as one of
    // its pieces has it.
    if (!images.Intersection(after).IsEmpty()) continue;
    ZavListPtrZavFace faces;
    ZavRiloShapeUtilities::GetFaces({named}, faces);
    lost.AppendIfAbsent(faces);
  }
  // Getting here with nothing lost means that the result has a different number of names all the
  // same, which only a move that copies faces may cause. For the others the error is raised with
  // an empty list of faces.
  if (lost.IsEmpty() && move && move->options.CopyFaces()) return;  // copies are named as well
  _Operator.GetLiveInfra().SetLastError("TopOpInDirectEditApplicativeKnowledgeCst_ERR_8818", lost);
  ZAV_THROW(InternalOperator);
}

// Parameters that were published name the features of the result; without any, those that were withdrawn lose their
// names.
void FeatureNaming::NameWhatParametersAskFor(ZavLiveBody& result, const ZavHoxJournalList& journal) const {
  const ZavLiveBody& input = *_Operator.GetLiveBodyHox();
  const ZavJexSpecInfra& wishes = *_Operator.GetLiveInfra().GetSpecInfra();
  const ZavJexDRepLabelUtilities labels(_Operator.GetSoftwareConfiguration());
  ZavListPtrZavManifoldParameter parameters;
  wishes.GetManifoldParamList(_Operator.GetNumOperatorId(), ZavJexSpecInfra::Push, parameters);
  const bool push = !parameters.IsEmpty();
  if (!push) wishes.GetManifoldParamList(_Operator.GetNumOperatorId(), ZavJexSpecInfra::Remove, parameters);
  for (const ZavManifoldParameter* parameter : parameters) {
    ZavDeclarativeManifold* feature = parameter->GetDeclaration();
    if (!feature) continue;
    // The name is read from the live input further down, so the feature has to belong to that
    // body.
    if (!input.Contains(feature)) ZAV_THROW(InternalOperator);
    ZavListPtrZavManifold images;
    GetImages(feature, result, journal, images);
    // Pushing needs exactly one image, while a removal accepts none, as the feature may be gone.
    // Two images throw in both cases, since one name can't tell them apart.
    if (images.Size() > 1 || (push && images.IsEmpty())) ZAV_THROW(InternalOperator);
    if (push)
      labels.PushLabelRequest(&result, labels.GetDRepName(&input, feature), images, {parameter->GetKey()});
    else
      labels.RemoveLabelRequest(&result, images, {parameter->GetKey()});
  }
}
