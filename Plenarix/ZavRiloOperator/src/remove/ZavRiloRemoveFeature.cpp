/*
 * Takes selected features off a body, one kind after the other, until nothing that has to go is
 * left. A run gathers groups and single features; then, unless all goes in one pass, RunPasses
 * lets ChooseNextPass pick a set, RemovePass take it off, and moves on to the new body. A pass
 * without result is widened with what holds it, or postponed until another one succeeds. Lists
 * that name manifolds are valid for one body, so forced types, heavy and sensitive manifolds and
 * parameter images must be followed whenever the current body changes. A failed run rolls the
 * parameter images back.
 */
#include "ZavRiloRemoveFeature.h"

#include <algorithm>

#include "TopologicalBasic.h"
#include "ZavDRepBehavior.h"
#include "ZavDraftGroupRecognizerOpe.h"
#include "ZavError.h"
#include "ZavJexSpecInfra.h"
#include "ZavLiveBody.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloBoneUtilities.h"
#include "ZavRiloInfra.h"
#include "ZavRiloRemoveDraftOpe.h"
#include "ZavRiloRemoveGroupOpe.h"
#include "ZavRiloRemoveSpecificRibbonsOpe.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavTopOpIntError.h"
#include "ZavfynLiveContext.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynTrace.h"
#include "ZavfynUtilDebug.h"

using Kind = ZavRiloFeatureKind;

// --- Construction -----------------------------------------------------------------------------------------------

ZavRiloRemoveFeature::ZavRiloRemoveFeature(ZavGeoFactory* factory, ZavBody* body, const ZavListPtrZavFace& faces,
                                           ZavSoftwareConfiguration* configuration,
                                           const ZavfynRemoveFeatureSettings& settings)
    : ZavRiloRemoveRedoOperator(factory, body, configuration), settings(settings) {
  KeepSelection(faces);
}

ZavRiloRemoveFeature::ZavRiloRemoveFeature(const ZavTopData& data, ZavPersistentBody* body,
                                           const ZavListPtrZavPersistentFace& faces, ZavRiloInfra& infra,
                                           const ZavfynRemoveFeatureSettings& settings)
    : ZavRiloRemoveRedoOperator(data, body, infra), settings(settings) {
  ZavListPtrZavFace selected;
  // KeepSelection works on live faces, so the persistent ones are first translated to their
  // representation on the input body.
  infra.GetListOfPersistentFacesRepresentation(faces, GetInputPersistentBodyWithCheck(), selected);
  KeepSelection(selected);
}

ZavRiloRemoveFeature::ZavRiloRemoveFeature(const ZavTopData& data, ZavPersistentBody* body,
                                           const ZavListPtrZavManifold& features, ZavRiloInfra& infra,
                                           const ZavfynRemoveFeatureSettings& settings)
    : ZavRiloRemoveRedoOperator(data, body, infra), settings(settings) {
  ZavListPtrZavFace selected;
  ZavRiloShapeUtilities::GetFaces(features, selected);
  KeepSelection(selected);
  // The features themselves are kept beside their faces, single ones apart from groups. The
  // constructors that start from faces do not fill these two lists.
  ZavRiloShapeUtilities::SortManifolds(features, _AskedFeatures, _AskedGroups);
}

ZavRiloRemoveFeature::~ZavRiloRemoveFeature() = default;

// Needs the base class set up, as it asks the infrastructure and the input body. Nulls go before
// the persistent faces are looked up, so those come from the cleaned list. Morvanex mode is only
// switched on here; settings that already ask for it keep it.
void ZavRiloRemoveFeature::KeepSelection(const ZavListPtrZavFace& faces) {
  _SelectedFaces = faces;
  _SelectedFaces.RemoveNulls();
  GetPersistentCellInfra()->GetListOfPersistentFacesInContainer(_SelectedFaces, GetInputPersistentBodyWithCheck(),
                                                                _PersistentFaces);
  if (GetLiveInfra().IsMorvanexMode()) settings.SetMorvanexMode(true);
}

// --- Run --------------------------------------------------------------------------------------------------------

int ZavRiloRemoveFeature::GetDRepApplication() const {
  const ZavDRepBehavior* behavior = GetLiveInfra().GetDRepBehavior();
  return behavior ? behavior->GetDeclarativeApplication() : ZavDRepBehavior::None;
}

bool ZavRiloRemoveFeature::IsInterruptedAt(int checkpoint) const {
  return GetPersistentContext()->IsInterrupted(false, checkpoint, "ZavRiloRemoveFeature");
}

int ZavRiloRemoveFeature::RunPersistentOperator() {
  // Result data may also come from outside, and that pointer must survive. Only the object made by
  // this operator is let go, so that the null test at the end of the run makes a fresh one.
  if (_OwnResultData && resultData == _OwnResultData.get()) resultData = nullptr;  // of the run before
  _Followers.clear();
  _ForceTypes.clear();
  _HeavyManifolds.RemoveAll();
  _RemovedFaces.RemoveAll();
  _EditNoRemoveRedoPattern = false;
  _NbManifoldPasses = _NbFilletPasses = 0;
  // Images set by an earlier successful run stay in force; only the record for undoing them is
  // dropped, or a failure now would roll back too far.
  _SecondaryDMs.clear();
  DumpBeforeRun();

  ZavPersistentBody* result = nullptr;
  // Stays false when there is no live body, so such a run ends with 1 like any other failure.
  bool succeeded = false;
  if (GetInputLiveBodyWithCheck()) {
    ZavListPtrZavManifold groups;
    CollectGroupsToRemove(groups);
    groups.Remove(settings.GetNotMandatoryManifoldsToRemove());
    if (ComputeOffsetFollowers() == S_OK) CreateEditedPatternFollowers(groups);
    Features features;
    ComputeManifoldsToRemove(features);
    // Single features are filtered against the groups, so both lists have to be filled by now.
    FilterManifoldsBySimulatingGroups(groups, features);
    ZavListPtrZavManifold toRemove = groups;
    toRemove.Append(features);
    if (GetFYNProjectStatus(84) != 0 || ZavMathDebug::IsEnv("TF_IgnoreDraftManifold", "TRUE"))
      toRemove.Remove(settings.GetIgnoredManifoldsToRemove());
    succeeded = RemovesInOnePass() ? RunSinglePassRemoval(toRemove, result) : RunPasses(toRemove, result);
  }
  if (!succeeded) ForgetSecondaryDMs();
  DumpStatus(succeeded, result);
  GetPersistentContext()->IsInterrupted(true, 7002001, "ZavRiloRemoveFeature");
  if (!succeeded) return 1;

  SetPersistentResultBody(result);
  ZavfynUtilDebug::PutNameOnBody(result->GetBody(), "RF_ouput");
  // In Morvanex mode result data is filled even if the caller supplied none; otherwise only a
  // caller who supplied it gets it.
  if (settings.GetMorvanexMode() && !resultData) {
    _OwnResultData = std::make_unique<ZavRemoveFeatureResultData>();
    resultData = _OwnResultData.get();
  }
  if (resultData)
    resultData->ComputeSuccessAndFailureInputBodyFaces(GetPersistentCellInfra(), GetInputPersistentBody(), result,
                                                       _SelectedFaces);
  return 0;
}

// --- Passes -----------------------------------------------------------------------------------------------------

bool ZavRiloRemoveFeature::RunPasses(ZavListPtrZavManifold remaining, ZavPersistentBody*& result) {
  ZavPersistentBody* current = GetInputPersistentBodyWithCheck();
  ZavListPtrZavManifold postponed;  // could not go; perhaps they can when others are off
  _NbManifoldPasses = 0;
  _NbToRemove = remaining.Size();
  // Each round brings a new body, adds to remaining, or moves the pass to postponed. Say {a, b, c}
  // are left and a fails with nothing to join it: {b, c} remain. When b then goes, a comes back
  // and {c, a} are followed to the new body. An empty list skips the loop, which makes the input
  // body the result and keeps ReportProgress from dividing by zero.
  while (!remaining.IsEmpty()) {
    FYNTraceMessage1Run("RiloRemoveFeature NumPassManifold = " + std::to_string(++_NbManifoldPasses));
    ZavListPtrZavManifold pass;
    const Kind kind = ChooseNextPass(remaining, pass);
    DumpPass(current, remaining, pass);
    _NbWaiting = remaining.Size() - pass.Size();
    // Two outcomes are kept apart: RemovePass returns false when the run was stopped, but true
    // with this pointer still null when merely this pass did not come off.
    ZavPersistentBody* bared = nullptr;
    if (kind == Kind::None || !RemovePass(kind, pass, current, bared))
      return SetErrorsOnUnremovedManifolds(remaining, current), false;
    if (bared) {
      remaining.Remove(pass);
      if (!postponed.IsEmpty()) GetLiveInfra().SetLastError(std::unique_ptr<ZavError>());  // they get another chance
      remaining.Append(postponed);
      postponed.RemoveAll();
      // The postponed ones must have rejoined before this, and current must not have moved yet,
      // because both lists still name manifolds of the old body.
      remaining = ZavPersistentUtilities::FollowManifoldList(remaining, current, bared);
      FollowDataToNewBody(current, bared);
      current = bared;
      ReportProgress(remaining.Size());
    } else if (!ExtendRemainingAfterFailedPass(remaining, pass, postponed, current)) {
      remaining.Remove(pass);
      postponed.Append(pass);
    }
  }
  // With minimum propagation leftovers are accepted, and the result is whatever body was reached,
  // even the input. Otherwise a single leftover fails the whole run.
  if (!postponed.IsEmpty() && !settings.GetMinimumPropagation())
    return SetErrorsOnUnremovedManifolds(postponed, current), false;
  result = current;
  return true;
}

void ZavRiloRemoveFeature::ReportProgress(int left) const {
  // With 8 to remove at the start and 2 left, this gives 100.0 * (8 - 2) / 8 = 75.
  if (!settings.GetSimulationMode()) GetPersistentContext()->SetProgress(100.0 * (_NbToRemove - left) / _NbToRemove);
}

// A chamfer that another one rests on has to wait: where both went at once, no edge would tell where they were.
static void KeepChamfersApart(ZavListPtrZavManifold& pass) {
  ZavListPtrZavManifold apart;
  ZavListPtrZavCellManifold taken, supports, restedOn;
  for (ZavManifold* each : pass) static_cast<ZavDeclarativeManifold*>(each)->GetContextCellManifolds(restedOn);
  // Chamfers that no other one rests on move to the front and so get first choice below. If A
  // rests on B and C stands free, {B, A, C} becomes {A, C, B}: A and C are taken, and B is skipped
  // as a support of A until a later pass.
  std::stable_partition(pass.begin(), pass.end(), [&](ZavManifold* each) {
    return static_cast<ZavDeclarativeManifold*>(each)->GetCellManifolds().Intersection(restedOn).IsEmpty();
  });
  for (ZavManifold* each : pass) {
    const auto* chamfer = static_cast<ZavDeclarativeManifold*>(each);
    ZavListPtrZavCellManifold own;
    chamfer->GetContextCellManifolds(own);
    // Checked both ways: it must not rest on one already taken, nor carry one. The first chamfer
    // meets two empty lists and gets through, so a pass that had members keeps at least one.
    if (!own.Intersection(taken).IsEmpty() || !chamfer->GetCellManifolds().Intersection(supports).IsEmpty()) continue;
    apart.Append(each);
    taken.Append(chamfer->GetCellManifolds());
    supports.Append(own);
  }
  pass = apart;
}

// Chamfers that were there before some rounds, and wait for them: a round runs along their border, or ends on them.
// Those that came later run on over the round's end, which is one of their sides.
static ZavListPtrZavManifold GetRoundedChamfers(const ZavListPtrZavManifold& features) {
  ZavListPtrZavFace rounds;
  for (ZavManifold* each : features)
    if (const auto* fillet = ZavCast<ZavBoneFillet>(each)) fillet->GetFaces(rounds);
  ZavListPtrZavManifold rounded;
  for (ZavManifold* each : features) {
    const auto* chamfer = ZavCast<ZavBoneChamfer>(each);
    if (!chamfer || rounds.IsEmpty()) continue;
    ZavListPtrZavFace strip, onStrip, onRound, sides;
    ZavListPtrZavCellManifold supports, others;
    ZavListPtrZavEdge common;
    chamfer->GetFaces(strip);
    ZavRiloBoneUtilities::GetSupports(chamfer, supports, others);
    supports.Append(others);
    for (const ZavCellManifold* support : supports) support->GetFaces(sides);
    // The three lists run in parallel: entry i holds a shared edge, the chamfer face on it and the
    // round face on it.
    ZavRiloShapeUtilities::GetCommonBoundingEdges(strip, rounds, common, &onStrip, &onRound);
    // Lists count from 1. One edge is enough to call the chamfer older: the round is not among its
    // sides, or meets it smoothly. A round that is a side and meets it in a sharp edge was there
    // first, so that edge does not hold the chamfer back.
    for (int i = 1; i <= common.Size(); ++i)
      if (!sides.Contains(onRound[i]) ||
          TopologicalBasic::GetGlobalSharpness(common[i], onStrip[i], onRound[i]).IsSmooth())
        rounded.AppendIfAbsent(each);
  }
  return rounded;
}

Kind ZavRiloRemoveFeature::ChooseBuiltLast(const ZavListPtrZavManifold& remaining, ZavListPtrZavManifold& pass) const {
  // Not ZavRiloComputeInterFeatureOrder, which refuses to work without a configuration.
  ZavRiloInterFeatureOrderOpe order(GetFactory(), ZavTopData(GetSoftwareConfiguration()), remaining, _ForceTypes);
  if (order.Run() != 0) ZAV_THROW(InvalidInternalData);
  pass = order.GetNextFeatures();
  // The first member stands for the whole pass, as the caller picks one remover for all of it. An
  // empty pass is reported as None, which ends the run.
  return pass.IsEmpty() ? Kind::None : ZavRiloGetFeatureKind(pass[1], _ForceTypes);
}

// Fillets over whose ends others in the pass run on: what stands between the two was built before those.
static void LetOlderRoundsWait(ZavListPtrZavManifold& pass) {
  ZavListPtrZavCellManifold older;
  for (ZavManifold* each : pass)
    if (const auto* fillet = ZavCast<ZavBoneFillet>(each)) older.Append(fillet->GetDefinition().over);
  ZavListPtrZavManifold latest;
  for (ZavManifold* each : pass)
    if (static_cast<ZavDeclarativeManifold*>(each)->GetCellManifolds().Intersection(older).IsEmpty())
      latest.Append(each);
  // Rounds that run over each other in a circle would all have to wait. The pass then stays whole,
  // since an empty one would bring the run no further.
  if (!latest.IsEmpty()) pass = latest;
}

Kind ZavRiloRemoveFeature::ChooseNextPass(const ZavListPtrZavManifold& remaining, ZavListPtrZavManifold& pass) const {
  // Only rounds still in remaining hold a chamfer back. If round F ends on chamfer C, the first
  // pass is chosen without C; once F is off or postponed, C is no longer listed here and gets its
  // turn. When nothing can be chosen without the rounded chamfers, the whole list is asked again
  // below.
  const ZavListPtrZavManifold rounded = GetRoundedChamfers(remaining);
  Kind kind = ChooseBuiltLast(remaining.Difference(rounded), pass);
  if (kind == Kind::Fillet && !rounded.IsEmpty()) LetOlderRoundsWait(pass);
  if (kind == Kind::None) kind = ChooseBuiltLast(remaining, pass);
  // Only chamfers that are to be put back need their edges found again; without followers they can
  // all go together.
  if (kind == Kind::Chamfer && settings.GetFollowersCreation()) KeepChamfersApart(pass);
  LetHeavyOnesWait(pass);
  return kind;
}

void ZavRiloRemoveFeature::LetHeavyOnesWait(ZavListPtrZavManifold& pass) const {
  // Heavy ones give way to lighter ones within the chosen pass only. A pass made of heavy ones
  // alone is left as it is, so it never becomes empty here.
  const ZavListPtrZavManifold light = pass.Difference(_HeavyManifolds);
  if (!light.IsEmpty()) pass = light;
}

// False when the run was stopped. Without a result nothing went.
bool ZavRiloRemoveFeature::RemovePass(Kind kind, const ZavListPtrZavManifold& pass, ZavPersistentBody* body,
                                      ZavPersistentBody*& result) {
  if (kind == Kind::Fillet && IsSequentialRemoval()) {
    Features fillets;
    for (ZavManifold* each : pass) fillets.Append(static_cast<ZavDeclarativeManifold*>(each));
    return PeelsFilletsAsBefore() ? DoSequentialRemoval(fillets, body, result)
                                  : DoSequentialRemoval_V2(fillets, body, result);
  }
  // CreateSpecificRemover passes on the address of this journal, so it has to outlive the remover,
  // which is a temporary of the call further down.
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  // Nobody puts these drafts back, so that the two sides of a wall may stand elsewhere than on their feet.
  const bool findsWalls = kind == Kind::Draft && IsSequentialRemovalByDRep() && !settings.GetFollowersCreation();
  Features drafts;
  ZavRiloShapeUtilities::GetDraftsManifold(pass, drafts);
  const ZavTopData data(GetSoftwareConfiguration());
  if (findsWalls) ZavCreateDraftGroupRecognizerOpe(GetFactory(), &data, body->GetBody(), drafts)->Run();
  // The answer is held back until the draft groups are cleared, so that a stopped run clears them
  // as well. They are cleared on the old body and on the new one, if there is one.
  const bool goesOn = RunSpecificRemover(*CreateSpecificRemover(kind, pass, body, journal), 7002004, result);
  if (findsWalls)
    for (ZavPersistentBody* each : {body, result})
      if (each)
        ZavDraftGroupRecognizerOpe::ClearDraftGroups(GetFactory(), GetSoftwareConfiguration(), each->GetBody(), {});
  return goesOn;
}

std::unique_ptr<ZavRiloRemoveSpecificFeatureOpe> ZavRiloRemoveFeature::CreateSpecificRemover(
    Kind kind, const ZavListPtrZavManifold& pass, ZavPersistentBody* body, ZavHoxJournalList& journal) const {
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  ZavRiloInfra& infra = GetLiveInfra();
  Features features;
  ZavListPtrZavCellManifoldGroup groups;
  ZavRiloShapeUtilities::SortManifolds(pass, features, groups);
  const auto create = [&](auto creator, const auto& members) -> std::unique_ptr<ZavRiloRemoveSpecificFeatureOpe> {
    return creator(infra.GetFactory(), &data, body, members, &infra, settings.GetNumOperatorID());
  };
  std::unique_ptr<ZavRiloRemoveSpecificFeatureOpe> remover;
  // Chamfers, fillets and drafts come off as single features, the other kinds as groups; holes
  // share the remover of extrusions. None gets no remover and ends in the exception below, so
  // callers have to sort it out beforehand.
  switch (kind) {
    case Kind::Chamfer:
      remover = create(ZavCreateRiloRemoveChamferOpe, features);
      break;
    case Kind::Fillet:
      remover = create(ZavCreateRiloRemoveFilletOpe, features);
      break;
    case Kind::Draft:
      remover = create(ZavCreateRiloRemoveDraftOpe, features);
      break;
    case Kind::Pattern:
      remover = create(ZavCreateRiloRemovePatternOpe, groups);
      break;
    case Kind::Hole:
    case Kind::Extrusion:
      remover = create(ZavCreateRiloRemoveExtrusionOpe, groups);
      break;
    case Kind::Logo:
      remover = create(ZavCreateRiloRemoveLogoOpe, groups);
      break;
    case Kind::AdvancedStamp:
      remover = create(ZavCreateRiloRemoveAdvancedStampOpe, groups);
      break;
    case Kind::None:
      break;
  }
  if (!remover) ZAV_THROW(InvalidInternalData);
  // These include the limits that earlier passes left behind, which RunSpecificRemover gathers
  // after each success.
  if (kind == Kind::Fillet) remover->SetPersistentLimitingBodies(limitingBodies);
  remover->SetPartialRemoveAllowed(settings.GetMinimumPropagation());
  remover->SetSimulationMode(settings.GetSimulationMode());
  remover->SetFollowersCreation(settings.GetFollowersCreation());
  return remover;
}

// False when the run was stopped. A remover that gives up leaves no result; why, stands in the infrastructure.
bool ZavRiloRemoveFeature::RunSpecificRemover(ZavRiloRemoveSpecificFeatureOpe& remover, int checkpoint,
                                              ZavPersistentBody*& result) {
  ZavfynPersistentContext* context = GetPersistentContext();
  try {
    GetPersistentCellInfra()->RunSameInfraOperator(&remover, result, context);
  } catch (const ZavError& error) {
    constexpr int SeveralInstances = 8417;  // the user touched more of a pattern than an edit can follow
    // These two errors concern the whole edit, and no other choice of pass would help, so they go
    // up to the caller. Any other error just leaves the pass without result, which lets RunPasses
    // widen or postpone it.
    if (error.GetNumber() == SeveralInstances || error.GetKey() == "TopOpIntNotImplemented") throw;
    result = nullptr;
    // An interruption arrives as an exception too. It is turned into a request on the context, so
    // that the checkpoint below stops the run instead of treating it as a failed pass.
    if (error.IsInterruption()) context->SetInterruptionRequested(true);
  }
  remover.GetPersistentOperatorImpl()->TransfertInterruptionToOtherContext(context);
  if (IsInterruptedAt(checkpoint)) return false;
  remover.GetAllFacesToRemove(_RemovedFaces);
  if (settings.GetSimulationMode()) {
    // A simulated pass gets the remover's own input body as its result, even where the remover
    // gave up. RunPasses then counts it as done and goes on to the next one.
    result = remover.GetInputPersistentBody();
  } else if (result) {
    for (auto& follower : remover.TakeFeatureFollowers()) _Followers.push_back(std::move(follower));
    ZavListPtrZavPersistentBody limits;
    remover.GetPersistentLimitingBodies(limits);
    limitingBodies.AppendIfAbsent(limits);
    InsertJournalForLastResult(remover.GetJournal(), true);
  }
  return true;
}

// A feature may only come off together with what holds it: then that joins the removal, and the pass is tried again.
bool ZavRiloRemoveFeature::ExtendRemainingAfterFailedPass(ZavListPtrZavManifold& remaining,
                                                          const ZavListPtrZavManifold& pass,
                                                          const ZavListPtrZavManifold& postponed,
                                                          ZavPersistentBody* body) {
  Features features, drafts;
  ZavListPtrZavCellManifoldGroup groups;
  ZavRiloShapeUtilities::SortManifolds(pass, features, groups);
  ZavRiloShapeUtilities::GetDraftsManifold(pass, drafts);
  ZavListPtrZavManifold joining;
  for (ZavDeclarativeManifold* feature : features)
    if (ZavRiloGetFeatureKind(feature, _ForceTypes) == Kind::Fillet) {
      // One fillet in the pass is enough to bring in all sensitive manifolds, so the search ends
      // there.
      joining.Append(ZavListPtrZavManifold(sensitiveManifolds));
      break;
    }
  // Ribbons resting on drafts are looked up only as long as the current body is still the input
  // one.
  if (!drafts.IsEmpty() && body == GetInputPersistentBody()) {
    Features resting, heavy;
    GetRibbonsRestingOnDrafts(drafts, resting, heavy);
    joining.Append(ZavListPtrZavManifold(resting));
  }
  ZavListPtrZavCellManifold held, around;
  for (const ZavCellManifoldGroup* group : groups) group->GetAllCellManifolds(held);
  // For groups, the fillets and chamfers next to any of their cells join. Neighbours without a
  // declarative manifold, or of another kind, stay.
  if (!held.IsEmpty()) body->GetBody()->GetLiveBody()->GetCellManifoldsNeighbourhood(held, around);
  for (const ZavCellManifold* each : around) {
    ZavDeclarativeManifold* ribbon = each->GetDeclarativeManifold();
    const Kind kind = ribbon ? ZavRiloGetFeatureKind(ribbon) : Kind::None;
    if (kind == Kind::Fillet || kind == Kind::Chamfer) joining.Append(ribbon);
  }
  const int before = remaining.Size();
  // The pass itself stays in remaining, to be tried again with its new company. If {f} fails and s
  // joins, {f, s} are left; should f fail again, s adds nothing, the answer is false and f is
  // postponed. This growth test is what keeps the retries from going on forever.
  remaining.AppendIfAbsent(joining.Difference(postponed));  // those could not go either
  return remaining.Size() > before;
}

// --- What the operator knows, on the body of the next pass ------------------------------------------------------

void ZavRiloRemoveFeature::FollowDataToNewBody(ZavPersistentBody* from, ZavPersistentBody* to) {
  if (from == to) return;
  for (ZavManifoldForceTypeData& forced : _ForceTypes)
    forced.manifolds = ZavPersistentUtilities::FollowManifoldList(forced.manifolds, from, to);
  // An entry whose manifolds all came off has nothing left to force.
  std::erase_if(_ForceTypes, [](const auto& forced) { return forced.manifolds.IsEmpty(); });
  _HeavyManifolds = ZavPersistentUtilities::FollowDeclarativeManifoldsList(_HeavyManifolds, from, to);
  sensitiveManifolds = ZavPersistentUtilities::FollowDeclarativeManifoldsList(sensitiveManifolds, from, to);
  UpdateParameterSecondaryDMs(from, to);
}

// Edited parameters name features of the first body; whoever asks for one on a later body finds it through its image.
void ZavRiloRemoveFeature::UpdateParameterSecondaryDMs(ZavPersistentBody* from, ZavPersistentBody* to) {
  ZavJexSpecInfra* spec = GetPersistentCellInfra()->GetSpecInfra();
  if (!spec || settings.GetNumOperatorID() == 0) return;
  ZavListPtrZavManifoldParameter parameters;
  spec->GetParameterList(settings.GetNumOperatorID(), parameters);
  Features declarations;
  // Several parameters may share one declaration; it is followed once.
  for (const ZavManifoldParameter* parameter : parameters)
    if (parameter->GetDeclaration()) declarations.AppendIfAbsent(parameter->GetDeclaration());
  const ZavLiveBody& live = *from->GetBody()->GetLiveBody();
  // The key stays the feature of the first body, while its image moves on. If d became d1 on the
  // second body, that body no longer contains d, so d1 is looked up, followed to d2 on the third,
  // and d is mapped to d2.
  for (ZavDeclarativeManifold* declaration : declarations) {
    // An image may be left from an earlier way, which this one begins anew.
    ZavDeclarativeManifold* now = live.Contains(declaration) ? declaration : spec->GetParameterSecondaryDM(declaration);
    if (!now || !live.Contains(now)) continue;  // came off on the way
    for (ZavDeclarativeManifold* image : ZavPersistentUtilities::FollowDeclarativeManifoldsList({now}, from, to)) {
      if (image == declaration) continue;
      // The former image, null if there was none, has to be recorded before the next line
      // overwrites it.
      _SecondaryDMs.emplace_back(declaration, spec->GetParameterSecondaryDM(declaration));
      spec->SetParameterSecondaryDM(declaration, image);
    }
  }
}

// The bodies of a run that failed go, and so do the features on them.
void ZavRiloRemoveFeature::ForgetSecondaryDMs() {
  ZavJexSpecInfra* spec = GetPersistentCellInfra()->GetSpecInfra();
  // Undone from the back, since a declaration may be recorded once per body. With (d, null) and
  // then (d, d1), d first gets d1 back and then loses its image altogether, as before the run.
  // Records exist only where a spec infrastructure was found, so an empty list never touches the
  // pointer.
  for (; !_SecondaryDMs.empty(); _SecondaryDMs.pop_back())
    if (const auto [declaration, before] = _SecondaryDMs.back(); before)
      spec->SetParameterSecondaryDM(declaration, before);
    else
      spec->CleanParameterSecondaryDM(declaration);
}

// --- What is reported -------------------------------------------------------------------------------------------

void ZavRiloRemoveFeature::SetErrorsOnUnremovedManifolds(const ZavListPtrZavManifold& pass,
                                                         ZavPersistentBody* body) const {
  // A simulation or an interrupted run says nothing about what could be removed, so neither leaves
  // an error.
  if (settings.GetSimulationMode() || IsInterruptedAt(7002005)) return;
  Features features;
  ZavListPtrZavCellManifoldGroup groups;
  ZavRiloShapeUtilities::SortManifolds(pass, features, groups);
  const auto report = [&](const char* key, const ZavListPtrZavGeometry& unremoved) {
    ZavListPtrZavCell cells, known;
    ZavRiloShapeUtilities::GetCells(unremoved, cells);
    // The bodies on the way do not outlive the run: callers learn which cells of theirs it was.
    ZavPersistentBody* input = GetInputPersistentBodyWithCheck();
    if (body == input) known = cells;
    for (ZavCell* cell : cells)
      if (body != input) GetLiveInfra().GetCellImages(cell, body, input, known);
    // Decided by the cells found on the current body, not by those traced back: the error is set
    // even if no cell has an image on the input body.
    if (!cells.IsEmpty()) GetLiveInfra().SetLastError(key, known);
  };
  report("TopOpInRemoveFeatureErrorLiveOpe_ERR_8418", features);
  report("TopOpInLivePatternDirectEditOpe_ERR_8444", groups);
}
