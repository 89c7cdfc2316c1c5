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

// --- Offsets -------------------------------------------------------------------------------------------------------

static ZavListPtrZavFace ImagesOf(const ZavListPtrZavFace& faces, ZavPersistentBody* from, ZavPersistentBody* to) {
  ZavListPtrZavPersistentFace identities;
  ZavListPtrZavFace images;
  from->GetInfra()->GetListOfPersistentFacesInContainer(faces, from, identities);
  from->GetInfra()->GetListOfPersistentFacesRepresentation(identities, to, images);
  return images;
}

// A skin that lies on the reference of its offset is the reference after the edit: the other skins will follow it.
void ZavRiloShapeSingleModifyFaceImpl::RunEditDRepOffset() {
  ZavPersistentBody *input = GetInputPersistentBody(), *result = GetResultPersistentBody();
  ZavLiveBody* live = GetLiveBodyHox();
  if (!live || !result->GetBody()->GetLiveBody()) return;
  auto offsets = ZavDRepNavigator(live).GetCellManifoldOffsetNavigators();
  if (offsets.empty()) return;
  ZavRiloInfra& infra = GetLiveInfra();
  Bodies inputs;
  GetLocalInputPersistentBodyList(inputs);
  ZavHoxJournalList edit(GetSoftwareConfiguration());
  infra.CreateJournalOfCellManifoldsFromJournalOfCells(GetJournalForLastResult(), inputs, result, &edit);

  for (auto& each : offsets) {
    const std::shared_ptr<ZavCellManifoldOffsetNavigator> offset(std::move(each));
    short skin = offset->GetNumberOfSkins();
    while (--skin >= 0 && !offset->IsNullOffset(skin)) continue;
    ZavListPtrZavFace before;
    offset->GetSkinFaces(skin, before);
    const ZavListPtrZavFace now = ImagesOf(before, input, result);
    if (now.IsEmpty()) continue;
    ZavPersistentBody* taken = infra.CreateExtractPersistentBody(result, ZavListPtrZavCell(now));
    ZavPersistentBody* reference = infra.DuplicatePersistentBody(taken);
    infra.RemoveBody(taken);
    ZavRiloInfra::ManifoldCreation how;
    how.references = {result};
    if (infra.CreateManifolds(reference, nullptr, &GetLiveContextWithCheck(), how) == E_FAIL)
      ZAV_THROW(InvalidInternalData);

    ZavHoxJournalList::Images images;
    ZavListPtrZavCellManifold manifolds;
    reference->GetBody()->GetLiveBody()->GetCellManifolds(2, manifolds);
    for (ZavCellManifold* manifold : manifolds) {
      ZavListPtrZavFace faces;
      manifold->GetFaces(faces);
      ZavListPtrZavCellManifold repeated;
      for (const ZavFace* face : ImagesOf(faces, reference, input))
        offset->GetReferenceCellManifold(live->GetCellManifold(face), repeated);
      repeated.RemoveDuplicates();
      for (ZavCellManifold* old : repeated) images.push_back({old, manifold});
    }
    ZavHoxJournalList references(GetSoftwareConfiguration());
    references.ReportImages(images);
    infra.UpdateDRepOffsetFollowers(offset, input, reference, result, &edit, &references, GetNumOperatorId());
  }
  infra.CreateManifoldGroupsAndLabels(result, GetNumOperatorId(), inputs);
}
