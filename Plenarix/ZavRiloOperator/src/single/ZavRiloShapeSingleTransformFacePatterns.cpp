// Copies of faces that stand in steps become a pattern when the caller asks for one.

#include "ZavCellManifoldSimplePatternCreator.h"
#include "ZavLiveBody.h"
#include "ZavPersistentCellCellFollower.h"
#include "ZavPersistentCellsBasedCellManifoldsManager.h"
#include "ZavRiloInfra.h"
#include "ZavRiloPatternUtilities.h"
#include "ZavRiloShapeSingleTransformFaceImpl.h"
#include "ZavfynProjectPilot.h"

using FaceList = ZavfynTransformFaceInputFaceList;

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
  return (held ? infra.ReplaceAgent(held, std::move(creator)) : infra.AddAgent(std::move(creator))) == S_OK;
}
