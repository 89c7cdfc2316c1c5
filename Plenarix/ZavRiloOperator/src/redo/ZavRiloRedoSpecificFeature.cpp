#include "ZavRiloRedoSpecificFeature.h"

#include "ZavError.h"
#include "ZavRiloInfra.h"

ZavRiloRedoSpecificFeature::ZavRiloRedoSpecificFeature(const ZavTopData& data, ZavPersistentBody* body,
                                                       Structure* structure, ZavRiloInfra& infra, int numOperatorId,
                                                       ZavfynAgentInputDataCarrier* carrier)
    : ZavRiloRemoveRedoOperator(data, body, infra), _Structure(structure), _Carrier(carrier) {
  SetNumOperatorId(numOperatorId);
}

ZavPersistentBody& ZavRiloRedoSpecificFeature::GetInitialBodyWithAllFeatures() const {
  ZavPersistentBody* initial =
      _Structure ? _Structure->GetInitialBodyWithAllFeaturesForOperator(GetNumOperatorId()) : nullptr;
  if (!initial || !initial->GetBody()) ZAV_THROW(InvalidInternalData);
  return *initial;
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
  if (!infra.UseRematchProcess()) return S_OK;
  return infra.CreateManifoldGroupsAndLabels(body, GetNumOperatorId(), {&GetInitialBodyWithAllFeatures()}, _Carrier);
}

void ZavRiloRedoSpecificFeature::RematchInInitialBody(ZavPersistentBody* body, const ZavHoxJournalList& journal) {
  if (!body) ZAV_THROW(InvalidInternalData);
  GetLiveInfra().RematchPersistentCellsInPersistentBody(body, &journal, {&GetInitialBodyWithAllFeatures()});
}
