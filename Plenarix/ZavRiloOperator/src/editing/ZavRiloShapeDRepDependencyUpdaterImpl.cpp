#include "ZavRiloShapeDRepDependencyUpdaterImpl.h"

#include "OperatorIdentifiers.h"
#include "ZavHoxOutput.h"
#include "ZavRiloInfra.h"
#include "ZavfynInputs.h"
#include "ZavfynLiveContext.h"
#include "ZavfynRemoveFeatureSettings.h"

using Impl = ZavRiloShapeDRepDependencyUpdaterImpl;

Impl::ZavRiloShapeDRepDependencyUpdaterImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                                            ZavSoftwareConfiguration* configuration,
                                            const ZavListPtrZavFace& movingFaces)
    : ZavRiloShapeExtTopOperator(factory, bodies, configuration) {
  SetInputFacesToModify(movingFaces);
}

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeDRepDependencyUpdater;
}

void Impl::AppendIntermediateBody(ZavBody* body, const ZavHoxJournalList* journal) {
  _Intermediate = body;
  _Journal.RemoveAll();
  if (journal) journal->Duplicate(&_Journal);
  SetFullyDefinedForInputAndOutputObjects(false);
}

int Impl::RunPersistentOperator() {
  if (!_Bared && !RunRemove()) return 1;
  ZavPersistentBody* result = _Intermediate ? RunRedo() : GetLiveInfra().CreatePersistentBodyWithSameCells(_Bared);
  if (result && !GetLiveInfra().IsPersistentBodyAlreadyLive(result) &&
      GetLiveInfra().CreateManifolds(result, nullptr, GetPersistentContext(), {GetInputPersistentBody()}) == E_FAIL)
    return 1;
  if (result) SetResultWithJournal(result);
  return result ? 0 : 1;
}

bool Impl::RunRemove() {
  CheckSelectedCells();
  ComputeDRepForInputBodies();
  ZavListPtrZavPersistentFace faces;
  GetLiveInfra().GetListOfPersistentFacesInContainer(GetInputFacesToModify(), GetInputPersistentBody(), faces);
  ZavfynRemoveFeatureSettings settings(GetNumOperatorId(), GetPersistentContext());
  settings.SetMainOptions(false, false, true, _AllowRemovePattern);
  _Bared = GetLiveInfra().RemoveFeature(GetInputPersistentBody(), faces, settings);
  return _Bared != nullptr;
}

ZavPersistentBody* Impl::RunRedo() {
  ZavRiloInfra& infra = GetLiveInfra();
  ZavPersistentBody* edited =
      infra.CreatePersistentBodyFromJournal(_Intermediate, {_Bared, GetInputPersistentBody()}, &_Journal);
  return infra.RedoFeature(edited, GetNumOperatorId(), {GetInputPersistentBody()}, {}, GetRunOptions(), nullptr,
                           GetPersistentContext());
}

void Impl::SetResultWithJournal(ZavPersistentBody* result) {
  auto cells = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
  GetLiveInfra().FillHoxJournal(result, cells.get(), {GetInputPersistentBody()});
  SetPersistentBodyResultAndLastJournalResult(result, cells.release());
}

void Impl::GetPersistentBodiesNecessaryForNextRun(ZavListPtrZavPersistentBody& bodies) const {
  if (_Bared) bodies.AppendIfAbsent(_Bared);
  GetLiveInfra().GetPersistentBodiesFromFollowersForOperator(GetNumOperatorId(), bodies);
  ZavRiloShapeExtTopOperator::GetPersistentBodiesNecessaryForNextRun(bodies);
}

void Impl::Dump(ZavHoxOutput& output) {
  ZavRiloShapeExtTopOperator::Dump(output);
  ZavDumpBanner(output, 29, "#     DRepDepedencyUpdater     ");
  output << "\n  _InputFacesToModify.Size = " << GetInputFacesToModify().Size() << "\n";
  for (const ZavFace* face : GetInputFacesToModify()) output << "  _InputFacesToModify = " << face->GetTag() << "\n";
  output << "  _AllowRemovePattern = " << (_AllowRemovePattern ? "TRUE" : "FALSE") << "\n";
  if (_Intermediate) output << "  intermediateBody = " << _Intermediate->GetTag() << "\n";
}
