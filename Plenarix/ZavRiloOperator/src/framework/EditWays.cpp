/*
 * Carries an edit from its input to its result by one of several ways and keeps what belongs to
 * the current try in _Now. Run calls the way, which repeats RunOneIteration: features come off and
 * leave the bared body, the operator modifies it, and the features return. When the result shows
 * features that the edit deformed, a further removal is asked for and another pass goes on from
 * the bared body. Take and PutBack move a whole try out of and back into place, with the followers
 * and messages that the shared infra holds for it. BeginRun uses that to keep a preparation for
 * the next run.
 */
#include "EditWays.h"

#include <algorithm>
#include <utility>

#include "EditEffort.h"
#include "EditForesight.h"
#include "EditJudge.h"
#include "EditedReferences.h"
#include "ZavDRepBehavior.h"
#include "ZavHoxOutput.h"
#include "ZavLiveBody.h"
#include "ZavMathTransformation.h"
#include "ZavRefusals.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloInfra.h"
#include "ZavRiloOffsetFollower.h"
#include "ZavRiloOffsetUtilities.h"
#include "ZavRiloShapeRunOptions.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavTopFinishRounds.h"
#include "ZavTopOpInError.h"
#include "ZavfynLiveContext.h"
#include "ZavfynLocalBuildServices.h"

using Further = EditTry::FurtherRemoval;
using LocalBuild = ZavfynLocalBuildServices;
using RemoveSettings = ZavfynRemoveFeatureSettings;

// --- Ways -------------------------------------------------------------------------------------------------------

int EditWays::FollowInPlace() {
  return RunAllIterations();
}

int EditWays::StayInPlace() {
  const EditEffort atOnce(0.5);  // or not at all: half as much at most, where it worked
  return RunAllIterations();
}

int EditWays::EditInZone() {
  // Several ways have the same body and still differ, as other steps ask which one is on:
  // RemoveFeatures sets up the local build for this one.
  return RunAllIterations();
}

int EditWays::TakeFeaturesOff() {
  // A local build from an earlier way has to be left first, or RemoveFeatures would start from its
  // body instead of the whole input.
  if (_Op.EditsZone()) _Op.LeaveLocalBuild();
  return RunAllIterations();
}

int EditWays::TakeNearSideOff() {
  // Plans work on copies of the faces and settings, so what one way changes here does not reach
  // the operator's own settings or the next way.
  return RunAllIterations([](EditTry::Faces&, RemoveSettings& settings) { settings.SetStopsAtWalls(true); });
}

int EditWays::TakeNeighboursOff() {
  return RunAllIterations([this](EditTry::Faces& faces, RemoveSettings& settings) {
    // The ribbons in reach join the faces already chosen for removal, while TakeAllAroundOff below
    // starts from an empty list.
    _Op.CreatePersistentFacesList(_Op.GetRibbonsInReach(), faces);
    settings.SetKeepAllSelectedFeatures(false);
    settings.SetInOnePass(true);
  });
}

int EditWays::TakeAllAroundOff() {
  return RunAllIterations([this](EditTry::Faces& faces, RemoveSettings& settings) {
    faces.RemoveAll();  // edited ribbons stay on
    _Op.CreatePersistentFacesList(_Op.GetRibbonsAround(), faces);
    settings.SetKeepAllSelectedFeatures(false);
    settings.SetInOnePass(true);
  });
}

int EditWays::BuildTogether() {
  return RunAllIterations();
}

// --- The current try --------------------------------------------------------------------------------------------

// Goes on from the preparation of the run before, as if it was done now. False when that leads nowhere new.
bool EditWays::GoOnFromPrepared() {
  // The exchange empties the store, so a preparation is taken up once at most.
  PutBack(std::exchange(_Prepared, {}), std::exchange(_PreparedWay, nullptr));
  EditEffort::Spend(_Now.preparation);
  // Where features came off, the stored bared body is checked against those of the ways before.
  // IsBaredAgain notes it too, so that later ways are compared with it.
  return !_Op._AllowRemoveRedoFeature || LeavesFeatures() || !IsBaredAgain(*_Now.bared);
}

void EditWays::Run(EditWay way) {
  // If the stored preparation belongs to this way, it is put back before the outcome is cleared
  // below. The bared body and the mark that the try is prepared are not reset, so the way can skip
  // its preparation.
  const bool isNew = _PreparedWay != way || GoOnFromPrepared();
  _Way = way;
  _Now.thrown = nullptr;
  _Now.result = nullptr;
  _Now.faults = {};
  _Now.iterations = 0;
  _Now.further = Further::None;
  _Now.facesRemoved.RemoveAll();
  try {
    _Now.status = isNew ? (this->*way)() : 1;
  } catch (const ZavError& error) {
    // An interruption has to reach the caller. Other errors become a failed status, and the
    // exception is kept for whoever wants to throw it again.
    if (error.IsInterruption()) throw;
    _Now.status = 1;
    _Now.thrown = std::current_exception();
  }
  // The operator may still hold a result from earlier, so it is read just after a success.
  _Now.result = _Now.status == 0 ? _Op.GetResultPersistentBody() : nullptr;
}

void EditWays::StartOver() {
  _Way = nullptr;
  _Now = {};
  // The followers are held by the infra and not by _Now. Left there, they would return their
  // features in the next try.
  _Op.GetLiveInfra().CleanFollowersForOperator(_Op.GetNumOperatorId());
}

// A run that has others before it comes to the same result as a first one: the ways have the same order, and none goes
// on with what the values of the run before have led to.
void EditWays::BeginRun() {
  _BaredBefore.clear();
  _HasLookedAhead = false;
  _Prepared = {};
  _PreparedWay = nullptr;
  if (!_Way) return;
  // Just a plain success can be reused. After more than one pass the bared body also lacks
  // features that came off because of the old values, and another value may not need that.
  if (_Now.status != 0 || !_Now.isPrepared || _Now.iterations > 1 || IsOn(&EditWays::BuildTogether)) return StartOver();
  // The old result belongs to the old values. Without it PutBack clears the result of the operator
  // as well.
  _Now.result = nullptr;
  _PreparedWay = _Way;
  _Prepared = Take();
}

static std::unique_ptr<ZavError> CopyOf(const ZavError* message) {
  return message ? message->Clone() : std::unique_ptr<ZavError>();
}

EditTry EditWays::Take() {
  ZavRiloInfra& infra = _Op.GetLiveInfra();
  // The messages are copied, as the infra's own are cleared below. After Take neither they nor the
  // followers of this try can leak into the next one.
  _Now.error = CopyOf(infra.GetLastError()), _Now.errorCells = infra.GetLastErrorCells();
  _Now.warning = CopyOf(infra.GetLastWarning()), _Now.warningCells = infra.GetLastWarningCells();
  _Now.followers = infra.TakeFollowers(_Op.GetNumOperatorId());
  infra.CleanLastError();
  infra.SetLastWarning(std::unique_ptr<ZavError>());
  return std::exchange(_Now, {});
}

void EditWays::PutBack(EditTry&& from, EditWay way) {
  // This has to come first, as it resets _Way and _Now and clears the followers of the present
  // try. Later it would wipe out what is put back.
  StartOver();
  _Way = way;
  _Now = std::move(from);
  ZavRiloInfra& infra = _Op.GetLiveInfra();
  infra.PutFollowersBack(std::move(_Now.followers));
  _Now.followers.clear();
  infra.CleanLastError();
  if (_Now.error) infra.SetLastError(std::move(_Now.error), _Now.errorCells);
  // Set even when it is null, which clears a warning of another try. The error needs the
  // condition, as it is cleared by a call of its own.
  infra.SetLastWarning(std::move(_Now.warning), _Now.warningCells);
  if (_Now.result)
    SetResult(_Now.result);
  else
    _Op.SetPersistentBodyResultAndLastJournalResult(nullptr, nullptr);
}

void EditWays::SetBaredBody(ZavPersistentBody* body, const ZavHoxJournalList* journal) {
  // The later steps take the bared body for granted, so a missing one ends the try here.
  if (!body) ZAV_THROW(InvalidInternalData);
  _Now.bared = body;
  // The list is made once and kept, so the journals of a first removal, of border faces and of
  // further removals go into the same one. Without a journal it stays as it was.
  if (!_Now.removal) _Now.removal = std::make_unique<ZavHoxJournalList>(_Op.GetSoftwareConfiguration());
  if (!journal) return;
  journal->Duplicate(_Now.removal.get());
  _Now.removal->Tass();
}

// Runs a step that may fail without ending the run. What went wrong stays for the caller as the last error.
bool EditWays::Attempt(const std::function<bool()>& step) {
  try {
    return step();
  } catch (const ZavError& error) {
    if (error.IsInterruption()) throw;
    // An error that the step has reported itself is kept, and the one caught is set just where
    // there is none.
    if (!_Op.GetLiveInfra().GetLastError()) _Op.GetLiveInfra().SetLastError(error.Clone());
    return false;
  }
}

// --- From the input to the result -------------------------------------------------------------------------------

int EditWays::RunAllIterations(RemovalPlan plan) {
  // The plan is kept in a member because RemoveFeatures reads it several calls further down. A way
  // without a plan clears the one before.
  _RemovalPlan = std::move(plan);
  int status = 0;
  // The status of a pass that asks for another is dropped, so it may return 1 without failing the
  // run. The loop comes to an end because faces that have been taken off once are not asked for
  // again.
  do status = RunOneIteration();
  while (_Now.further == Further::Asked);
  return status;
}

int EditWays::RunOneIteration() {
  const RunInterruption& stop = _Op._Interruption;
  ZavfynLiveContext& context = _Op.GetLiveContextWithCheck();
  ++_Now.iterations;
  // Both steps belong to a repeated pass: the operator is cleaned, and the deformed features come
  // off the bared body before anything else.
  if (_Now.further == Further::Asked) _Op.CleanForInternalSecondRun();
  if (!_Now.facesToRemove.IsEmpty()) RemoveAgain();
  _Now.edited = nullptr;
  if (stop.IsBestResultRequired(1)) stop.LeaveWithMovingFaces();

  int status = 0;
  // The preparation is skipped in a further pass and in a run that goes on from a stored one. As
  // PrepareInputs looks ahead and is skipped with it, the other branch has to ask for that itself.
  if (!_Now.isPrepared) {
    stop.LeaveAt(7000012);
    if (stop.ForcesOnlyMovingFaces()) stop.LeaveWithMovingFaces();
    status = PrepareEdit();
    context.SetProgress(40);
  } else if (IsHopelessFromTheStart()) {
    return 1;
  }
  // If a further removal failed, nothing is modified. ReturnFeatures then falls back on what the
  // pass before has left.
  if (_Now.further != Further::Failed) {
    // Only the very first pass may ask for a further removal before the edit.
    if (_Now.iterations > 1) _Now.further = Further::None;
    if (status != 0) stop.LeaveAt(7000001);  // that may be why
    if (status == 0) status = Modify();
  }
  if (status != 0) return status;
  context.SetProgress(60);
  _Op._Patterns.UpdateFollowers();
  _Op.GetLiveInfra().InputShapeUpdateInAdvancedStampFollowers(&_Op, _Op.GetNumOperatorId());
  if (!_Op._AllowRemoveRedoFeature) return KeepEdited();
  if (stop.IsAskedAt(7000004)) {
    // With features still to return, the body is no full result. Unless a part may be left, the
    // run ends here instead of giving it out.
    if (HasFeaturesToReturn() && !stop.MayLeavePart()) stop.LeaveWithMovingFaces();
    _Op.SetInterruptLevel(ZavRiloShapeInterruptLevel_StepSkipped);
    stop.ReportAt(7000007);
    return KeepEdited();
  }
  _Op.TreatmentBeforeRedoFeature();
  status = ReturnFeatures();
  // An interruption during the return of the features need not lose the edit: where a part may be
  // left, the body without them becomes the result.
  if (status != 0 && _Op.GetInterruptionRequested() && stop.MayLeavePart()) {
    _Op.SetInterruptLevel(ZavRiloShapeInterruptLevel_StepSkipped);
    return KeepEdited();
  }
  _Op.CheckAfterRedoFeature();
  _Op.TreatmentAfterRedoFeature();
  if (stop.IsAskedAt(7000005)) {
    _Op.SetInterruptLevel(ZavRiloShapeInterruptLevel_StepSkipped);
    stop.ReportAt(7000006);
  }
  return status;
}

bool EditWays::HasFeaturesToReturn() const {
  ZavRiloInfra::Followers followers;
  _Op.GetLiveInfra().GetAllFollowerList(_Op.GetNumOperatorId(), followers);
  return !followers.IsEmpty();
}

// --- First pass -------------------------------------------------------------------------------------------------

int EditWays::PrepareEdit() {
  if (_Now.isPrepared) return 0;
  // The effort is measured so that a later run that reuses this preparation can be charged with
  // the same amount in GoOnFromPrepared.
  const double start = EditEffort::Worked();
  _Now.isPrepared = Attempt([&] {
    if (PrepareInputs() != 0) return false;
    // The first pass is left out just when the operator has no specific work and computes with the
    // reference edition. Otherwise it has to return 0.
    return (!_Op.GetSpecificWorkForChildClass() && _Op.GetComputeWithReferenceEdition()) ||
           _Op.RunFirstPassSpecificPart() == 0;
  });
  _Now.preparation = EditEffort::Worked() - start;
  return _Now.isPrepared ? 0 : 1;
}

bool EditWays::IsHopelessFromTheStart() {
  // The look ahead is made once after BeginRun, by whichever step asks first. Later calls read the
  // faults that are noted in _Now.
  if (!std::exchange(_HasLookedAhead, true)) _Now.faults = EditForesight(_Op).FindFaults();
  return _Now.faults.IsWrong();
}

int EditWays::PrepareInputs() {
  if (_Now.hasInputs) return 0;
  _Op._RemoveFeatureSettings.SetParameters(_Op.GetNumOperatorId(), &_Op.GetLiveContextWithCheck());
  _Op.CreateOptionalDMAgents();
  _Op.FillInTheFacesToModifyWithCellManifoldData();
  _Op.AddIntelligenceFromInputs();
  if (_Now.further == Further::None) {
    _Op.TreatmentToRemoveInternalRibbon();
    _Op.TreatmentBeforeRemoveFeature();
  }

  _Op.CreatePersistentFacesToModify();
  _Op.CreatePersistentEdgesAndVerticesToModify();
  _Op.CheckPatternRebuildLimitation();
  _Op.CheckBeforeRemoveFeature();
  // Asked as soon as the faces to modify are known and before features come off, so that a
  // hopeless edit does not pay for their removal.
  if (IsHopelessFromTheStart()) return 1;
  if (_Op._AllowRemoveRedoFeature && !LeavesFeatures()) {
    if (const int status = RemoveFeatures()) return status;
  } else {
    // The bared body is the input itself here, without a journal. FollowOffsets then does for the
    // offsets what a removal would have done.
    SetBaredBody(_Op.GetInputPersistentBody(), nullptr);
    if (_Op._AllowRemoveRedoFeature) FollowOffsets();
  }
  _Op.ComputeNeedBorderFacesCreation();
  if (_Op._NeedBorderFacesCreation) CreateBorderFaces();
  _Op.CreatePersistentFacesToModify();  // the hooks may have added faces
  _Op.TreatmentAfterRemoveFeature();
  // Set at the very end: when a step before it fails or throws, the next attempt goes through all
  // of them again.
  _Now.hasInputs = true;
  return 0;
}

// Where no feature comes off, nobody else would tell the redo of the walls that the edit touches.
void EditWays::FollowOffsets() {
  if (!_Op.HasDRepOffset()) return;
  ZavRiloInfra& infra = _Op.GetLiveInfra();
  const EditTry::Faces& faces = _Op.GetPersistentFacesToModify();
  // The old ones go first, or a repeated preparation would leave two sets of followers for the
  // same walls.
  infra.CleanOffsetFollowersForOperator(_Op.GetNumOperatorId());
  std::vector<std::unique_ptr<ZavRiloOffsetFollower>> offsets;
  ZavRiloOffsetUtilities::ComputeOffsetFollowersForRemoveFeature(_Op.GetInputPersistentBody(), faces, offsets);
  std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> followers;
  for (auto& offset : offsets) {
    offset->SetNumOperatorIdForFollowers(_Op.GetNumOperatorId());
    offset->SetSelectedPersistentFaces(faces);
    followers.push_back(std::move(offset));
  }
  infra.AddContextualFeatureFollowers(std::move(followers));
}

int EditWays::RemoveFeatures() {
  // In a further pass the removal goes on from the bared body. If that fails the status is still
  // 0, as the failure is told by _Now.further and the result of the pass before can be used.
  if (!_Now.facesToRemove.IsEmpty() && _Now.bared) {
    if (!RemoveFurtherFeatures()) return 0;
  } else {
    if (IsOn(&EditWays::EditInZone)) _Op.PrepareLocalBuild();
    LocalBuild* zone = _Op.EditsZone() ? &_Op.GetLocalBuildServices() : nullptr;
    ZavPersistentBody* from =
        zone && !zone->TakesZoneFromBaredBody() ? zone->GetLocalBuildPBody() : _Op.GetInputPersistentBody();
    ZavPersistentBody* bared = nullptr;
    ZavHoxJournalList journal(_Op.GetSoftwareConfiguration());
    // When the user has interrupted, the removal is left out and takes the same path as one that
    // gave no body.
    if (!_Op._Interruption.IsAskedAt(7000014)) {
      EditTry::Faces faces;
      _Op.ComputePersistentFacesForRemoveFeature(faces);
      RemoveSettings settings = _Op._RemoveFeatureSettings;
      if (_RemovalPlan) _RemovalPlan(faces, settings);
      bared = _Op.GetLiveInfra().RemoveFeature(from, faces, settings, &journal);
    }
    if (!bared) {
      // Without a bared body the way has failed, except for an erasure or a duplicate. These go on
      // from the body as it was, with an empty journal, so that nothing counts as taken off.
      if (!_Op.GetExpectation().removes && !_Op.GetDuplicateMode()) return 1;
      journal.RemoveAll();
      bared = from;
    }
    // Tested before the body is stored, so a way that would repeat an earlier one ends before the
    // costly steps.
    if (IsBaredAgain(*bared)) return 1;
    SetBaredBody(bared, &journal);
    if (_Op.EditsZone() && LocalBuild::GetLevel() == LocalBuild::LevelWithDeclaredZone)
      _Op.StoreAfterRemoveImpactedPFaceListForLocalBuild();
  }
  _Op.ComputeSpecificWorkForChildClass();
  return 0;
}

// What came off before, by another way, leads to the same result again, unless it comes off in one go now.
bool EditWays::IsBaredAgain(const ZavPersistentBody& bared) {
  if (_Op.EditsZone() || _Op.GetExpectation().removes) return false;  // an erased face may close otherwise, by the way
  ZavListPtrZavFace faces;
  ZavListPtrZavVertex vertices;
  ZavRiloInfra::Followers followers;
  bared.GetBody()->GetAllFaces(faces);
  bared.GetBody()->GetAllVertices(vertices);
  _Op.GetLiveInfra().GetAllFollowerList(_Op.GetNumOperatorId(), followers);
  // Two bodies are taken for the same when they have as many faces and followers and the same sum
  // of corners. The sum does not depend on the order of the vertices: (0, 0, 0) and (1, 2, 3) give
  // (1, 2, 3) either way round.
  Bared now{faces.Size(), followers.Size(), {}};
  for (const ZavVertex* vertex : vertices) now.corners += vertex->GetPoint() - ZavMathPoint();
  const bool comesOtherwise =
      IsOn(&EditWays::TakeNeighboursOff) || IsOn(&EditWays::TakeAllAroundOff) || IsOn(&EditWays::BuildTogether);
  const auto isSame = [&](const Bared& before) {
    // The limit is for the squared distance, so the sums may differ by up to 1e-6 in length.
    return before.faces == now.faces && before.followers == now.followers && !comesOtherwise &&
           (before.corners - now.corners).SquareNorm() < 1e-12;
  };
  if (std::any_of(_BaredBefore.begin(), _BaredBefore.end(), isSame)) return true;
  // The test also records the body, so asking twice about the same one answers true the second
  // time. The ways that take things off otherwise do not match earlier ones but are recorded too.
  _BaredBefore.push_back(now);
  return false;
}

// False when the features cannot go: the result of the pass before is then the best there is.
bool EditWays::RemoveFurtherFeatures() {
  ZavHoxJournalList journal(_Op.GetSoftwareConfiguration());
  RemoveSettings settings = _Op._RemoveFeatureSettings;
  settings.SetKeepAllSelectedFeatures(false);
  settings.SetAllowPatternRemoveRedo(false);  // they would return as they were, and close where a step has passed
  ZavPersistentBody* bared = _Op.GetLiveInfra().RemoveFeature(_Now.bared, _Now.facesToRemove, settings, &journal);
  // Noted whether or not the removal succeeds. A failed one would otherwise be asked for again in
  // the next pass.
  _Now.facesRemoved.AppendIfAbsent(_Now.facesToRemove);
  _Now.facesToRemove.RemoveAll();
  if (!bared) {
    _Now.further = Further::Failed;
    ZavHoxOutput::GetOut()
        << "FYN_WARNING, DREP NotUpToDate, unable to Remove set of NotUpToDate Manifolds, return last result\n";
    return false;
  }
  _Now.further = Further::None;
  SetBaredBody(bared, &journal);
  return true;
}

void EditWays::CreateBorderFaces() {
  EditTry::Faces others;
  _Op.ComputeAdditionalPFaceListForCreateBorderFaces(others);
  ZavPersistentBody* bordered =
      _Op.GetLiveInfra().CreateBorderFaces(_Now.bared, _Op.GetNumOperatorId(), _Op.GetPersistentFacesToModify(), others,
                                           _Op._BorderFacesSkinBody, &_Op.GetLiveContextWithCheck());
  // The bared body without border faces stays in use when none could be made.
  if (!bordered) return;
  ZavHoxJournalList cells(_Op.GetSoftwareConfiguration()), manifolds(_Op.GetSoftwareConfiguration());
  ZavPersistentCellInfra& infra = *_Op.GetPersistentCellInfra();
  infra.FillHoxJournal(bordered, &cells, {_Now.bared});
  // The journal of manifolds is derived from that of the cells, which has to be filled first. Just
  // the derived one is stored with the new bared body.
  infra.CreateJournalOfCellManifoldsFromJournalOfCells(&cells, {_Now.bared}, bordered, &manifolds);
  SetBaredBody(bordered, &manifolds);
}

// --- The operator's own modification ----------------------------------------------------------------------------

int EditWays::Modify() {
  const RunInterruption& stop = _Op._Interruption;
  // An operator without work of its own passes the bared body on, so edited and bared are then the
  // same body. KeepEdited has to make a copy because of that.
  if (!_Op.GetSpecificWorkForChildClass()) {
    _Op.CleanInputParams();
    stop.LeaveAt(7000015);
    if (stop.IsBestResultRequired(2)) stop.LeaveWithMovingFaces();
    _Now.edited = _Now.bared;
    return 0;
  }
  stop.LeaveAt(7000001);
  if (stop.ForcesOnlyMovingFaces() || stop.IsBestResultRequired(2)) stop.LeaveWithMovingFaces();
  // The bodies to sew are gathered while the operator runs, so those of an earlier pass have to go
  // before it.
  _Op._PersistentBodiesToSewOnResult.RemoveAll();
  const int status = _Op.RunAllPassZavRiloShapeOperator();
  stop.LeaveAt(7000002);
  if (status != 0) return status;
  if (!_Op._PersistentBodiesToSewOnResult.IsEmpty()) {
    _Now.edited = _Op.RunSewListOfPBodies();
    if (!_Now.edited) return 1;  // else the body would come out as it was, and pass for the result
  }
  // The border faces were a help for the modification and come out after the sewing, before the
  // body is offered as the best result.
  if (_Op._NeedBorderFacesCreation && _Now.edited)
    _Now.edited = _Op.GetLiveInfra().RemoveBorderFaces(_Now.edited, _Op.GetInputPersistentBodies(),
                                                       _Op.GetNumOperatorId(), &_Op.GetLiveContextWithCheck());
  _Op.GetLiveContextWithCheck().SetBestResultPersistentBody(_Now.edited, nullptr);
  return 0;
}

// --- Features that the edit deformed ----------------------------------------------------------------------------

void EditWays::AskForFurtherRemoval(const EditTry::Faces& faces) {
  // Asking twice for the same faces would go on for ever.
  const EditTry::Faces further = faces.Difference(_Now.facesRemoved);
  // With A and B deformed, A removed before and B already on the list, nothing new is left and no
  // further pass is asked for.
  if (LeavesFeatures() || further.Difference(_Now.facesToRemove).IsEmpty()) return;
  _Now.facesToRemove.AppendIfAbsent(further);
  _Op._AllowRemoveRedoFeature = true;
  _Now.further = Further::Asked;
  ZavHoxOutput::GetOut() << "FYN_WARNING, DREP NotUpToDate, We need to remove " << faces.Size()
                         << " PersistentFaces; \n";
}

void EditWays::AskForDeformedFeatures(const ZavListPtrZavDeclarativeManifold& deformed,
                                      const ZavListPtrZavPersistentBody& bodies) {
  if (deformed.IsEmpty() || LeavesFeatures() || _Op.GetDeclarativeApplication() == ZavDRepBehavior::Defeaturing) return;

  // What the edit changes on purpose, and what grew out of it, is no reason to start over.
  ZavPersistentCellInfra& infra = *_Op.GetPersistentCellInfra();
  const EditTry::Faces meant = _Op.GetPersistentFacesMeant();
  ZavListPtrZavPersistentCell grown;
  infra.GetPersistentCellsCreatedFrom(meant, grown);

  EditTry::Faces further;
  ZavListPtrZavDeclarativeManifold toRemove;
  for (ZavDeclarativeManifold* feature : deformed) {
    ZavListPtrZavFace faces;
    feature->GetFaces(faces);
    EditTry::Faces own;
    for (ZavPersistentBody* body : bodies) infra.GetListOfPersistentFacesInContainer(faces, body, own);
    own.Remove(meant);
    // Runs from the end because RemoveAt moves the entries behind it, and going forward would skip
    // one after each removal.
    for (int i = own.Size(); i > 0; --i)
      if (grown.Contains(own[i])) own.RemoveAt(i);
    if (own.IsEmpty()) continue;
    further.AppendIfAbsent(own);
    toRemove.AppendIfAbsent(feature);
  }
  // Unlike in AskForFurtherRemoval, a single face that was removed before stops the whole request,
  // also for the features that are new in it.
  if (further.IsEmpty() || !further.Intersection(_Now.facesRemoved).IsEmpty()) return;

  ZavHoxOutput& output = ZavHoxOutput::GetOut();
  output << "FYN_WARNING, DREP NotUpToDate, We need to remove " << toRemove.Size() << " DeclarativeManifold : ";
  for (int i = 1; i <= toRemove.Size(); ++i) output << (i > 1 ? ", " : "") << toRemove[i]->GetTag();
  output << "\n";
  // Faces left from an earlier request are dropped, but those asked for in this same pass are kept
  // and joined.
  if (_Now.further != Further::Asked) _Now.facesToRemove.RemoveAll();
  _Now.facesToRemove.AppendIfAbsent(further);
  _Now.further = Further::Asked;
  infra.CleanInputDataCarrier(&_Op);
}

// --- Return of the features -------------------------------------------------------------------------------------

// Fillets and chamfers that return bring no face to its place, and their order may take long to find.
bool EditWays::HaveFacesArrived() const {
  ZavRiloInfra& infra = _Op.GetLiveInfra();
  ZavRiloInfra::Followers followers;
  infra.GetAllFollowerList(_Op.GetNumOperatorId(), followers);
  // An empty list also passes this test, so it is asked for separately below. With followers of
  // another kind the faces may still get to their places later, and nothing is judged yet.
  const bool onlyRibbons =
      std::all_of(followers.begin(), followers.end(), [](auto* follower) { return follower->GetAsBoneFollower(); });
  if (followers.IsEmpty() || !onlyRibbons || _Op.EditsZone()) return true;
  return EditJudge(_Op, *_Now.edited).HaveFacesArrived();
}

// What cannot be finished stays as it is.
static ZavPersistentBody* WithRoundsFinished(ZavPersistentBody* body, const ZavPersistentBody* input,
                                             ZavRiloInfra& infra) {
  if (!input || !input->GetBody() || !body->GetBody()) return body;
  ZavHoxJournalList journal(infra.GetSoftwareConfiguration());
  const ZavTopData data(infra.GetSoftwareConfiguration(), &journal);
  ZavTopFinishRounds finish(infra.GetFactory(), &data, body->GetBody(), input->GetBody());
  try {
    ZavPersistentBody* finished = infra.RunTopOperatorRethrowingError(&finish, {body});
    return finished ? finished : body;
  } catch (const ZavError& error) {
    if (error.IsInterruption()) throw;
    return body;
  }
}

int EditWays::ReturnFeatures() {
  // A further removal that failed leaves the results of the pass before it.
  if (_Now.further == Further::Failed) {
    _Now.further = Further::None;
    // A complete result of the pass before is preferred and needs no second redo. If there is just
    // an edited body, the features return on that one below.
    if (_Now.completeBefore) {
      _Now.complete = std::exchange(_Now.completeBefore, nullptr);
      return KeepComplete();
    }
    _Now.edited = std::exchange(_Now.editedBefore, nullptr);
  }
  _Now.editedBefore = _Now.completeBefore = nullptr;
  if (!_Now.edited) return 1;

  if (_Now.further == Further::None && !DescribeEdited()) return 1;
  // The edited body is kept as the one to fall back on, should the further removal fail. The 1
  // does not end the run, as RunAllIterations looks at the request.
  if (_Now.further == Further::Asked) {
    _Now.editedBefore = _Now.edited;
    return 1;
  }

  // Checked before the redo, which would be wasted on a body whose faces are not where they
  // belong.
  if (!HaveFacesArrived()) {
    ZavTopOpInError error("TopOpIntBadTopology");
    error.AddReason(ZavRefusal::DoesNotArrive);
    _Op.GetLiveInfra().SetLastError(error.Clone());
    return 1;
  }

  const ZavRiloShapeRunOptions* options = _Op.GetRunOptions();
  ZavListPtrZavPersistentBody inputs;
  _Op.GetLocalInputPersistentBodyList(inputs);
  if (_Op.EditsZone() && LocalBuild::GetLevel() == LocalBuild::LevelWithPlainPreviews && options &&
      !options->IsLastRun()) {
    _Now.complete = _Now.edited;  // previews can do without
  } else {
    const LocalBuild::SilentChecks silent(_Op.EditsZone() ? &_Op.GetLocalBuildServices() : nullptr);
    _Now.complete = _Op.GetLiveInfra().RedoFeature(_Now.edited, _Op.GetNumOperatorId(), inputs, {}, _Op.GetRunOptions(),
                                                   nullptr, &_Op.GetLiveContextWithCheck());
    if (_Op.EditsZone() && _Op.GetLiveInfra().GetLastWarning()) return 1;  // on the whole body features may come back
  }
  if (_Op.SomePatternToRedo()) _Op._Interruption.LeaveAt(7000008);
  if (!_Now.complete || _Op.GetInterruptionRequested()) return 1;
  _Now.complete = WithRoundsFinished(_Now.complete, _Op.GetInputPersistentBody(), _Op.GetLiveInfra());
  _Op.RepeatOnOtherInstances(_Now.complete);
  if (!_Now.complete) return 1;
  _Op.RunCreatePattern(_Now.complete);
  // When the redo gave back the same body, DescribeEdited has given it its features already.
  if (_Now.complete != _Now.edited && !Describe(_Now.complete, inputs)) return 1;
  if (_Now.further == Further::Asked) {
    _Now.completeBefore = _Now.complete;
    return 1;
  }
  return KeepComplete();
}

bool EditWays::DescribeEdited() {
  return Attempt([&] {
    _Op.RunCreatePattern(_Now.edited);
    // The caller gets a body of its own, also when nothing changed.
    if (_Op.GetInputPersistentBodies().Contains(_Now.edited))
      _Now.edited = _Op.GetLiveInfra().CreatePersistentBodyWithSameCells(_Now.edited);
    ZavListPtrZavPersistentBody origins;
    _Op.GetInputPersistentBodiesForResultBeforeRedoFeature(origins);
    if (!Describe(_Now.edited, origins)) return false;
    const Expectation expected = _Op.GetExpectation();
    // After a failed removal nothing further is asked for. Ribbons that have lost their ground
    // matter for a change of size too, but those that hang over or stand in the way just where
    // faces move.
    if (_Now.further != Further::Failed && !LeavesFeatures() && (expected.MovesFaces() || expected.resizes)) {
      const EditJudge judge(_Op, *_Now.edited);
      ZavListPtrZavDeclarativeManifold deformed = judge.GetRibbonsWithoutGround();
      if (expected.MovesFaces()) {
        deformed.AppendIfAbsent(judge.GetHangingRibbons());
        deformed.AppendIfAbsent(judge.GetRibbonsInTheWay());
      }
      AskForDeformedFeatures(deformed, {_Op.GetInputPersistentBody()});
    }
    return true;
  });
}

// Gives a body its features from those of its origins. Features that the edit has deformed may make the run start over.
bool EditWays::Describe(ZavPersistentBody*& body, const ZavListPtrZavPersistentBody& origins) {
  if (!body || !body->GetBody()) return false;
  const bool wanted =
      _Op.GetDirectEditingMode() || std::any_of(origins.begin(), origins.end(), [](const ZavPersistentBody* origin) {
        return origin->GetBody() && origin->GetBody()->GetLiveBody();
      });
  // A body needs features just in direct editing or when one of its origins has them. One that is
  // live already is left alone, so a second call does no harm.
  if (!wanted || body->GetBody()->GetLiveBody()) return true;
  ZavRiloInfra::ManifoldCreation how;
  how.references = origins;
  for (const auto& agent : _Op._OptionalDMAgents) how.extraAgents.Append(agent.get());
  ZavMathTransformation move;
  if (_Op.IsFullDomainMove(move) && origins.Contains(_Op.GetInputPersistentBody())) how.transformation = &move;
  ZavListPtrZavDeclarativeManifold notUpToDate;
  // The creation reports through this list which features no longer fit their faces, and these are
  // what may start another pass.
  how.notUpToDate = &notUpToDate;
  if (_Op.GetLiveInfra().CreateManifolds(body, nullptr, &_Op.GetLiveContextWithCheck(), how) == E_FAIL) return false;
  AskForDeformedFeatures(notUpToDate, origins);
  return true;
}

int EditWays::KeepComplete() {
  if (!_Op.JoinWithRest(_Now.complete)) return 1;
  SetResult(_Now.complete);
  if (_Op.GetLiveBodyHox() && _Op.GetLiveInfra().IsPersistentBodyAlreadyLive(_Now.complete)) {
    EditedReferences references(_Op);
    references.RunEditIsoPattern();
    references.RunEditDRepOffset();
    references.CompleteOffsets();
  }
  // The edited body is just a step on the way once the features are back. It is removed unless it
  // is the result itself or has to serve the next runs.
  if (_Now.edited != _Now.complete && !_Op.IsBodyToBeKeptForNextRuns(_Now.edited))
    _Op.GetPersistentCellInfra()->RemoveBody(_Now.edited);
  _Op.GetLiveContextWithCheck().SetBestResultPersistentBody(_Now.complete, _Op.GetJournalForLastResult());
  return 0;
}

// The result of a run that does not put features back.
int EditWays::KeepEdited() {
  _Op.RepeatOnOtherInstances(_Now.edited);
  // Callers may remove what they get; the next run starts from the bared body again.
  if (_Now.edited && _Now.edited == _Now.bared && _Now.edited != _Op.GetInputPersistentBody())
    _Now.edited = _Op.GetLiveInfra().CreatePersistentBodyWithSameCells(_Now.edited);
  if (!_Now.edited || !DescribeEdited() || !_Op.JoinWithRest(_Now.edited)) return 1;
  // DescribeEdited may have asked for another pass. This result is final, so the request is
  // dropped and the loop in RunAllIterations ends.
  _Now.further = Further::None;
  SetResult(_Now.edited);
  if (_Op.GetLiveBodyHox()) EditedReferences(_Op).CompleteOffsets();
  return 0;
}

// With what became of the inputs' cells on the whole way.
void EditWays::SetResult(ZavPersistentBody* result) {
  ZavListPtrZavPersistentBody inputs;
  _Op.GetLocalInputPersistentBodyList(inputs);
  auto cells = std::make_unique<ZavHoxJournalList>(_Op.GetSoftwareConfiguration());
  _Op.GetPersistentCellInfra()->FillHoxJournal(result, cells.get(), inputs);
  // The operator takes over the journal: release gives up the pointer without deleting the list.
  _Op.SetPersistentBodyResultAndLastJournalResult(result, cells.release());
}
