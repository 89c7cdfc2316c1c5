/*
 * Common steps for operators that put removed features back onto a body. They gather the followers
 * of one operator id, find the earliest body that still had the features, restore faces from an
 * older body, and give rebuilt cells the names they had there. RematchPersistentResult fixes the
 * order for the names: pairing first, then the update of the followers, then manifold groups and
 * labels.
 */
#include "ZavRiloRedoSpecificFeature.h"

#include "ZavError.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTopRestoreFaces.h"

ZavRiloRedoSpecificFeature::ZavRiloRedoSpecificFeature(const ZavTopData& data, ZavPersistentBody* body,
                                                       Structure* structure, ZavRiloInfra& infra, int numOperatorId,
                                                       ZavfynAgentInputDataCarrier* carrier)
    : ZavRiloRemoveRedoOperator(data, body, infra), _Structure(structure), _Carrier(carrier) {
  SetNumOperatorId(numOperatorId);
  if (structure) structure->GetListOfContextualFollower(numOperatorId, _Followers);
}

// Ribbons of another kind may have come off before those of this one.
ZavPersistentBody& ZavRiloRedoSpecificFeature::GetInitialBodyWithAllFeatures() const {
  // The lowest tag wins: with first bodies tagged 31 and 27 and none from the other structures,
  // the one tagged 27 is returned. A null structure is passed over, and finding no body at all
  // throws, so callers need no null check.
  ZavPersistentBody* initial = nullptr;
  const ZavRiloFollowerStructures& structures = GetLiveInfra().GetFollowerStructures();
  for (const Structure* structure : std::initializer_list<const Structure*>{_Structure, &structures.fillet,
                                                                            &structures.chamfer, &structures.erased}) {
    ZavPersistentBody* first =
        structure ? structure->GetInitialBodyWithAllFeaturesForOperator(GetNumOperatorId()) : nullptr;
    if (first && (!initial || first->GetTag() < initial->GetTag())) initial = first;
  }
  if (!initial || !initial->GetBody()) ZAV_THROW(InvalidInternalData);
  return *initial;
}

ZavPersistentBody* ZavRiloRedoSpecificFeature::RestoreFaces(ZavPersistentBody* body, ZavPersistentBody* before,
                                                            const ZavListPtrZavFace& faces, bool alongWithSupport) {
  ZavRiloInfra& infra = GetLiveInfra();
  ZavListPtrZavFace beside;
  ZavRiloShapeUtilities::GetAdjacentFaces(faces, before->GetBody(), beside);
  std::vector<ZavTopRestoreFaces::Support> supports;
  // Each neighbour in the older body needs its counterpart in the present one as a support. One
  // that has gone is left out, and of several pieces only the first is taken, as these lists count
  // from 1.
  for (ZavFace* face : beside) {
    ZavListPtrZavFace now;
    ZavPersistentUtilities::GetImageFacesThroughPersistentFaces({face}, before, body, now);
    if (!now.IsEmpty()) supports.push_back({face, now[1]});
  }
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto op = ZavCreateTopRestoreFaces(infra.GetFactory(), &data, body->GetBody(), before->GetBody(), faces,
                                           supports, alongWithSupport);
  ZavPersistentBody* result = infra.RunTopOperatorRethrowingError(op.get(), {body}, GetPersistentContext());
  if (!result) return nullptr;
  // The restored faces are matched with the older body before manifolds are made; if making those
  // fails, the whole result becomes null.
  infra.RematchPersistentCellsInPersistentBody(result, &op->GetRestoredFaces(), {before});
  return infra.CreateManifolds(result, nullptr, GetPersistentContext(), ZavRiloInfra::Bodies{body, before}) == S_OK
             ? result
             : nullptr;
}

ZavPersistentBody* ZavRiloRedoSpecificFeature::RematchPersistentResult(ZavPersistentBody* result,
                                                                       const ZavHoxJournalList& journal) {
  _RedoResult = result;
  if (!result) return nullptr;
  if (GetLiveInfra().UseRematchProcess()) RematchFollowedManifolds(journal);
  UpdateFollowersAfterSubdivision(result);
  return CreateManifoldGroupsAndLabelsOnResult(result) == S_OK ? result : nullptr;
}

HRESULT ZavRiloRedoSpecificFeature::CreateManifoldGroupsAndLabelsOnResult(ZavPersistentBody* body) {
  if (!body) return E_FAIL;
  ZavRiloInfra& infra = GetLiveInfra();
  // Without the rematch process nothing is labelled and this still counts as success, so
  // RematchPersistentResult hands the body back.
  if (!infra.UseRematchProcess()) return S_OK;
  return infra.CreateManifoldGroupsAndLabels(body, GetNumOperatorId(), {&GetInitialBodyWithAllFeatures()}, _Carrier);
}

void ZavRiloRedoSpecificFeature::RematchInInitialBody(ZavPersistentBody* body, const ZavHoxJournalList& journal) {
  if (!body) ZAV_THROW(InvalidInternalData);
  GetLiveInfra().RematchPersistentCellsInPersistentBody(body, &journal, {&GetInitialBodyWithAllFeatures()});
}
