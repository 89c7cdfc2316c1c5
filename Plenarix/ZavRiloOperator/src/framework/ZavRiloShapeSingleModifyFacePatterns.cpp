// Edits that touch a pattern or an offset: the whole of it has to follow.

#include <algorithm>
#include <utility>

#include "ZavDRepNavigator.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavPatternManifoldAttribute.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavfynPatternRefFollower.h"
#include "ZavfynProjectPilot.h"

// The followers whose pattern is edited on its reference.
static std::vector<ZavfynPatternRefFollower*> EditedPatterns(const ZavfynSingleModifyFaceContext& context) {
  std::vector<ZavfynPatternRefFollower*> followers;
  for (ZavfynPatternRefFollower* each = nullptr; (each = ZavfynAlgoElt::Next(context.GetPatternFollowers(), each));)
    if (each->GetPatternNavigator().GetPatternBuildingType() != ZavPatternBuilding_Iso) followers.push_back(each);
  return followers;
}

void ZavRiloShapeSingleModifyFaceImpl::RunDealWithPatternReference() {
  if (_InADuplicatedOperator || NeverDealWithPatternReference()) return;
  ZavfynLiveContext& context = GetLiveContextWithCheck();
  const bool bestResult = context.IsBestResultRequired();
  if (std::exchange(_DealWithPatternReference, 1) == -1) {
    _DealWithPatternReference = 0;
    return;
  }
  if (NeedToComputePatternFollowers()) {
    ComputePatternRefFollowers();
    for (ZavfynPatternRefFollower* each : EditedPatterns(*_SingleModifyContext))
      each->CreateRefOnTouchedArea(bestResult);
  }
  UpdateComputeArea();
  for (ZavfynPatternRefFollower* each : EditedPatterns(*_SingleModifyContext)) {
    each->SetRecordBestResult(bestResult);
    // What an interrupted run has got to counts, whether it ends or throws.
    const auto takeOver = [&] {
      const auto level = static_cast<ZavRiloShapeInterruptLevel>(each->GetInterruptLevel());
      SetInterruptLevel(level);
      if (level == ZavRiloShapeInterruptLevel_None) return;
      const ZavHoxJournalList* journal = nullptr;
      ZavPersistentBody* best = each->GetResultOnReference(journal);
      _SingleModifyContext->SetBestResultPersistentBody(best, const_cast<ZavHoxJournalList*>(journal));
    };
    try {
      each->RunOnNewReference();
    } catch (const ZavError&) {
      takeOver();
      throw;
    }
    takeOver();
  }
}

bool ZavRiloShapeSingleModifyFaceImpl::SomePatternToRedo() const {
  return _SingleModifyContext->GetPatternFollowers()->GetNbElts() > 0;
}

void ZavRiloShapeSingleModifyFaceImpl::ComputePatternRefFollowers() {
  ZavfynChainMaster* followers = _SingleModifyContext->GetPatternFollowers();
  if (!GetLiveContextWithCheck().IsBestResultRequired()) followers->DeleteAllObjects();
  if (followers->GetNbElts() > 0 || !GetLiveBodyHox()) return;
  for (const auto& pattern : ZavDRepNavigator(GetLiveBodyHox()).GetCellManifoldPatternNavigators()) {
    std::vector<short> touched;
    ZavListPtrZavCell cells;
    ComputeTouchedAreaData(*pattern, cells, touched);
    if (touched.empty()) continue;
    const bool iso = pattern->GetPatternBuildingType() == ZavPatternBuilding_Iso;
    if (!iso && touched.size() > 1 && !NeedPatternReplicator()) {
      for (const short instance : touched) pattern->GetInstanceCells(instance, cells);
      cells.RemoveDuplicates();
      GetLiveInfra().SetLastError("TopOpInLivePatternDirectEditOpe_ERR_8809", cells);
      continue;
    }
    new ZavfynPatternRefFollower(*pattern, iso ? -1 : touched[0], GetInputPersistentBody(), this,
                                 _SingleModifyContext.get());
    if (!iso) _ComputeWithReferenceEdition = true;
  }
}

void ZavRiloShapeSingleModifyFaceImpl::ComputeTouchedAreaData(const ZavCellManifoldPatternNavigator& pattern,
                                                              ZavListPtrZavCell& cells, std::vector<short>& instances) {
  for (ZavFace* face : GetFacesToModify()) {
    const short instance = pattern.GetInstanceOf(face);
    if (instance < 0) continue;
    cells.AppendIfAbsent(face);
    if (std::find(instances.begin(), instances.end(), instance) == instances.end()) instances.push_back(instance);
  }
}

void ZavRiloShapeSingleModifyFaceImpl::CheckPatternRebuildLimitation() {
  const ZavBody *body = GetInputBodyWithCheck(), *fixed = GetFixedBodyForRebuildLimitation();
  if (GetFYNProjectLevel(55) == 0 || _InADuplicatedOperator || !body->GetLiveBody()) return;
  if (!body->IsSurfacic() || (fixed && !fixed->IsSurfacic())) return;
  ZavDRepNavigator navigator(body->GetLiveBody());
  for (const ZavFace* face : GetFacesToModify()) {
    navigator.SetCell(face);
    if (!navigator.BelongsToCellManifoldPattern()) continue;
    ZavHoxOutput::GetOut() << "Error : This operator try to edit a surfacic pattern.\n";
    ZAV_THROW(InvalidInternalData);
  }
}

void ZavRiloShapeSingleModifyFaceImpl::ThrowIfBelongsToOffsetGroup() {
  if (!GetLiveBodyHox()) ZAV_THROW(InvalidInternalData);
  ZavDRepNavigator navigator(GetLiveBodyHox());
  for (const ZavFace* face : GetInputFacesToModify()) {
    navigator.SetCell(face);
    if (navigator.BelongsToOffsetGroup()) ZAV_THROW(InvalidInternalData);
  }
}
