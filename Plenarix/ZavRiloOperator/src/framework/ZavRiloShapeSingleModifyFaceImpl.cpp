/*
 * Prepares the edit of picked faces, edges and vertices of a body: it finds their persistent
 * counterparts, refuses picks in certain patterns and walls, sews new skins on and can limit the
 * work to a zone. Sewing starts from the input body after features were removed, a removal that
 * _Ways drives. Whether a zone is edited is answered by EditsZone from _LocalBuild and
 * _LocalBuildServices, and GetBodyToEdit, GetLocalInputPersistentBodyList and JoinWithRest follow
 * that answer. DeclareRunAsLocal sets such a zone up, LeaveLocalBuild gives it up, and
 * JoinWithRest puts its result back into the whole body.
 */
#include "ZavRiloShapeSingleModifyFaceImpl.h"

#include "EditedReferences.h"
#include "SkinSewing.h"
#include "ZavCellManifoldPatternNavigator.h"
#include "ZavDRepNavigator.h"
#include "ZavError.h"
#include "ZavHoxOutput.h"
#include "ZavHoxnull.h"
#include "ZavRiloInfra.h"
#include "ZavRiloShapeSelectFaces.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynLocalBuildServices.h"
#include "ZavfynPatternRefFollower.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynSingleModifyFaceContext.h"
#include "ZavfynTrace.h"

// --- Construction -----------------------------------------------------------------------------------------------

ZavRiloShapeSingleModifyFaceImpl::ZavRiloShapeSingleModifyFaceImpl(ZavGeoFactory* factory,
                                                                   const ZavListPtrZavBody& bodies,
                                                                   ZavSoftwareConfiguration* configuration)
    : ZavRiloShapeExtTopOperator(factory, bodies, configuration),
      _SingleModifyContext(std::make_unique<ZavfynSingleModifyFaceContext>(*GetInputBodyWithCheck(), this)),
      _Patterns(*this, *_SingleModifyContext) {}

// Works on persistent bodies in an infra that the caller supplies. As in the other constructor,
// _Patterns is given the object behind _SingleModifyContext, and members are initialised in the
// order of their declaration, so the context has to be declared first.
ZavRiloShapeSingleModifyFaceImpl::ZavRiloShapeSingleModifyFaceImpl(ZavGeoFactory* factory,
                                                                   const ZavListPtrZavPersistentBody& bodies,
                                                                   ZavSoftwareConfiguration* configuration,
                                                                   ZavRiloInfra& infra)
    : ZavRiloShapeExtTopOperator(factory, bodies, configuration, infra),
      _SingleModifyContext(std::make_unique<ZavfynSingleModifyFaceContext>(*GetInputBodyWithCheck(), this)),
      _Patterns(*this, *_SingleModifyContext) {}

ZavRiloShapeSingleModifyFaceImpl::~ZavRiloShapeSingleModifyFaceImpl() {
  // Followers are filed in the live infra under the operator's number, so they have to be taken
  // out while that number still means this operator.
  if (IsLiveInfra()) GetLiveInfra().CleanFollowersForOperator(GetNumOperatorId());
  // The result is the caller's; what was made on the way to it goes.
  for (ZavPersistentBody* body : {GetInputPersistentBodyAfterRemove(), GetResultBeforeRedoFeature()})
    if (body && body != GetResultPersistentBody() && body != GetResultAfterRedoFeature() &&
        !GetInputPersistentBodies().Contains(body))
      GetPersistentCellInfra()->RemoveBody(body);
}

// Takes ownership of the agent and keeps at most one for each priority. With priorities 1 and 2
// present, a new agent of priority 2 replaces the old one and goes to the end. The list is not
// sorted by priority. Null changes nothing.
void ZavRiloShapeSingleModifyFaceImpl::SetOptionalDMAgent(std::unique_ptr<ZavDeclarativeManifoldAgent> agent) {
  if (!agent) return;
  std::erase_if(_OptionalDMAgents, [&](const auto& each) { return each->GetPriority() == agent->GetPriority(); });
  _OptionalDMAgents.push_back(std::move(agent));
}

// For callers that cannot go on without a live context: they get an exception where GetLiveContext
// gives null.
ZavfynLiveContext& ZavRiloShapeSingleModifyFaceImpl::GetLiveContextWithCheck() const {
  ZavfynLiveContext* context = GetLiveContext();
  if (!context) ZAV_THROW(InvalidInternalData);
  return *context;
}

// --- Selection --------------------------------------------------------------------------------------------------

void ZavRiloShapeSingleModifyFaceImpl::CreatePersistentFacesList(const ZavListPtrZavFace& faces,
                                                                 ZavListPtrZavPersistentFace& persistentFaces) const {
  for (ZavPersistentBody* input : GetInputPersistentBodies())
    GetPersistentCellInfra()->GetListOfPersistentFacesInContainer(faces, input, persistentFaces);
  // Inputs are searched one after another, so a face could be found more than once. The clean-up
  // covers the whole list, including what the caller had in it before.
  persistentFaces.RemoveDuplicates();
}

void ZavRiloShapeSingleModifyFaceImpl::CreatePersistentFacesToModify() {
  _PersistentFacesToModify.RemoveAll();
  CreatePersistentFacesList(GetFacesToModify(), _PersistentFacesToModify);
}

void ZavRiloShapeSingleModifyFaceImpl::CreatePersistentEdgesAndVerticesToModify() {
  // Both lists are emptied first, so a second call replaces the earlier selection instead of
  // adding to it.
  _PersistentEdgesToModify.RemoveAll();
  _PersistentVerticesToModify.RemoveAll();
  ZavPersistentCellInfra& infra = *GetPersistentCellInfra();
  for (ZavPersistentBody* input : GetInputPersistentBodies()) {
    infra.GetListOfPersistentEdgesInContainer(GetInputEdgesToModify(), input, _PersistentEdgesToModify);
    // A persistent vertex is made for a vertex together with its body, hence the test for the
    // input that contains it. A vertex found in none of the inputs is left out.
    for (ZavVertex* vertex : GetInputVerticesToModify())
      if (input->Contains(vertex))
        _PersistentVerticesToModify.AppendIfAbsent(infra.CreatePersistentVertex(vertex, input));
  }
  _PersistentEdgesToModify.RemoveDuplicates();
}

// Replaces the faces by all that run on smoothly from them. With groups, one face at a time is the
// seed: of A, B and C, where A touches B and D smoothly, the first pass gives {A, B, D} and the
// second starts from C. Without groups all faces are seeds at once and a single pass does.
void ZavRiloShapeSingleModifyFaceImpl::FillInInputFaceListWithTangency(ZavListPtrZavFace& faces,
                                                                       std::vector<ZavListPtrZavFace>* groups) {
  if (!_TangencyPropagationOnInputFaces || faces.IsEmpty()) return;
  constexpr auto Tangent = ZavRiloShapeSelectFacePropagateMode::Tangent;
  ZavListPtrZavFace rest = faces;
  faces.RemoveAll();
  while (!rest.IsEmpty()) {
    ZavListPtrZavFace smooth;
    const ZavListPtrZavFace seeds = groups ? ZavListPtrZavFace{rest[1]} : rest;
    // Only E_FAIL stops the work; other codes are accepted with the faces that were found.
    if (ZavRiloShapeSelectFaces(GetInputBody(), seeds, Tangent, smooth) == E_FAIL) ZAV_THROW(InvalidInternalData);
    faces.AppendIfAbsent(smooth);
    if (groups) groups->push_back(smooth);
    rest.Remove(smooth);
    // The seeds go even if the search did not return them, otherwise the loop might never end.
    rest.Remove(seeds);
  }
}

void ZavRiloShapeSingleModifyFaceImpl::AddIntelligenceFromInputs() {
  if (!GetInputBody() || !GetFacesToModify().IsEmpty() || !GetInputFacesToModify().IsEmpty()) return;
  int lowest = 0, highest = 0;
  ZavfynBodyUtil::GetBodyDimensions(GetInputBody(), lowest, highest);
  // With no faces picked and nothing in the body of dimension 2 or more, there are no faces from
  // which features could be removed, so removal and redo are switched off.
  if (highest < 2) _AllowRemoveRedoFeature = false;
}

void ZavRiloShapeSingleModifyFaceImpl::ComputeSpecificWorkForChildClass() {
  if (!GetComputeWithReferenceEdition()) return;
  ZavListPtrZavFace faces;
  ZavListPtrZavEdge edges;
  GetPersistentCellInfra()->GetListOfPersistentFacesRepresentation(_PersistentFacesToModify,
                                                                   GetInputPersistentBodyAfterRemove(), faces);
  GetPersistentCellInfra()->GetListOfPersistentEdgesRepresentation(_PersistentEdgesToModify,
                                                                   GetInputPersistentBodyAfterRemove(), edges);
  // There is work only if a picked face or edge is still represented in the body after the
  // removal. Picked vertices do not count here.
  SetSpecificWorkForChildClass(!faces.IsEmpty() || !edges.IsEmpty());
}

// --- Patterns and offsets ---------------------------------------------------------------------------------------

void ZavRiloShapeSingleModifyFaceImpl::ComputeTouchedAreaData(const ZavCellManifoldPatternNavigator& pattern,
                                                              ZavListPtrZavCell& cells, std::vector<short>& instances) {
  // Faces outside the pattern have a negative instance and are skipped. Picks in instances 2, -1
  // and 2 give two cells but the single instance 2, as each number is listed once.
  for (ZavFace* face : GetFacesToModify()) {
    const short instance = pattern.GetInstanceOf(face);
    if (instance < 0) continue;
    cells.AppendIfAbsent(face);
    if (std::find(instances.begin(), instances.end(), instance) == instances.end()) instances.push_back(instance);
  }
}

void ZavRiloShapeSingleModifyFaceImpl::CheckPatternRebuildLimitation() {
  const ZavBody *body = GetInputBodyWithCheck(), *fixed = GetFixedBodyForRebuildLimitation();
  // The test for a live body has to stay ahead of the navigator, which is built on it.
  if (GetFYNProjectLevel(55) == 0 || _InADuplicatedOperator || !body->GetLiveBody()) return;
  // The limitation concerns surfaces only: it is enough that the input, or a fixed body if there
  // is one, is not surfacic to let the edit pass.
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
  // The faces as the caller gave them are tested, not the list from GetFacesToModify.
  RefuseOnOffsets(ZavListPtrZavCell(GetInputFacesToModify()));
}

// What lies between the sides of a wall, as the rim of its opening and holes through it, has nothing that could follow.
void ZavRiloShapeSingleModifyFaceImpl::RefuseOnOffsets(const ZavListPtrZavCell& cells) const {
  for (const auto& wall : ZavDRepNavigator(GetLiveBodyHox()).GetCellManifoldOffsetNavigators())
    for (ZavCell* cell : cells) {
      // Belonging to the wall is not enough for a refusal. The cell must also be given a skin
      // number of 0 or more; one that keeps -1 lies between the sides.
      short skin = -1;
      if (!wall->BelongsToOffsetGroup(cell, &skin) || skin < 0) continue;
      // The error is stored with its cell before the throw, so that the refusal points at this
      // cell and not at the selection as a whole.
      GetPersistentCellInfra()->SetLastError("TopOpInDirectEditOpeInvalidPattern_ERR_8430", {cell});
      ZAV_THROW(InvalidInternalData);
    }
}

void ZavRiloShapeSingleModifyFaceImpl::UpdatePatternFollower() {
  EditedReferences(*this).UpdatePatternFollower();
}

// --- Bodies on the way ------------------------------------------------------------------------------------------

bool ZavRiloShapeSingleModifyFaceImpl::GetInputPersistentBodiesForResultBeforeRedoFeature(
    ZavListPtrZavPersistentBody& bodies) const {
  // The list is filled in every case. The return value tells whether it rests on a body from which
  // features were removed, so false still leaves usable inputs.
  GetLocalInputPersistentBodyList(bodies);
  if (GetBodyToEdit() != GetInputPersistentBodyAfterRemove())
    return true;  // the zone was bared before it was taken out
  ZavPersistentBody* first = GetInputPersistentBody();
  if (!GetInputPersistentBodyAfterRemove() || first == GetInputPersistentBodyAfterRemove()) return false;
  // The bared body takes the place of the first input, while the other inputs stay.
  bodies.Remove(first);
  bodies.AppendIfAbsent(GetInputPersistentBodyAfterRemove());
  return true;
}

// Adds the bodies that must be kept between runs: the bared body, those of a local build, those of
// the pattern followers and of the followers filed under this operator, and last those of the base
// class. Nothing already in the list is taken out by this method itself.
void ZavRiloShapeSingleModifyFaceImpl::GetPersistentBodiesNecessaryForNextRun(
    ZavListPtrZavPersistentBody& bodies) const {
  if (GetInputPersistentBodyAfterRemove()) bodies.AppendIfAbsent(GetInputPersistentBodyAfterRemove());
  if (IsLocalBuild() && _LocalBuildServices) _LocalBuildServices->GetPersistentBodiesNecessaryForNextRun(bodies);
  for (ZavfynPatternRefFollower& each :
       ZavfynInputs<ZavfynPatternRefFollower>(_SingleModifyContext->GetPatternFollowers()))
    each.GetPersistentBodiesNecessaryForNextRun(bodies);
  GetLiveInfra().GetPersistentBodiesFromFollowersForOperator(GetNumOperatorId(), bodies);
  ZavRiloShapeExtTopOperator::GetPersistentBodiesNecessaryForNextRun(bodies);
}

void ZavRiloShapeSingleModifyFaceImpl::CleanResultForMultiRun() {
  _Ways.Now().edited = _Ways.Now().complete = nullptr;
  // While the local build counts as done, GetLocalInputPersistentBodyList gives the ordinary
  // inputs. The reset lets the next run start from the zone again.
  if (_LocalBuildServices) _LocalBuildServices->ResetLocalBuildDone();
  ZavRiloShapeExtTopOperator::CleanResultForMultiRun();
}

void ZavRiloShapeSingleModifyFaceImpl::RunWithoutFeaturesForBestResult() {
  // If no features were removed, the input itself serves as the bared body, so the steps below
  // always have one to start from.
  if (!GetInputPersistentBodyAfterRemove()) SetInputPersistentBodyAfterRemove(GetInputPersistentBody(), nullptr);
  // A result that exists before the redo of features is used again; only without one is a run
  // needed. If that run fails, the interrupt level says that there is no best result.
  if (!GetResultBeforeRedoFeature() && RunAllPassZavRiloShapeOperator() != 0)
    return SetInterruptLevel(ZavRiloShapeInterruptLevel_NoBestResult);
  GetLiveContextWithCheck().SetBestResultPersistentBody(GetResultBeforeRedoFeature(), nullptr);
  SetInterruptLevel(ZavRiloShapeInterruptLevel_AllMovingFaces);
}

// --- New skins --------------------------------------------------------------------------------------------------

int ZavRiloShapeSingleModifyFaceImpl::AppendPersistentBodyToSewOnResult(ZavPersistentBody* skin) {
  // Another skin makes an earlier result out of date, so it may no longer be offered. This happens
  // for a null skin as well.
  SetAllowPreviousBodyResult(false);
  // Null is stored too and reported by the return value 1. RunSewListOfPBodies later refuses the
  // whole list if it contains one.
  _PersistentBodiesToSewOnResult.Append(skin);
  return skin ? 0 : 1;
}

// Sews one given skin in place of the given faces. The stored list of skins is neither read nor
// changed.
ZavPersistentBody* ZavRiloShapeSingleModifyFaceImpl::RunPreProSewBody(const ZavListPtrZavFace& faces,
                                                                      ZavPersistentBody* skin) {
  ZavListPtrZavPersistentFace toReplace;
  CreatePersistentFacesList(faces, toReplace);
  return SkinSewing(GetInputPersistentBodyAfterRemove(), *_SingleModifyContext).RunFlexTrimSew(skin, toReplace);
}

ZavPersistentBody* ZavRiloShapeSingleModifyFaceImpl::RunSewListOfPBodies() {
  Bodies& skins = _PersistentBodiesToSewOnResult;
  if (skins.IsEmpty()) return nullptr;
  // One missing skin stops the sewing of all, since a result without it would lack a part that was
  // asked for.
  if (skins.Contains(nullptr)) return ZavHoxnull(), nullptr;
  const ZavListPtrZavFace beyond =
      AllowMirrorBodySewing() ? SkinSewing::AppendMirrorImages(skins, *_SingleModifyContext) : ZavListPtrZavFace();
  if (!beyond.IsEmpty()) {  // they are bared too
    CreatePersistentFacesList(beyond, _Ways.Now().facesToRemove);
    // This has to come before the sewing object is made, because the removal can change the body
    // that GetInputPersistentBodyAfterRemove returns.
    _Ways.RemoveFeatures();
  }
  SkinSewing sewing(GetInputPersistentBodyAfterRemove(), *_SingleModifyContext);
  sewing.SetForceReplaceFace(_ForceReplaceFaceForSewing);
  return sewing.Run(skins, _PersistentFacesToModify);
}

// --- Local build ------------------------------------------------------------------------------------------------

ZavfynLocalBuildServices& ZavRiloShapeSingleModifyFaceImpl::GetLocalBuildServices() {
  // Made on first use and then kept, so the zone survives from call to call. Making it needs a
  // live context and throws without one.
  if (!_LocalBuildServices)
    _LocalBuildServices =
        std::make_unique<ZavfynLocalBuildServices>(GetInputPersistentBody(), &GetLiveContextWithCheck());
  return *_LocalBuildServices;
}

// Without faces only the status changes and the zone stays as it is. With faces, the zone is
// replaced by their representation in the input body and the removal is done again for it.
void ZavRiloShapeSingleModifyFaceImpl::DeclareRunAsLocal(const ZavListPtrZavPersistentFace* faces) {
  if (faces) {
    // After an earlier run its state belongs to another zone or to the whole body, so everything
    // starts over. This also sets the status to global, which is why it is set to local only at
    // the end.
    if (GetNumberOfRun() > 0) LeaveLocalBuild();
    ZavListPtrZavFace zone;
    GetPersistentCellInfra()->GetListOfPersistentFacesRepresentation(*faces, GetInputPersistentBody(), zone);
    if (zone.IsEmpty()) return;  // it lies on other domains
    GetLocalBuildServices().ClearLocalFaces();
    GetLocalBuildServices().AddLocalFaces(zone);
    _Ways.RemoveAgain();
  }
  _LocalBuild = ZavfynLocalBuildStatus_Local;
}

bool ZavRiloShapeSingleModifyFaceImpl::EditsZone() const {
  if (!_LocalBuildServices || !IsLocalBuild() || ZavfynLocalBuildServices::GetLevel() == 0) return false;
  // A zone cut from the input exists at once. One that is taken from the bared body counts only
  // when the local build is activated and its body can be had.
  if (!_LocalBuildServices->TakesZoneFromBaredBody()) return true;
  return IsActivatedLocalBuild() && _LocalBuildServices->GetLocalBuildPBody(GetInputPersistentBodyAfterRemove());
}

ZavPersistentBody* ZavRiloShapeSingleModifyFaceImpl::GetBodyToEdit() const {
  // A zone that does not come from the bared body is not returned here; in that case the bared
  // body is the answer.
  return EditsZone() && _LocalBuildServices->TakesZoneFromBaredBody()
             ? _LocalBuildServices->GetLocalBuildPBody(GetInputPersistentBodyAfterRemove())
             : GetInputPersistentBodyAfterRemove();
}

// Faces of the input that the removal changed, and those that it took away.
void ZavRiloShapeSingleModifyFaceImpl::StoreAfterRemoveImpactedPFaceListForLocalBuild() {
  // Reads the removal journal, so the removal must have run and the services must exist. An entry
  // from F1 to a new face marks F1 as changed, one from F2 to nothing marks F2 as deleted. A
  // manifold stands for all its faces.
  ZavListPtrZavFace changed, deleted;
  for (const ZavHoxJournalItem* item = GetRemoveFeatureLiveJournal()->Next(nullptr); item;
       item = GetRemoveFeatureLiveJournal()->Next(item))
    for (ZavGeometry* first : item->GetFirstObjs()) {
      const ZavCellManifold* manifold = ZavCast<ZavCellManifold>(first);
      ZavListPtrZavFace& faces = item->GetLastObjs().IsEmpty() ? deleted : changed;
      if (manifold) manifold->GetFaces(faces);
      if (ZavFace* face = ZavCast<ZavFace>(first)) faces.Append(face);
    }
  _LocalBuildServices->AddAfterRemoveDeletedFaces(deleted);
  // A face that appears in both lists counts as deleted only.
  _LocalBuildServices->AddAfterRemoveImpactedFaces(changed.Difference(deleted));
}

void ZavRiloShapeSingleModifyFaceImpl::GetLocalInputPersistentBodyList(ZavListPtrZavPersistentBody& bodies) const {
  // The zone is the only input until the local build is done. After that the base class supplies
  // the usual ones.
  if (EditsZone() && !_LocalBuildServices->IsLocalBuildDone())
    bodies = {_LocalBuildServices->GetLocalBuildPBody(GetInputPersistentBodyAfterRemove())};
  else
    ZavRiloShapeExtTopOperator::GetLocalInputPersistentBodyList(bodies);
}

void ZavRiloShapeSingleModifyFaceImpl::LeaveLocalBuild() {
  // The status is set before the ways start over, so that whatever they ask meanwhile is answered
  // for the whole body.
  _LocalBuild = ZavfynLocalBuildStatus_Global;
  _Ways.StartOver();
}

// The edited zone becomes a part of the whole body, unless a preview shall show the zone alone. False when it no longer
// fits.
bool ZavRiloShapeSingleModifyFaceImpl::JoinWithRest(ZavPersistentBody*& result) {
  // With no zone edited the result is already whole and stays untouched; only a missing one gives
  // false.
  if (!EditsZone() || !result) return result != nullptr;
  const int level = ZavfynLocalBuildServices::GetLevel();
  FYNTraceMessage1Run("-- ## LocalBuildAssemble");
  FYNTraceMessage1Run("Local Build Level = " + std::to_string(level));
  // Below this level the zone alone remains the result, and that counts as success.
  if (level < ZavfynLocalBuildServices::FirstLevelThatJoins) return true;
  std::unique_ptr<ZavHoxJournalList> journal;
  // The caller's pointer is overwritten and is null when the join fails, so the zone can no longer
  // be reached through it. The journal of the join ends with this method.
  result = GetLocalBuildServices().CreateGlobalResult(result, journal);
  return result != nullptr;
}
