#include "ZavDefeatureImpl.h"

#include "OperatorIdentifiers.h"
#include "ZavDefeatureDraftVariable.h"
#include "ZavDefeatureOptions.h"
#include "ZavDefeatureSelectionFilter.h"
#include "ZavHoxnull.h"
#include "ZavMessageCatalogue.h"
#include "ZavOperatorInputs.h"
#include "ZavPersistentCellInfra.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavTopOpInError.h"
#include "ZavfynDefeatureContext.h"
#include "ZavfynDftrDRepUtil.h"
#include "ZavfynDftrDefeatureEngine.h"
#include "ZavfynDftrStatistics.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynTrace.h"

using Settings = ZavfynDefeatureSettings;
using FaceToRemove = ZavfynDftrFaceToRemove;

static constexpr int TraceNumber = 45;

ZavDefeatureImpl::ZavDefeatureImpl(ZavGeoFactory* factory, ZavBody* body, ZavSoftwareConfiguration* configuration,
                                   ZavDefeatureRunOptions& options)
    : ZavPersistentExtTopOperator(factory, ZavListPtrZavBody{body}, configuration), _Options(&options) {
  ReplacePersistentContext(std::make_unique<ZavfynDefeatureContext>(body, *this));
}

ZavDefeatureImpl::~ZavDefeatureImpl() = default;

const ZavString* ZavDefeatureImpl::GetOperatorId() const {
  return &OperatorIdentifiers::ZavDefeatureOpe;
}

ZavfynDefeatureContext& ZavDefeatureImpl::GetDefeatureContext() const {
  return static_cast<ZavfynDefeatureContext&>(*GetPersistentContext());
}

bool ZavDefeatureImpl::IsRecognizeOnly() const {
  return _RecognizeOnly || GetDefeatureContext().GetSettings()[Settings::ForceRecognitionOnly];
}

// --- Records ----------------------------------------------------------------------------------------------------

// Names what somebody else owns.
template <class T>
static std::shared_ptr<T> Borrow(T* object) {
  return {object, [](T*) {}};
}

ZavDefeatureInputs ZavDefeatureImpl::GetInputs() const {
  ZavDefeatureInputs inputs{inputFaces, stoppingFaces, IsRecognizeOnly(), Borrow(_Options), {}};
  for (ZavPJexDefeatureSelectionFilter* filter : _Filters) inputs.filters.push_back({Borrow(filter)});
  return inputs;
}

void ZavDefeatureImpl::SetInputs(ZavDefeatureInputs inputs) {
  _Kept = std::move(inputs);
  _Options = _Kept.options.get();
  inputFaces = _Kept.faces, stoppingFaces = _Kept.stoppingFaces;
  _RecognizeOnly = _Kept.recognizeOnly;
  for (const ZavDefeatureInputs::Filter& each : _Kept.filters) AppendFilter(each.filter.get());
}

void ZavDefeatureImpl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), 33);
  ZavPersistentExtTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

void ZavDefeatureImpl::WriteInput(ZavMathStream& stream) {
  ZavPersistentExtTopOperator::WriteInput(stream);
  ZavWriteInputs(stream, GetInputs());
}

ZavDefeatureOutputs ZavDefeatureImpl::GetOutputs() const {
  return {GetPropagatedFaces(), GetUnremovableFaces(), ZavfynDftrStatistics::Compute(GetDefeatureContext()),
          GetDefeatureContext().GetBehaviourManager().GetChosenIndustry()};
}

// --- Run --------------------------------------------------------------------------------------------------------

int ZavDefeatureImpl::RunPersistentOperator() {
  FYNTraceLevel1or2(TraceNumber, 2);
  struct Behaviour {
    ZavfynDftrDRepBehaviourManager& manager;
    explicit Behaviour(ZavfynDftrDRepBehaviourManager& its) : manager(its) { manager.Apply(); }
    ~Behaviour() { manager.Restore(); }
  } const behaviour(GetDefeatureContext().GetBehaviourManager());
  Prepare();
  for (ZavfynDftrDefeatureEngine* engine : GetDefeatureContext().GetAll<ZavfynDftrDefeatureEngine>()) engine->Run();
  TakeResult();
  ReportUnremovedFaces();
  FYNTraceLevel1or2(TraceNumber, 3);
  return 0;
}

void ZavDefeatureImpl::Prepare() {
  ZavfynDefeatureContext& context = GetDefeatureContext();
  context.DeleteAllElements();
  context.SetProgress(0);
  _OptionsOfRun = *_Options;
  AddFiltersOfOptions();
  AddFiltersOfEnvironment();
  ZavListPtrZavFace picked = inputFaces;
  picked.RemoveNulls();
  picked.RemoveDuplicates();
  for (const ZavFace* face : picked)
    if (!GetInputBodyWithCheck()->Contains(face)) ZAV_THROW(InvalidInputData);
  FindFacesOfZone(picked);

  ZavPersistentBody* live = ZavfynDftrDRepUtil::CreateDRep(context, GetInputPersistentBody());
  context.PutName(live, "DFTR::INPUT_LIVE");
  auto* body = new ZavfynDftrWorkBody(context, live, ZavfynDftrWorkBody::Initial);  // the chain owns it
  ZavListPtrZavPersistentFace identities;
  GetPersistentCellInfra()->GetListOfPersistentFacesInContainer(picked, GetInputPersistentBody(), identities);
  for (ZavPersistentFace* face : identities) FaceToRemove::FindOrCreate(context, face, true);
  new ZavfynDftrDefeatureEngine(*body);
}

// Picked faces outside the zone stay like all others there.
void ZavDefeatureImpl::FindFacesOfZone(ZavListPtrZavFace& picked) {
  ZavListPtrZavFace stopping = stoppingFaces;
  if (!workArea.IsEmpty() && ZavGetEnvInteger("ZavDefeature_EnableWorkArea")) {
    ZavListPtrZavFace all;
    GetInputBody()->GetAllFaces(all);
    const ZavListPtrZavFace outside = workAreaFrozen ? all.Intersection(workArea) : all.Difference(workArea);
    picked.Remove(outside);
    stopping.AppendIfAbsent(outside);
  }
  _Stopping.RemoveAll();
  GetPersistentCellInfra()->GetListOfPersistentFacesInContainer(stopping, GetInputPersistentBody(), _Stopping);
}

ZavListPtrZavFace ZavDefeatureImpl::GetStoppingFacesIn(ZavPersistentBody* body) const {
  ZavListPtrZavFace faces;
  GetPersistentCellInfra()->GetListOfPersistentFacesRepresentation(_Stopping, body, faces);
  return faces;
}

void ZavDefeatureImpl::AppendFilter(ZavPJexDefeatureSelectionFilter* filter) {
  if (!filter) return;
  if (!ZavDefeatureFilterForms::Of(filter)) return ZavHoxnull();  // made by somebody else
  _Filters.Append(filter);
}

void ZavDefeatureImpl::AddFiltersOfOptions() {
  _FiltersOfRun.clear();
  if (_Options->holeRadius.IsOn()) {
    auto filter = std::make_unique<ZavDefeatureHoleSelectionFilter>();
    filter->radius = _Options->holeRadius;
    _FiltersOfRun.push_back(std::move(filter));
  }
  if (_Options->filletRadius.IsOn() || _Options->filletLength.IsOn() || _Options->filletAngle.IsOn()) {
    auto filter = std::make_unique<ZavDefeatureFilletSelectionFilter>();
    filter->radius = _Options->filletRadius;
    filter->length = _Options->filletLength;
    filter->angle = _Options->filletAngle;
    _FiltersOfRun.push_back(std::move(filter));
  }
}

// Completes the only filter for drafts; without one, drafts are looked for because the environment asks for them.
void ZavDefeatureImpl::AddFiltersOfEnvironment() {
  const ZavListPtrZavPJexDefeatureSelectionFilter drafts = GetFilters(ZavDefeatureFilterForms::Draft);
  if (drafts.Size() == 1) ZavApplyDraftVariable(*drafts[1]->GetAsDraftFilter());
  if (!drafts.IsEmpty()) return;
  auto filter = std::make_unique<ZavDefeatureDraftSelectionFilter>();
  if (!ZavApplyDraftVariable(*filter)) return;
  _FiltersOfRun.push_back(std::move(filter));
  _OptionsOfRun.RecognizeDraft = _OptionsOfRun.SelectAllFacesFromDraft = true;
}

ZavListPtrZavPJexDefeatureSelectionFilter ZavDefeatureImpl::GetFilters(int kind) const {
  ZavListPtrZavPJexDefeatureSelectionFilter all = _Filters, ofKind;
  for (const auto& filter : _FiltersOfRun) all.Append(filter.get());
  for (ZavPJexDefeatureSelectionFilter* filter : all)
    if (ZavDefeatureFilterForms::Of(filter)->GetKind() == kind) ofKind.Append(filter);
  return ofKind;
}

// --- Outcome ----------------------------------------------------------------------------------------------------

// A body that lost nothing comes back itself.
void ZavDefeatureImpl::TakeResult() {
  ZavfynDefeatureContext& context = GetDefeatureContext();
  ZavPersistentBody* result = nullptr;
  for (const ZavfynDftrWorkBody* body : context.GetAll<ZavfynDftrWorkBody>())
    if (body->GetStatus() == ZavfynDftrWorkBody::Defeatured) result = body->GetPersistentBody();
  if (!result) ZAV_THROW(InvalidInternalData);
  ZavListPtrZavFace before, after;
  GetInputBody()->GetAllFaces(before);
  result->GetBody()->GetAllFaces(after);
  if (before.IsSameSet(after)) result = GetInputPersistentBody();
  context.PutName(result, "DFTR::RESULT");
  auto journal = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
  if (result != GetInputPersistentBody())
    GetPersistentCellInfra()->FillHoxJournal(result, journal.get(), GetInputPersistentBodies());
  SetPersistentBodyResultAndLastJournalResult(result, journal.release());
  context.SetProgress(100);
}

ZavListPtrZavFace ZavDefeatureImpl::GetPropagatedFaces() const {
  return FaceToRemove::GetFaces(GetDefeatureContext(), GetInputPersistentBody(), [](const auto&) { return true; });
}

ZavListPtrZavFace ZavDefeatureImpl::GetUnremovableFaces() const {
  return FaceToRemove::GetFaces(GetDefeatureContext(), GetInputPersistentBody(),
                                [](const auto& face) { return face.GetStatus() != FaceToRemove::Removed; });
}

// A warning that shows the faces that should have gone.
void ZavDefeatureImpl::ReportUnremovedFaces() {
  const int level = GetDefeatureContext().GetSettings()[Settings::Warnings];
  ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
  if (level >= 1) infra.SetLastWarning(std::unique_ptr<ZavError>());
  if (level < 2 || IsRecognizeOnly()) return;
  const ZavListPtrZavFace left =
      FaceToRemove::GetFaces(GetDefeatureContext(), GetResultPersistentBody(),
                             [](const auto& face) { return face.GetStatus() != FaceToRemove::Removed; });
  if (left.IsEmpty()) return;
  auto diagnosis = SharedPtr<ZavHoxDiagnosis>::Take(new ZavHoxDiagnosis("TopOpInDefeature_ERR_9102"));
  diagnosis->SetLocation({ZavPersistentUtilities(GetFactory()).CreateBodyFromCellPack(ZavListPtrZavCell(left))});
  diagnosis->SetRequest(ZavMessageText(ZavError("TopOpInDefeature_ERR_9100")));
  auto warning = std::make_unique<ZavTopOpInError>("TopOpInDefeature_ERR_9101");
  warning->AppendDiagnosis(diagnosis);
  infra.SetLastWarning(std::move(warning), ZavListPtrZavCell(left));
}
