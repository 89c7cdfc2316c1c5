// Moved faces in patterns, and copies that become one when the caller asks for it.

#include "ZavCellManifoldSimplePatternCreator.h"
#include "ZavDRepNavigator.h"
#include "ZavLiveBody.h"
#include "ZavPatternManifoldAttribute.h"
#include "ZavPersistentCellCellFollower.h"
#include "ZavPersistentCellsBasedCellManifoldsManager.h"
#include "ZavRiloInfra.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavRiloShapeSingleTransformFaceImpl.h"
#include "ZavfynProjectPilot.h"

using FaceList = ZavfynTransformFaceInputFaceList;

// Instances of a pattern stay equal: what happens to one of them happens to all, each at its own place. Nothing more is
// to do where the caller picked them all.
void ZavRiloShapeSingleTransformFaceImpl::RepeatMovesOnPatterns() {
  ZavLiveBody* live = GetInputBodyWithCheck()->GetLiveBody();
  if (!live) return;
  ZavListPtrZavFace moved;
  _Context->GetAllInputFacesList(moved);
  for (const auto& pattern : ZavDRepNavigator(live).GetCellManifoldPatternNavigators()) {
    if (pattern->GetPatternBuildingType() == ZavPatternBuilding_Iso) continue;
    ZavListPtr<const FaceList> lists;
    for (const FaceList* list = nullptr; (list = ZavfynAlgoElt::Next(_Context->GetFaceLists(), list));)
      if (list->kind == FaceList::Transformation && !list->repeats) lists.Append(list);
    for (const FaceList* list : lists)
      for (short instance = 0; instance < pattern->GetNumberOfInstances(); ++instance) {
        ZavListPtrZavFace images;
        const short from = ZavRiloPatternUtilities::GetImageFacesFromFaces(*pattern, list->faces, instance, images);
        images.Remove(moved);
        if (from < 0 || images.IsEmpty()) continue;
        _Context->RepeatFaces(images, *list, pattern->GetTransformation(from, instance));
        moved.Append(images);
        GetRemoveFeatureSettings().SetAllowPatternRemoveRedo(false);
      }
  }
}

// The copies join no pattern: neither that of their originals nor a new one.
void ZavRiloShapeSingleTransformFaceImpl::WarnOfCopiedInstances() {
  const ZavLiveBody* live = GetLiveBodyHox();
  ZavListPtrZavCell copied;
  for (const FaceList* list = nullptr; live && (list = ZavfynAlgoElt::Next(_Context->GetFaceLists(), list));)
    if (list->kind == FaceList::Transformation &&
        ZavRiloPatternUtilities::AtLeastOneFaceBelongToPattern(list->faces, live))
      copied.Append(list->faces);
  if (!copied.IsEmpty()) GetLiveInfra().SetLastWarning("TopOpInWarningPatternCreationLiveOpe_WNG_8803", copied);
}

// All instances are edited at once, so that no reference has to be.
void ZavRiloShapeSingleTransformFaceImpl::ComputeTouchedAreaData(const ZavCellManifoldPatternNavigator&,
                                                                 ZavListPtrZavCell&, std::vector<short>& instances) {
  instances.clear();
}

bool ZavRiloShapeSingleTransformFaceImpl::RunCreatePattern(ZavPersistentBody*& result) {
  const auto& options = _Context->options;
  ZavPersistentBody* input = GetInputPersistentBody();
  const ZavLiveBody* live = ZavLiveBody::GetLiveBody(GetInputBody());
  if (!result || !live || !options.duplicateMode || options.pasteMode || !options.drepPattern ||
      GetJexCellManifoldPattern() == 0)
    return false;

  ZavRiloInfra& infra = GetLiveInfra();
  ZavListPtrZavPersistentBody objects;
  ZavListPtrZavMathTransformation steps;
  for (FaceList* list = nullptr; (list = ZavfynAlgoElt::Next<FaceList>(_Context->GetFaceLists(), list));) {
    if (list->kind != FaceList::Transformation || list->transformation.IsIdentity()) continue;
    if (ZavRiloPatternUtilities::AtLeastOneFaceBelongToPattern(list->faces, live)) return false;
    ZavPersistentBody* object = infra.CreateExtractPersistentBody(input, ZavListPtrZavCell(list->faces));
    if (!object || ZavPersistentCellsBasedCellManifoldsManager(&infra, {input}, object).CreateImageManifolds() != S_OK)
      return false;
    objects.Append(object);
    steps.Append(&list->transformation);
  }
  if (objects.IsEmpty()) return false;
  auto creator = std::make_unique<ZavCellManifoldSimplePatternCreator>(&infra);
  creator->SetInstanceObjects(objects);
  creator->SetInstanceTransformations(steps);
  creator->SetInstanceNumbers(std::vector<short>(objects.Size(), static_cast<short>(options.nbInstances + 1)));
  creator->SetCellFollower(
      std::make_unique<ZavPersistentCellCellFollower>(&infra, ZavListPtrZavPersistentBody{input}, result));
  const auto* held = infra.GetCellManifoldPatternCreator();
  return _Context->options.copiesArePattern =
             (held ? infra.ReplaceAgent(held, std::move(creator)) : infra.AddAgent(std::move(creator))) == S_OK;
}
