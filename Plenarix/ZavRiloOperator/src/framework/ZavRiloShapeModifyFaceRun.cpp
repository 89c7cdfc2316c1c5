// The run of an edit of several domains: parts, an edit of each, and one body of their results.

#include <algorithm>
#include <sstream>

#include "ZavDRepBehavior.h"
#include "ZavError.h"
#include "ZavGivenValues.h"
#include "ZavHoxOutput.h"
#include "ZavMathStream.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeModifyFaceImpl.h"
#include "ZavRiloShapeRunOptions.h"
#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavTopOpInError.h"
#include "ZavVariationalManager.h"
#include "ZavVariationalUtilities.h"
#include "ZavWumBaseServices.h"
#include "ZavfynInputs.h"
#include "ZavfynProjectPilot.h"

// A step runs only while the status is 0, as it builds on the one before: sons need described
// inputs, UnifyBodies needs the outputs of the sons, JudgeBodies the unified results. The journal
// of bodies is written after full success only.
int ZavRiloShapeModifyFaceImpl::RunPersistentOperator() {
  PrepareAndConfigureAllPass();
  CarryInputs();
  CreateSons();
  int status = RunAllPassCommunPart();
  if (status == 0) status = UnifyBodies();
  if (status == 0) status = JudgeBodies();
  if (status == 0) status = RunVariationalBRepUpdate();
  if (status == 0) status = ApplyDRepLabelRequest();
  if (status == 0) CreateVectorialBodyJournal();
  // After an interruption the result reached so far is noted as the best one, whatever the status
  // is.
  if (GetInterruptionRequested())
    GetModifyFaceContext().SetBestResultPersistentBody(GetResultPersistentBody(), GetJournalForLastResult());
  return status;
}

// A switch for tries: edits are mirrored at the planes of the axes where the caller names no other ones.
static void InitMirrorPlaneForTest(ZavWumBaseServices* services) {
  // Planes that are already in the services turn this off, so a second run with the same services
  // does not add the three again.
  if (GetFYNProjectLevel(54) == 0 || !services || !services->GetMirrorPlanes().empty()) return;
  for (const ZavMathVector& normal : {ZavMathVector(1, 0, 0), ZavMathVector(0, 0, 1), ZavMathVector(0, 1, 0)})
    services->AppendMirrorPlane(ZavMathPlane(ZavMathPoint(), normal));
}

void ZavRiloShapeModifyFaceImpl::PrepareAndConfigureAllPass() {
  InitMirrorPlaneForTest(GetWumBaseServices());
  CheckSelectedCells();
  DescribeInputBodies();
  FillInTheFacesToModifyWithCellManifoldData();
  FillSpecificInputDataWithCellManifoldData();
}

// Plain bodies are replaced by copies that know their features and share all cells. What callers read names the bodies
// that they gave.
void ZavRiloShapeModifyFaceImpl::DescribeInputBodies() {
  // Runs twice in a run, from PrepareAndConfigureAllPass and from SearchSingleBodies, so it has to
  // bear repetition. The list is copied first because entries are replaced below, and the last
  // loop compares the new inputs with the old ones.
  const Bodies given = GetInputPersistentBodies();
  // An input that is the plain side of a known pair is replaced by its described copy. Pairs come
  // from the run before, through Serve, or from this run.
  for (int i = 1; i <= given.Size(); ++i)
    for (const auto* known : {&_KnownBodies, &_GivenBodies})
      for (const auto& [described, plain] : *known)
        if (given[i]->GetBody() == plain)
          ReplaceInputPersistentBody(i, GetPersistentCellInfra()->AppendInputBody(described));
  // Pairs that served are not lost: the last loop enters them in _GivenBodies.
  _KnownBodies.clear();
  // Kept for the Serve of a later run, which takes over described bodies only if its own way is
  // the same.
  _WayDescribed = GetWayToDescribe();
  ComputeDRepForInputBodies();
  for (int i = 1; i <= given.Size(); ++i) {
    ZavBody* described = GetInputBody(i);
    // Skips an input that was not replaced and one whose pair is noted already, so a pair is
    // entered once even when this runs again.
    if (GetInputPersistentBody(i) == given[i] || GetGivenBody(described) != described) continue;
    _GivenBodies.emplace_back(described, given[i]->GetBody());
    // As a temporary body of this operator, the copy can later be taken over by the operator of
    // the next run.
    AddTemporaryBody(described);
  }
}

ZavPersistentBody* ZavRiloShapeModifyFaceImpl::GetEditedBody(ZavBody* given) {
  // The way from a body of the caller to the one that is edited, the reverse of GetGivenBody. A
  // body without a pair was not replaced and stands for itself.
  const auto described = std::ranges::find(_GivenBodies, given, [](const auto& each) { return each.second; });
  return GetPersistentCellInfra()->AppendInputBody(described == _GivenBodies.end() ? given : described->first);
}

ZavBody* ZavRiloShapeModifyFaceImpl::GetGivenBody(ZavBody* body) const {
  // Pairs hold the described body first and the plain one second. A body that is in no pair is
  // returned as it is.
  const auto given =
      std::find_if(_GivenBodies.begin(), _GivenBodies.end(), [&](const auto& each) { return each.first == body; });
  return given == _GivenBodies.end() ? body : given->second;
}

void ZavRiloShapeModifyFaceImpl::UpdateRunOptions() {
  // Reaches the sons that exist at the moment of the call, so CreateSons calls it after they have
  // been attached.
  for (const Part* part : _Parts)
    if (part->op) part->op->SetRunOptions(GetRunOptions());
}

// --- Parts and their sons ---------------------------------------------------------------------------------------

void ZavRiloShapeModifyFaceImpl::CreateSons() {
  // Has to come before the search for parts: whether one son edits all domains decides there if
  // bodies are split.
  auto forAll = CreateTheAllDomainsOperator();
  _EditsAllDomainsAtOnce = forAll != nullptr;
  SearchSingleBodies();
  if (forAll)
    AppendInteface(std::move(forAll), GetSingleInputPBodyWithLiveCheck(1));
  else
    CreateSingleOperators();
  // Every part must have been registered by now, even if without a son, before options and
  // progress are shared out.
  CheckListsAreParallel();
  UpdateRunOptions();
  TransfertProgessBar();
}

std::unique_ptr<ZavRiloShapeOperator> ZavRiloShapeModifyFaceImpl::CreateTheAllDomainsOperator() {
  // One son for all domains needs a single input body, and either the tries of level 56 on a body
  // of several domains or a variational level. A body of 3 domains qualifies at level 56; two
  // bodies do not, whatever the levels.
  const bool triesAll = GetFYNProjectLevel(56) != 0 && IsSeveralDomains();
  if ((!triesAll && GetVariationalLevel() == 0) || !IsOnlyOneInputBody()) return nullptr;
  return CreateTheAllDomainsOperatorSpecificPart(CreateTopDataForSon());
}

void ZavRiloShapeModifyFaceImpl::SearchSingleBodies() {
  DescribeInputBodies();
  CreateAllBodyFollowers();
  // These are pointers to parts that the followers hold, so they are gathered anew once the
  // followers have been chosen and cut.
  _Parts.clear();
  for (ZavfynBodyFollower* follower : GetFollowers()) {
    const bool splits = _SplitInDomains && !_EditsAllDomainsAtOnce;
    follower->CutPersistBodyToOneDomainBodyList_V2(splits, !EditsVolumesOneByOne());
    // When whole bodies are asked for and no part has a touchGroup, the body is cut again without
    // splitting. The parts are gathered after this, so _Parts sees the final cut.
    if (splits && _AskedForWholeBodies && std::ranges::none_of(follower->GetParts(), &Part::touchGroup))
      follower->CutPersistBodyToOneDomainBodyList_V2(false, true);
    for (Part& part : follower->GetParts()) _Parts.push_back(&part);
  }
}

void ZavRiloShapeModifyFaceImpl::CreateAllBodyFollowers() {
  Bodies followed;  // others, of an earlier selection, are left
  const auto follow = [&](ZavPersistentBody* body) {
    followed.Append(body);
    // Fetched anew for each body, since the call before may have added a follower. A body that has
    // one keeps it; a null body gets none.
    const std::vector<ZavfynBodyFollower*> followers = GetFollowers();
    const auto follows = [&](const ZavfynBodyFollower* each) { return each->GetInputPersistentBody() == body; };
    if (body && std::none_of(followers.begin(), followers.end(), follows))
      new ZavfynBodyFollower(body, &GetModifyFaceContext());  // the context's chain owns it
  };
  follow(GetInputPersistentBodyForFirstBodyFollower());
  ZavListPtrZavBody others;
  for (const OtherBody& other : _OtherBodies) others.AppendIfAbsent(other.body);
  AddInputBodyFromVariationalImpactList(others);
  // Followers are compared by persistent body, so the described copy has to be looked up here, not
  // the body that the caller gave.
  for (ZavBody* other : others) follow(GetEditedBody(other));
  // A follower left from an earlier selection would add its parts and its result to this run.
  ZavDropInputs(ZavfynInputs<ZavfynBodyFollower>(GetModifyFaceContext().GetBodyFollowers()),
                [&](const ZavfynBodyFollower& each) { return !followed.Contains(each.GetInputPersistentBody()); });
}

// Each son has the same share.
void ZavRiloShapeModifyFaceImpl::TransfertProgessBar() {
  // Shares go by parts, not by sons: of 4 parts the second covers 25 to 50, and the range of a
  // part without a son is not handed out. Without parts the loop does not run.
  const double share = 100.0 / GetNbSingleInputPBodies();
  for (int i = 1; i <= GetNbSingleInputPBodies(); ++i)
    if (const ZavRiloShapeOperator* son = GetSingleOperator(i))
      son->GetPersistentOperatorImpl()->GetPersistentContext()->SetProgressCallback(
          GetModifyFaceContext().CreateAChildProgressBar((i - 1) * share, i * share));
}

void ZavRiloShapeModifyFaceImpl::CheckListsAreParallel() const {
  // AppendInteface sets the mark, also for a null son. It therefore tells a part left without an
  // operator on purpose from one that was forgotten.
  if (std::all_of(_Parts.begin(), _Parts.end(), [](const Part* part) { return part->isRegistered; })) return;
  ZavHoxOutput::GetOut()
      << "ERROR in ZavRiloShapeModifyFaceImpl : InputBody list and operator list are not parallel.\n";
  ZAV_THROW(InvalidInternalData);
}

// --- Their edits ------------------------------------------------------------------------------------------------

int ZavRiloShapeModifyFaceImpl::RunAllPassCommunPart() {
  // A status other than 0 ends the run before any son has started.
  if (const int status = RunAllPassSpecificPart()) return status;
  // When the best result is asked for, the remaining sons still run after an interruption.
  const bool goOn = GetRunOptions() && GetRunOptions()->IsBestResultAsked();
  for (Part* part : _Parts) {
    if (GetInterruptionRequested() && !goOn) break;
    // A part without a son passes through unchanged. A son with an infrastructure of its own needs
    // the detour over a plain body, the others share this one. A failed son leaves a null output
    // while the status stays 0, so the steps that follow must reckon with null.
    part->output = !part->op                                            ? part->input
                   : part->op->GetPersistentOperatorImpl()->OwnsInfra() ? RunOneLiveRunnerOpe(*part)
                                                                        : RunOneSingleOpe(*part->op);
  }
  return 0;
}

ZavPersistentBody* ZavRiloShapeModifyFaceImpl::RunOneSingleOpe(ZavRiloShapeOperator& son) {
  ZavPersistentBody* result = nullptr;
  const int status = GetPersistentCellInfra()->RunSameInfraOperator(&son, result, GetPersistentContext());
  if (const ZavRiloShapeExtTopOperator* implementation = son.GetLiveImplementation()) {
    // What the son learned about interruptions is passed up even if it failed, because the loop
    // over the parts asks this operator whether to stop.
    SetInterruptLevel(implementation->GetInterruptLevel());
    implementation->TransfertInterruptionToOtherContext(GetPersistentContext());
    // Passed up in one direction only: a single son that refuses the previous result withdraws it
    // for the whole edit, and a later son cannot allow it again.
    if (!implementation->GetAllowPreviousBodyResult()) SetAllowPreviousBodyResult(false);
  }
  return status == 0 ? result : nullptr;
}

// A son with an infrastructure of its own, like a runner, works on the part as a plain body.
ZavPersistentBody* ZavRiloShapeModifyFaceImpl::RunOneLiveRunnerOpe(const Part& part) {
  part.op->SetPreviewMode(GetPreviewMode());
  ZavPersistentBody* result = GetPersistentCellInfra()->RunTopOperator(part.op.get(), {part.input});
  // The error belongs to the son, so a clone of it goes to the common infrastructure, and only if
  // there is no result.
  if (const ZavError* reason = result ? nullptr : part.op->GetLastError())
    GetPersistentCellInfra()->SetLastError(reason->Clone(), part.op->GetLastErrorCells());
  SetInterruptLevel(static_cast<ZavRiloShapeInterruptLevel>(part.op->GetInterruptLevel()));
  // A result that cannot be described from its input counts as none.
  return GetModifyFaceContext().Describe(result, {part.input}) ? result : nullptr;
}

// --- Runs in a zone only ----------------------------------------------------------------------------------------

std::vector<ZavRiloShapeSingleModifyFaceImpl*> ZavRiloShapeModifyFaceImpl::GetSons() const {
  std::vector<ZavRiloShapeSingleModifyFaceImpl*> sons;
  // Parts without a son, and sons of another kind such as runners, are left out, so the indices do
  // not match those of _Parts.
  for (const Part* part : _Parts)
    if (ZavRiloShapeExtTopOperator* son = part->op ? part->op->GetLiveImplementation() : nullptr)
      if (auto* modifies = son->CastToZavRiloShapeSingleModifyFaceImpl()) sons.push_back(modifies);
  return sons;
}

bool ZavRiloShapeModifyFaceImpl::ThisRunIsLocal() const {
  const auto sons = GetSons();
  // One local son is enough; without sons the run does not count as local.
  return std::any_of(sons.begin(), sons.end(), [](const auto* son) { return son->ThisRunIsLocal(); });
}

void ZavRiloShapeModifyFaceImpl::DeclareRunAsLocal(const ZavListPtrZavPersistentFace* faces) {
  // Set even without faces: an empty zone means a local run that names no faces, while no zone
  // means that the run is not declared local.
  _DeclaredZone.emplace();
  if (faces)
    GetPersistentCellInfra()->GetListOfPersistentFacesRepresentation(*faces, GetInputPersistentBody(), *_DeclaredZone);
  // Sons that exist are told at once. Those created later learn it from _DeclaredZone when
  // AppendInteface attaches them.
  for (ZavRiloShapeSingleModifyFaceImpl* son : GetSons()) son->DeclareRunAsLocal(faces);
}

void ZavRiloShapeModifyFaceImpl::UnDeclareRunAsLocal() {
  // Without this, sons attached later would still be declared local.
  _DeclaredZone.reset();
  for (ZavRiloShapeSingleModifyFaceImpl* son : GetSons()) son->UnDeclareRunAsLocal();
}

void ZavRiloShapeModifyFaceImpl::Serve(ZavRiloShapeExtTopOperator& request, ZavRiloShapeExtTopOperator* runBefore) {
  ZavRiloShapeExtVectorialOperator::Serve(request, runBefore);
  // The cast is not checked, so the request has to be of this class; the same goes for runBefore.
  const auto& asked = static_cast<const ZavRiloShapeModifyFaceImpl&>(request);
  _DeclaredZone = asked._DeclaredZone;
  _GivenBodies = asked._GivenBodies;  // for questions before the run; they stay the request's
  if (!_GivenBodies.empty()) {
    // Once copies stand in for bodies, the vectorial inputs are set anew from those of the
    // request, after the old results are gone.
    ZavListPtrZavBody inputs;
    asked.GetBodyInputs(inputs);
    CleanVectorialResults();
    AddVectorialBodyInputs(inputs);
  }
  auto* before = static_cast<ZavRiloShapeModifyFaceImpl*>(runBefore);
  // Descriptions are reused only if neither run mirrors and both describe in the same way;
  // otherwise the bodies are described from scratch.
  if (!before || HasWumMirror() || before->HasWumMirror() || GetWayToDescribe() != before->_WayDescribed) return;
  for (const auto& known : before->_GivenBodies)
    if (TakeTemporaryBody(known.first, *before)) _KnownBodies.push_back(known);
}

// While this stays the same, a plain body need not be described again. Beyond mirrors it depends on other bodies.
std::string ZavRiloShapeModifyFaceImpl::GetWayToDescribe() const {
  // The spaces keep neighbouring numbers apart: without them 1 and 23 would read the same as 12
  // and 3.
  std::ostringstream way;
  way << GetDeclarativeApplication() << ' ' << GetDeclarativeContext() << ' ' << GetDeclarativeOriginModeler() << ' '
      << GetFYNProjectLevel(22) << ' ';
  if (GetSoftwareConfiguration()) way << GetSoftwareConfiguration()->Stream();
  return way.str();
}

void ZavRiloShapeModifyFaceImpl::DeclareZoneOf(ZavRiloShapeSingleModifyFaceImpl& son) const {
  // Without a declared zone the son is left as it is, which differs from declaring it local with a
  // null list.
  if (!_DeclaredZone) return;
  ZavListPtrZavPersistentFace zone;
  // The reverse of what DeclareRunAsLocal stored: the zone is turned back into persistent faces of
  // the present input. If that finds none, the son gets null, just as if the caller had named no
  // faces.
  GetPersistentCellInfra()->GetListOfPersistentFacesInContainer(*_DeclaredZone, GetInputPersistentBody(), zone);
  son.DeclareRunAsLocal(zone.IsEmpty() ? nullptr : &zone);
}

// --- One body for each input ------------------------------------------------------------------------------------

int ZavRiloShapeModifyFaceImpl::UnifyBodies() {
  Bodies inputs, outputs, removed;
  // Inputs and outputs stay parallel, so a part without a result enters a null output instead of
  // being left out.
  for (const Part* part : _Parts) {
    inputs.Append(part->input);
    outputs.Append(part->output);
  }
  // Asked once over the parts of all followers, before the first of them unifies, since every
  // follower is given the same list.
  GetPersistentBodiesToRemove(inputs, outputs, removed);
  for (ZavfynBodyFollower* follower : GetFollowers())
    if (const int status = follower->Unify(removed)) return status;
  return MergeUnifyResults();
}

// What volumes came to together: each son has judged the one that it edited.
int ZavRiloShapeModifyFaceImpl::JudgeBodies() {
  // The run of a larger edit leaves this judgement out.
  if (IsSonRun()) return 0;
  for (const ZavfynBodyFollower* follower : GetFollowers()) {
    ZavPersistentBody *before = follower->GetInputPersistentBody(), *after = follower->GetUnifyResult();
    // Skipped are followers without a result and bodies for which GetNbCells(3) gives 0 or 1,
    // where nothing could come together.
    if (!after || before->GetBody()->GetNbCells(3) < 2) continue;
    const ChangeReport change(*before, *after);
    const ZavReason fault = GetExpectation().FindFaultOfVolumes(change);
    if (fault.IsNone()) continue;
    ZavTopOpInError error("TopOpIntBadTopology");
    error.AddReason(fault);
    GetPersistentCellInfra()->SetLastError(error.Clone(), {});
    // The first fault ends the run: result and journal are both withdrawn, so the caller finds the
    // error and no body beside it.
    SetPersistentBodyResultAndLastJournalResult(nullptr, nullptr);
    return 1;
  }
  return 0;
}

// Callers get a body for each of theirs; a larger edit goes on with a single one.
int ZavRiloShapeModifyFaceImpl::MergeUnifyResults() {
  Bodies results;
  // Followers without a result are left out, so the count below is that of real results.
  for (const ZavfynBodyFollower* follower : GetFollowers())
    if (follower->GetUnifyResult()) results.Append(follower->GetUnifyResult());
  // One result is taken as it is. With none, or with several outside a larger edit, the single
  // result is null and the status is still 0; CreateVectorialBodyJournal then tells which body
  // came from which.
  if (results.Size() < 2 || !IsSonRun()) {
    SetResultWithJournal(results.Size() == 1 ? results[1] : nullptr);
    return 0;
  }
  ZavPersistentBody* merged = GetPersistentCellInfra()->CreateNewPersistentBodyByMergingPersistentBodyList(results);
  // The merged body has to be described from the bodies it was made of, or the step fails before
  // it is set as the result.
  if (!GetModifyFaceContext().Describe(merged, results)) return 1;
  SetResultWithJournal(merged);
  return 0;
}

// Without a single result, the journal tells of the cells of all of them.
void ZavRiloShapeModifyFaceImpl::SetResultWithJournal(ZavPersistentBody* result) {
  const ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
  auto cells = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
  Bodies inputs;
  // With a single result the journal is filled once, against all inputs, after the loop. Without
  // one it is filled here, follower by follower, each result against its own input.
  for (const ZavfynBodyFollower* follower : GetFollowers()) {
    inputs.Append(follower->GetInputPersistentBody());
    if (!result) infra.FillHoxJournal(follower->GetUnifyResult(), cells.get(), {follower->GetInputPersistentBody()});
  }
  // Added before the journal of a single result is filled, so that its cells can be traced to
  // these sources too.
  GetFurtherSourcesOfResult(inputs);
  if (result) infra.FillHoxJournal(result, cells.get(), inputs);
  for (const ZavfynBodyFollower* follower : GetFollowers()) follower->ReportLeftOut(*cells);
  // The journal is held by the unique pointer until here; release hands it over, so it must not be
  // used afterwards.
  SetPersistentBodyResultAndLastJournalResult(result, cells.release());
}

// Direct edits do without: they say themselves what moves.
int ZavRiloShapeModifyFaceImpl::GetVariationalLevel() const {
  const int application = GetDeclarativeApplication();
  const bool isDirect = application == ZavDRepBehavior::DirectEditing || application == ZavDRepBehavior::Defeaturing;
  // Gives 1 only if level 51 is set and the application is neither of the two direct ones. It also
  // decides whether one son edits all domains.
  return GetFYNProjectLevel(51) != 0 && !isDirect ? 1 : 0;
}

// The single operators have taken along all that has to follow: the manager knows of nothing else.
int ZavRiloShapeModifyFaceImpl::RunVariationalBRepUpdate() {
  // Not being asked for counts as success, so the run goes on.
  if (GetVariationalLevel() == 0) return 0;
  // Declared before the manager, which gets its address, so it is destroyed after it.
  const ZavTopData data(GetSoftwareConfiguration());
  const auto manager = ZavCreateVariationalManager(GetFactory(), &data);
  // A manager that could not be created is a failure, unlike the level of 0 above.
  return manager ? manager->Run() : 1;
}

void ZavRiloShapeModifyFaceImpl::CreateVectorialBodyJournal() {
  ZavHoxJournalList bodies(GetSoftwareConfiguration());
  ReportFurtherBodies(bodies);
  for (const ZavfynBodyFollower* follower : GetFollowers()) {
    if (!follower->GetUnifyResult()) continue;
    // Callers know the bodies that they gave, not the described copies, so the input is translated
    // back before it is reported.
    ZavBody *input = GetGivenBody(follower->GetInputPersistentBody()->GetBody()),
            *result = follower->GetUnifyResult()->GetBody();
    // A body that was only read is still there afterwards, so its result counts as created from
    // it; otherwise the result takes its place.
    bodies.Report(OnlyReads(input) ? ZavJournal_Creation : ZavJournal_Modification, {input}, {result});
  }
  // An empty journal is not set, so what is there stays as it is.
  if (!bodies.IsEmpty()) SetVectorialBodyJournal(&bodies);
}

void ZavRiloShapeModifyFaceImpl::ResetUnifyBodies() {
  // The followers themselves and their parts stay for the next run; only what they were unified to
  // is forgotten.
  for (ZavfynBodyFollower* follower : GetFollowers()) follower->ResetUnifyResult();
}
