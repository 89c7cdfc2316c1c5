// The run of an edit of one domain: first pass, removal of features, the operator's own modification, their return.

#include <algorithm>
#include <atomic>
#include <utility>

#include "EditedReferences.h"
#include "FeatureNaming.h"
#include "LibrarySwitches.h"
#include "ZavBodyChecker.h"
#include "ZavDRepBehavior.h"
#include "ZavError.h"
#include "ZavGlobalDRepModification.h"
#include "ZavHoxOutput.h"
#include "ZavHoxVersionLevel.h"
#include "ZavJexSpecInfra.h"
#include "ZavLiveBody.h"
#include "ZavMathTransformation.h"
#include "ZavRiloInfra.h"
#include "ZavRiloOffsetFollower.h"
#include "ZavRiloOffsetUtilities.h"
#include "ZavRiloShapeRunOptions.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavTopOpInError.h"
#include "ZavfynLocalBuildServices.h"
#include "ZavfynSingleModifyFaceContext.h"
#include "ZavfynTrace.h"

static std::atomic<int> ForceBestResultMode = LibrarySwitches::Interrupt_ForceResultMode;
int GetForceBestResultMode() {
  return ForceBestResultMode;
}
void SetForceBestResultMode(int mode) {
  ForceBestResultMode = mode;
}

// --- Interruption -----------------------------------------------------------------------------------------------

bool ZavRiloShapeSingleModifyFaceImpl::IsInterruptedAt(int checkpoint) const {
  return GetLiveContextWithCheck().IsInterrupted(false, checkpoint, "ZavRiloShapeSingleModifyFaceImpl");
}

// What a stop made of the run, for whoever reads the trace.
void ZavRiloShapeSingleModifyFaceImpl::ReportInterruption(int checkpoint) const {
  GetLiveContextWithCheck().IsInterrupted(true, checkpoint, "ZavRiloShapeSingleModifyFaceImpl");
}

void ZavRiloShapeSingleModifyFaceImpl::LeaveWhenInterrupted(int checkpoint) {
  if (IsInterruptedAt(checkpoint)) TryOnlyMovingFacesSolving();
}

bool ZavRiloShapeSingleModifyFaceImpl::IsBestResultRequired(int step) {
  ZavfynLiveContext& context = GetLiveContextWithCheck();
  if (IsLocalBuild() || (GetRunOptions() && !GetRunOptions()->IsBestResultAsked())) return false;
  if (context.IsBestResultRequired()) return true;
  if (step == 0 || step != ForceBestResultMode) return false;
  context.SetBestResultRequired(true);
  return true;
}

// A preview that had to make do with moving faces is followed by previews that do so at once.
bool ZavRiloShapeSingleModifyFaceImpl::ForceOnlyMovingFaces() const {
  return GetRunOptions() && !GetRunOptions()->IsLastRun() && GetNumberOfRun() >= 2 &&
         GetBestInterruptLevel() == ZavRiloShapeInterruptLevel_AllMovingFaces;
}

void ZavRiloShapeSingleModifyFaceImpl::TryOnlyMovingFacesSolving() {
  ZavfynLiveContext& context = GetLiveContextWithCheck();
  if (GetRunOptions() ? GetRunOptions()->IsBestResultAsked() : ForceBestResultMode != 0) {
    context.SetBestResultRequired(true);
    if (_FirstPassPending) ComputeSpecificWorkForChildClass();
    RunOnlyMovingFacesForBestResult();
    _Patterns.RunOnlyMovingFacesForBestResult();
  } else {
    SetInterruptLevel(ZavRiloShapeInterruptLevel_NoBestResult);
  }
  const ZavPersistentBody* best = context.GetBestResultPersistentBody();
  if (_ResultBeforeRedoFeature != best) GetPersistentCellInfra()->RemoveBody(_ResultBeforeRedoFeature);
  ReportInterruption(7000013);
  // When nothing is left, the next run shall try everything again.
  if (!best || GetInterruptLevel() == ZavRiloShapeInterruptLevel_NoBestResult) context.SetBestResultRequired(false);
  ZAV_THROW(Interrupt);
}

// --- Run --------------------------------------------------------------------------------------------------------

int ZavRiloShapeSingleModifyFaceImpl::RunPersistentOperator() {
  const unsigned start = GetCPUTime();
  if (OwnsInfra()) {
    GetLiveInfra().CleanLastError();
    CheckSelectedCells();
  }
  GetLiveInfra().CleanStructures();
  ZavfynLiveContext& context = GetLiveContextWithCheck();
  context.SetInterruptionRequested(false);
  _SingleModifyContext->SetInterruptionRequested(false);
  _SingleModifyContext->SetInterruptCallback(context.GetInterruptCallback());
  SetInterruptLevel(ZavRiloShapeInterruptLevel_None, true);

  const int status = RunSingleModifiy();

  if (status == 0) ActiveJournalForLastResult();
  if (context.GetInterruptionRequested() && GetResult())
    context.SetBestResultPersistentBody(GetResultPersistentBody(), GetJournalForLastResult());
  if (ZavHoxOutput* trace = GetFYNTraceOuput())
    *trace << "RunAllPassZavRiloShapeOperator" << GetNumberOfRun() << " : " << GetCPUTime() - start
           << "\n  ZavfynUtilTrace_SINGLEMODIFYFACE is " << (IsLastRun() ? "THE LAST RUN" : " not Last Run") << "\n";
  return status;
}

// What the caller wishes for features becomes parameters that whoever rebuilds them reads.
static void GenerateParameters(const ZavGlobalDRepModification& wishes, ZavRiloInfra& infra, int numOperatorId) {
  if (!infra.GetSpecInfra()) infra.SetSpecInfra(std::make_unique<ZavJexSpecInfra>());
  for (int i = 1; i <= wishes.Size(); ++i) {
    const ZavOneDRepModification& wish = *wishes.Get(i);
    auto* feature = ZavCast<ZavDeclarativeManifold>(wish.GetManifold());
    const auto parameter =
        SharedPtr<ZavManifoldParameter>::Take(new ZavManifoldIntValue(wish.GetParameterId(), feature, wish.GetValue()));
    infra.GetSpecInfra()->AppendParameter(numOperatorId, parameter.get());
  }
}

int ZavRiloShapeSingleModifyFaceImpl::RunSingleModifiy() {
  _RemoveFeatureAgain = FurtherRemoval::None;
  _FeaturesMustGo = _FeaturesCannotFollow = false;
  _PersistentFacesAlreadyRemoved.RemoveAll();
  _NumOfIterationInThisRun = 0;
  try {
    if (!IsInterruptedAt(7000010) && !_InADuplicatedOperator && !NeverDealWithPatternReference())
      _Patterns.RunDealWithPatternReference();
  } catch (const ZavError&) {
    CleanInputParams();
    if (!IsInterruptedAt(7000011) && !GetLiveContextWithCheck().IsBestResultRequired()) throw;
  }
  CheckBeforeRun();
  TreatmentBeforeRun();
  if (GetGlobalDRepModification()) GenerateParameters(*GetGlobalDRepModification(), GetLiveInfra(), GetNumOperatorId());
  if (GetNumberOfRun() >= 2 && CleanAddRemoveDraftSecondaryDMs())
    _FirstPassPending = _FirstPassCommonPartPending = true;

  int status = RunAllIterations();
  if (status != 0 && EditsZone()) {
    LeaveLocalBuild();
    _LocalBuildFailed = true;
    GetLiveInfra().CleanLastError();
    GetLiveInfra().SetLastWarning(std::unique_ptr<ZavError>());
    status = RunAllIterations();
  }
  if (status != 0 && _FeaturesStay && !GetInterruptionRequested()) {  // with this run's values they do not
    _FeaturesMustGo = true;
    status = RunAnew();
  }
  status = RunWithFeaturesInPlace(status);

  CleanAfterRedoFeature();
  UpdateTopologicalPatternReference();
  if (FeatureNaming(*this).UpdatePersistentNamingOnResult()) {
    ZavListPtrZavBody inputs;
    GetRefInputBodies(inputs);
    CheckKnowledgeConsistencyWithNaming(inputs, GetResult()->GetLiveBody());
  }
  return status;
}

// Where ribbons come off all at once, as they did at first, nothing tells in which order they return: they may then
// cross what is around them.
bool ZavRiloShapeSingleModifyFaceImpl::MayHaveCrossingRibbons() const {
  const bool inOnePass =
      GetHoxLevel(GetSoftwareConfiguration(), "RemoveFeature_Cleaning") < ZavHoxVersionLevel_RiloShapeLevelJ;
  return inOnePass && GetInputBody() && GetInputBody()->IsVolumic() && GetInputBody()->GetLiveBody();
}

// A result that cannot be right is none: better another way, or a refusal.
bool ZavRiloShapeSingleModifyFaceImpl::CheckResult() {
  std::string fault = GetResult() ? FindFaultOfResult(*GetResult()) : std::string();
  if (fault.empty() && GetResult() && GetResult()->GetNbDomains() > 0 && MayHaveCrossingRibbons() &&
      !ZavBodyChecker::IsValid(GetResult(), GetInputBody()) && ZavBodyChecker::IsValid(GetInputBody()))
    fault = "The fillets and chamfers that return would cross other faces.";
  if (fault.empty()) return true;
  SetPersistentBodyResultAndLastJournalResult(nullptr, nullptr);
  ZavTopOpInError error("TopOpIntBadTopology");
  error.AddParameter(fault);
  GetLiveInfra().SetLastError(error.Clone());
  return false;
}

int ZavRiloShapeSingleModifyFaceImpl::RunAnew() {
  StartOver();
  GetLiveInfra().CleanLastError();
  return RunAllIterations();
}

int ZavRiloShapeSingleModifyFaceImpl::RunAllIterations() {
  int status = 0;
  try {
    do status = RunOneIteration();
    while (_RemoveFeatureAgain == FurtherRemoval::Asked);
  } catch (const ZavError& error) {
    if (error.IsInterruption() || !EditsZone()) throw;
    status = 1;  // the whole body may do better
  }
  return status == 0 && !CheckResult() ? 1 : status;
}

int ZavRiloShapeSingleModifyFaceImpl::RunOneIteration() {
  ++_NumOfIterationInThisRun;
  if (_RemoveFeatureAgain == FurtherRemoval::Asked) CleanForInternalSecondRun();
  if (!_PersistentFacesForNextRemoveFeature.IsEmpty()) _FirstPassPending = _FirstPassCommonPartPending = true;
  _ResultBeforeRedoFeature = nullptr;
  if (IsBestResultRequired(1)) TryOnlyMovingFacesSolving();

  int status = 0;
  if (_FirstPassPending) {
    LeaveWhenInterrupted(7000012);
    if (ForceOnlyMovingFaces()) TryOnlyMovingFacesSolving();
    status = RunFirstPassZavRiloShapeOperator();
    GetLiveContextWithCheck().SetProgress(40);
  }
  if (_RemoveFeatureAgain != FurtherRemoval::Failed) {
    // Only the very first pass may ask for a further removal before the edit.
    if (_NumOfIterationInThisRun > 1) _RemoveFeatureAgain = FurtherRemoval::None;
    if (status != 0) LeaveWhenInterrupted(7000001);  // that may be why
    if (status == 0) status = RunOwnModification();
  }
  if (status != 0) return status;
  GetLiveContextWithCheck().SetProgress(60);
  _Patterns.UpdateFollowers();
  GetLiveInfra().InputShapeUpdateInAdvancedStampFollowers(this, GetNumOperatorId());
  if (!_AllowRemoveRedoFeature) return SetLastResult();
  if (IsInterruptedAt(7000004)) {
    SetInterruptLevel(ZavRiloShapeInterruptLevel_StepSkipped);
    ReportInterruption(7000007);
    return SetLastResult();
  }
  TreatmentBeforeRedoFeature();
  status = RunRedoFeature();
  if (status != 0 && GetInterruptionRequested() &&
      ZavfynLiveContext::IsBestResultWanted(GetLiveContextWithCheck(), ForceBestResultMode != 0)) {
    SetInterruptLevel(ZavRiloShapeInterruptLevel_StepSkipped);
    return SetLastResult();
  }
  CheckAfterRedoFeature();
  TreatmentAfterRedoFeature();
  if (IsInterruptedAt(7000005)) {
    SetInterruptLevel(ZavRiloShapeInterruptLevel_StepSkipped);
    ReportInterruption(7000006);
  }
  return status;
}

int ZavRiloShapeSingleModifyFaceImpl::RunOwnModification() {
  if (!GetSpecificWorkForChildClass()) {
    CleanInputParams();
    LeaveWhenInterrupted(7000015);
    if (IsBestResultRequired(2)) TryOnlyMovingFacesSolving();
    SetResultBeforeRedoFeature(_InputPersistentBodyAfterRemove);
    return 0;
  }
  LeaveWhenInterrupted(7000001);
  if (ForceOnlyMovingFaces() || IsBestResultRequired(2)) TryOnlyMovingFacesSolving();
  _PersistentBodiesToSewOnResult.RemoveAll();
  if (_EditedInPlace) SetResultBeforeRedoFeature(_EditedInPlace);
  const int status = std::exchange(_EditedInPlace, nullptr) ? 0 : RunAllPassZavRiloShapeOperator();
  LeaveWhenInterrupted(7000002);
  if (status != 0) return status;
  if (!_PersistentBodiesToSewOnResult.IsEmpty()) {
    ZavPersistentBody* sewn = RunSewListOfPBodies();
    if (!sewn) return 1;  // else the body would come out as it was, and pass for the result
    SetResultBeforeRedoFeature(sewn);
  }
  if (_NeedBorderFacesCreation) RunRemoveBorderFaces();
  GetLiveContextWithCheck().SetBestResultPersistentBody(_ResultBeforeRedoFeature, nullptr);
  return 0;
}

// Runs a step that may fail without ending the run. What went wrong stays for the caller as the last error.
bool ZavRiloShapeSingleModifyFaceImpl::Attempt(const std::function<bool()>& step) {
  try {
    return step();
  } catch (const ZavError& error) {
    if (error.IsInterruption()) throw;
    if (!GetLiveInfra().GetLastError()) GetLiveInfra().SetLastError(error.Clone());
    return false;
  }
}

// --- First pass -------------------------------------------------------------------------------------------------

int ZavRiloShapeSingleModifyFaceImpl::RunFirstPassZavRiloShapeOperator() {
  if (!_FirstPassPending) return 0;
  _FirstPassPending = !Attempt([&] {
    if (RunFirstPassCommunPart() != 0) return false;
    return (!GetSpecificWorkForChildClass() && GetComputeWithReferenceEdition()) || RunFirstPassSpecificPart() == 0;
  });
  return _FirstPassPending ? 1 : 0;
}

int ZavRiloShapeSingleModifyFaceImpl::RunFirstPassCommunPart() {
  if (!_FirstPassCommonPartPending) return 0;
  _RemoveFeatureSettings.SetParameters(GetNumOperatorId(), &GetLiveContextWithCheck());
  CreateOptionalDMAgents();
  _FacesToModifyGroups.clear();
  FillInTheFacesToModifyWithCellManifoldData(&_FacesToModifyGroups);
  AddIntelligenceFromInputs();
  if (_RemoveFeatureAgain == FurtherRemoval::None) {
    TreatmentToRemoveInternalRibbon();
    TreatmentBeforeRemoveFeature();
  }

  CreatePersistentFacesToModify();
  CreatePersistentEdgesAndVerticesToModify();
  CheckPatternRebuildLimitation();
  CheckBeforeRemoveFeature();
  if (_AllowRemoveRedoFeature && !FeaturesCanStay()) {
    if (const int status = RunRemoveFeature()) return status;
  } else {
    SetInputPersistentBodyAfterRemove(GetInputPersistentBody(), nullptr);
    if (_AllowRemoveRedoFeature) FollowOffsets();
  }
  ComputeNeedBorderFacesCreation();
  if (_NeedBorderFacesCreation) RunCreateBorderFaces();
  CreatePersistentFacesToModify();  // the hooks may have added faces
  TreatmentAfterRemoveFeature();
  _FirstPassCommonPartPending = false;
  return 0;
}

// Where no feature comes off, nobody else would tell the redo of the walls that the edit touches.
void ZavRiloShapeSingleModifyFaceImpl::FollowOffsets() {
  if (!HasDRepOffset()) return;
  GetLiveInfra().CleanOffsetFollowersForOperator(GetNumOperatorId());
  std::vector<std::unique_ptr<ZavRiloOffsetFollower>> offsets;
  ZavRiloOffsetUtilities::ComputeOffsetFollowersForRemoveFeature(GetInputPersistentBody(), _PersistentFacesToModify,
                                                                 offsets);
  std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> followers;
  for (auto& offset : offsets) {
    offset->SetNumOperatorIdForFollowers(GetNumOperatorId());
    offset->SetSelectedPersistentFaces(_PersistentFacesToModify);
    followers.push_back(std::move(offset));
  }
  GetLiveInfra().AddContextualFeatureFollowers(std::move(followers));
}

int ZavRiloShapeSingleModifyFaceImpl::RunRemoveFeature() {
  if (!_PersistentFacesForNextRemoveFeature.IsEmpty() && _InputPersistentBodyAfterRemove) {
    if (!RunFurtherRemoveFeature()) return 0;
  } else {
    PrepareLocalBuild();
    const bool fromZone = EditsZone() && !_LocalBuildServices->TakesZoneFromBaredBody();
    ZavPersistentBody* from = fromZone ? _LocalBuildServices->GetLocalBuildPBody() : GetInputPersistentBody();
    ZavPersistentBody* bared = nullptr;
    ZavHoxJournalList journal(GetSoftwareConfiguration());
    if (!IsInterruptedAt(7000014)) {
      ZavListPtrZavPersistentFace faces;
      ComputePersistentFacesForRemoveFeature(faces);
      bared = GetLiveInfra().RemoveFeature(from, faces, _RemoveFeatureSettings, &journal);
    }
    _FeaturesCannotGo = !bared;
    if (!bared) {
      if (!CastSingleEraseFaceImpl() && !GetDuplicateMode()) return 1;
      journal.RemoveAll();
      bared = from;
    }
    SetInputPersistentBodyAfterRemove(bared, &journal);
    if (EditsZone() && ZavfynLocalBuildServices::GetLevel() == ZavfynLocalBuildServices::LevelWithDeclaredZone)
      StoreAfterRemoveImpactedPFaceListForLocalBuild();
  }
  ComputeSpecificWorkForChildClass();
  return 0;
}

// False when the features cannot go: the result of the pass before is then the best there is.
bool ZavRiloShapeSingleModifyFaceImpl::RunFurtherRemoveFeature() {
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  ZavfynRemoveFeatureSettings settings = _RemoveFeatureSettings;
  settings.SetKeepAllSelectedFeatures(false);
  ZavPersistentBody* bared = GetLiveInfra().RemoveFeature(_InputPersistentBodyAfterRemove,
                                                          _PersistentFacesForNextRemoveFeature, settings, &journal);
  _PersistentFacesAlreadyRemoved.AppendIfAbsent(_PersistentFacesForNextRemoveFeature);
  _PersistentFacesForNextRemoveFeature.RemoveAll();
  if (!bared) {
    _RemoveFeatureAgain = FurtherRemoval::Failed;
    ZavHoxOutput::GetOut()
        << "FYN_WARNING, DREP NotUpToDate, unable to Remove set of NotUpToDate Manifolds, return last result\n";
    return false;
  }
  _RemoveFeatureAgain = FurtherRemoval::None;
  SetInputPersistentBodyAfterRemove(bared, &journal);
  return true;
}

void ZavRiloShapeSingleModifyFaceImpl::RunCreateBorderFaces() {
  ZavListPtrZavPersistentFace others;
  ComputeAdditionalPFaceListForCreateBorderFaces(others);
  ZavPersistentBody* bordered =
      GetLiveInfra().CreateBorderFaces(_InputPersistentBodyAfterRemove, GetNumOperatorId(), _PersistentFacesToModify,
                                       others, _BorderFacesSkinBody, &GetLiveContextWithCheck());
  if (!bordered) return;
  ZavHoxJournalList cells(GetSoftwareConfiguration()), manifolds(GetSoftwareConfiguration());
  ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
  infra.FillHoxJournal(bordered, &cells, {_InputPersistentBodyAfterRemove});
  infra.CreateJournalOfCellManifoldsFromJournalOfCells(&cells, {_InputPersistentBodyAfterRemove}, bordered, &manifolds);
  SetInputPersistentBodyAfterRemove(bordered, &manifolds);
}

void ZavRiloShapeSingleModifyFaceImpl::RunRemoveBorderFaces() {
  if (!_ResultBeforeRedoFeature) return;
  _ResultBeforeRedoFeature = GetLiveInfra().RemoveBorderFaces(_ResultBeforeRedoFeature, GetInputPersistentBodies(),
                                                              GetNumOperatorId(), &GetLiveContextWithCheck());
}

// Fillets and chamfers within the selection come off and return instead of being edited.
void ZavRiloShapeSingleModifyFaceImpl::TreatmentToRemoveInternalRibbon() {
  const ZavLiveBody* live = GetLiveBodyHox();
  if (!_RemoveRedoInternalRibbonOfUserSelection || !live) return;
  for (int i = _FacesToModify.Size(); i > 0; --i) {
    const ZavDeclarativeManifold* feature = live->GetDeclarativeManifold(_FacesToModify[i]);
    if (feature && feature->IsContextual()) _FacesToModify.RemoveAt(i);
  }
}

// --- Features that the edit deformed ----------------------------------------------------------------------------

void ZavRiloShapeSingleModifyFaceImpl::SetPersistentFacesForNextRemoveFeature(
    const ZavListPtrZavPersistentFace& faces) {
  // Asking twice for the same faces would go on for ever.
  const ZavListPtrZavPersistentFace further = faces.Difference(_PersistentFacesAlreadyRemoved);
  if (further.Difference(_PersistentFacesForNextRemoveFeature).IsEmpty()) return;
  _PersistentFacesForNextRemoveFeature.AppendIfAbsent(further);
  _AllowRemoveRedoFeature = true;
  _RemoveFeatureAgain = FurtherRemoval::Asked;
  ZavHoxOutput::GetOut() << "FYN_WARNING, DREP NotUpToDate, We need to remove " << faces.Size()
                         << " PersistentFaces; \n";
}

ZavListPtrZavPersistentFace ZavRiloShapeSingleModifyFaceImpl::GetPersistentFacesMeant() {
  ZavListPtrZavPersistentFace meant;
  GetSpecificPersistentFacesToModify(meant);
  meant.AppendIfAbsent(_PersistentFacesToModify);
  return meant;
}

void ZavRiloShapeSingleModifyFaceImpl::ManageNextRemoveFeature(const ZavListPtrZavDeclarativeManifold& notUpToDate,
                                                               const ZavListPtrZavPersistentBody& bodies) {
  if (notUpToDate.IsEmpty() || GetDeclarativeApplication() == ZavDRepBehavior::Defeaturing) return;

  // What the edit changes on purpose, and what grew out of it, is no reason to start over.
  ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
  const ZavListPtrZavPersistentFace meant = GetPersistentFacesMeant();
  ZavListPtrZavPersistentCell grown;
  infra.GetPersistentCellsCreatedFrom(meant, grown);

  ZavListPtrZavPersistentFace further;
  ZavListPtrZavDeclarativeManifold toRemove;
  for (ZavDeclarativeManifold* feature : notUpToDate) {
    ZavListPtrZavFace faces;
    feature->GetFaces(faces);
    ZavListPtrZavPersistentFace own;
    for (ZavPersistentBody* body : bodies) infra.GetListOfPersistentFacesInContainer(faces, body, own);
    own.Remove(meant);
    for (int i = own.Size(); i > 0; --i)
      if (grown.Contains(own[i])) own.RemoveAt(i);
    if (own.IsEmpty()) continue;
    further.AppendIfAbsent(own);
    toRemove.AppendIfAbsent(feature);
  }
  if (further.IsEmpty() || !further.Intersection(_PersistentFacesAlreadyRemoved).IsEmpty()) return;

  ZavHoxOutput& output = ZavHoxOutput::GetOut();
  output << "FYN_WARNING, DREP NotUpToDate, We need to remove " << toRemove.Size() << " DeclarativeManifold : ";
  for (int i = 1; i <= toRemove.Size(); ++i) output << (i > 1 ? ", " : "") << toRemove[i]->GetTag();
  output << "\n";
  _PersistentFacesForNextRemoveFeature = further;
  _RemoveFeatureAgain = FurtherRemoval::Asked;
  infra.CleanInputDataCarrier(this);
}

// --- Return of the features -------------------------------------------------------------------------------------

int ZavRiloShapeSingleModifyFaceImpl::RunRedoFeature() {
  // A further removal that failed leaves the results of the pass before it.
  if (_RemoveFeatureAgain == FurtherRemoval::Failed) {
    _RemoveFeatureAgain = FurtherRemoval::None;
    if (_SavedResultAfterRedo) {
      _ResultAfterRedoFeature = std::exchange(_SavedResultAfterRedo, nullptr);
      return KeepResultAfterRedo();
    }
    _ResultBeforeRedoFeature = std::exchange(_SavedResultBeforeRedo, nullptr);
  }
  _SavedResultBeforeRedo = _SavedResultAfterRedo = nullptr;
  if (!_ResultBeforeRedoFeature) return 1;

  if (_RemoveFeatureAgain == FurtherRemoval::None && !CreateManifoldsForBodyBeforeRedo()) return 1;
  if (_RemoveFeatureAgain == FurtherRemoval::Asked) {
    _SavedResultBeforeRedo = _ResultBeforeRedoFeature;
    return 1;
  }

  ZavListPtrZavPersistentBody inputs;
  GetLocalInputPersistentBodyList(inputs);
  if (EditsZone() && ZavfynLocalBuildServices::GetLevel() == ZavfynLocalBuildServices::LevelWithPlainPreviews &&
      GetRunOptions() && !GetRunOptions()->IsLastRun()) {
    _ResultAfterRedoFeature = _ResultBeforeRedoFeature;  // previews can do without
  } else {
    const ZavfynLocalBuildServices::SilentChecks silent(EditsZone() ? _LocalBuildServices.get() : nullptr);
    _ResultAfterRedoFeature = GetLiveInfra().RedoFeature(_ResultBeforeRedoFeature, GetNumOperatorId(), inputs, {},
                                                         GetRunOptions(), nullptr, &GetLiveContextWithCheck());
    if (EditsZone() && GetLiveInfra().GetLastWarning()) return 1;  // on the whole body features may come back
  }
  if (SomePatternToRedo()) LeaveWhenInterrupted(7000008);
  if (!_ResultAfterRedoFeature || GetInterruptionRequested()) return 1;
  RepeatOnOtherInstances(_ResultAfterRedoFeature);
  if (!_ResultAfterRedoFeature) return 1;
  RunCreatePattern(_ResultAfterRedoFeature);
  if (_ResultAfterRedoFeature != _ResultBeforeRedoFeature && !DescribeBody(_ResultAfterRedoFeature, inputs)) return 1;
  if (_RemoveFeatureAgain == FurtherRemoval::Asked) {
    _SavedResultAfterRedo = _ResultAfterRedoFeature;
    return 1;
  }
  return KeepResultAfterRedo();
}

bool ZavRiloShapeSingleModifyFaceImpl::CreateManifoldsForBodyBeforeRedo() {
  return Attempt([&] {
    RunCreatePattern(_ResultBeforeRedoFeature);
    // The caller gets a body of its own, also when nothing changed.
    if (GetInputPersistentBodies().Contains(_ResultBeforeRedoFeature))
      _ResultBeforeRedoFeature = GetLiveInfra().CreatePersistentBodyWithSameCells(_ResultBeforeRedoFeature);
    ZavListPtrZavPersistentBody origins;
    GetInputPersistentBodiesForResultBeforeRedoFeature(origins);
    return DescribeBody(_ResultBeforeRedoFeature, origins);
  });
}

// Gives a body its features from those of its origins. Features that the edit has deformed may make the run start over.
bool ZavRiloShapeSingleModifyFaceImpl::DescribeBody(ZavPersistentBody*& body,
                                                    const ZavListPtrZavPersistentBody& origins) {
  if (!body || !body->GetBody()) return false;
  const bool wanted =
      GetDirectEditingMode() || std::any_of(origins.begin(), origins.end(), [](const ZavPersistentBody* origin) {
        return origin->GetBody() && origin->GetBody()->GetLiveBody();
      });
  if (!wanted || body->GetBody()->GetLiveBody()) return true;
  ZavRiloInfra::ManifoldCreation how;
  how.references = origins;
  for (const auto& agent : _OptionalDMAgents) how.extraAgents.Append(agent.get());
  ZavMathTransformation move;
  if (IsFullDomainMove(move) && origins.Contains(GetInputPersistentBody())) how.transformation = &move;
  ZavListPtrZavDeclarativeManifold notUpToDate;
  how.notUpToDate = &notUpToDate;
  if (GetLiveInfra().CreateManifolds(body, nullptr, &GetLiveContextWithCheck(), how) == E_FAIL) return false;
  ManageNextRemoveFeature(notUpToDate, origins);
  return true;
}

int ZavRiloShapeSingleModifyFaceImpl::KeepResultAfterRedo() {
  if (!JoinWithRest(_ResultAfterRedoFeature)) return 1;
  SetResultWithJournal(_ResultAfterRedoFeature);
  if (GetLiveBodyHox() && GetLiveInfra().IsPersistentBodyAlreadyLive(_ResultAfterRedoFeature)) {
    EditedReferences references(*this);
    references.RunEditIsoPattern();
    references.RunEditDRepOffset();
    references.CompleteOffsets();
  }
  ZavfynLiveContext& context = GetLiveContextWithCheck();
  if (_ResultBeforeRedoFeature != _ResultAfterRedoFeature)
    GetPersistentCellInfra()->RemoveBody(_ResultBeforeRedoFeature);
  context.SetBestResultPersistentBody(_ResultAfterRedoFeature, GetJournalForLastResult());
  return 0;
}

// The result of a run that does not put features back.
int ZavRiloShapeSingleModifyFaceImpl::SetLastResult() {
  RepeatOnOtherInstances(_ResultBeforeRedoFeature);
  // Callers may remove what they get; the next run starts from the bared body again.
  if (_ResultBeforeRedoFeature && _ResultBeforeRedoFeature == _InputPersistentBodyAfterRemove &&
      _ResultBeforeRedoFeature != GetInputPersistentBody())
    _ResultBeforeRedoFeature = GetLiveInfra().CreatePersistentBodyWithSameCells(_ResultBeforeRedoFeature);
  if (!_ResultBeforeRedoFeature || !CreateManifoldsForBodyBeforeRedo() || !JoinWithRest(_ResultBeforeRedoFeature))
    return 1;
  _RemoveFeatureAgain = FurtherRemoval::None;
  SetResultWithJournal(_ResultBeforeRedoFeature);
  if (GetLiveBodyHox()) EditedReferences(*this).CompleteOffsets();
  return 0;
}

// With what became of the inputs' cells on the whole way.
void ZavRiloShapeSingleModifyFaceImpl::SetResultWithJournal(ZavPersistentBody* result) {
  ZavListPtrZavPersistentBody inputs;
  GetLocalInputPersistentBodyList(inputs);
  auto cells = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
  GetPersistentCellInfra()->FillHoxJournal(result, cells.get(), inputs);
  SetPersistentBodyResultAndLastJournalResult(result, cells.release());
}
