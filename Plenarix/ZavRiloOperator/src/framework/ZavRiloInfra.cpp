#include "ZavRiloInfra.h"

#include <algorithm>

#include "ZavDRepBehavior.h"
#include "ZavJexAdvancedStampFollower.h"
#include "ZavJexAdvancedStampUtilities.h"
#include "ZavLiveBody.h"
#include "ZavLiveBodyChecker.h"
#include "ZavPersistentCellCellFollower.h"
#include "ZavRibbonsReorderTracker.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloBorderFacesFollower.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavSubdivisionRecognizer.h"
#include "ZavTopTools.h"

ZavRiloInfra::ZavRiloInfra(ZavGeoFactory& factory, ZavSoftwareConfiguration* configuration)
    : ZavPersistentCellInfra(&factory, configuration) {
  _Structures.fillet.CreateRibbonsReorderTracker(configuration);
}

ZavRiloInfra::ZavRiloInfra(const ZavRiloInfra& sharingCells) : ZavPersistentCellInfra(sharingCells) {
  _Structures.fillet.CreateRibbonsReorderTracker(GetSoftwareConfiguration());
}

ZavRiloInfra::~ZavRiloInfra() = default;

std::unique_ptr<ZavPersistentCellInfra> ZavRiloInfra::CloneWithSamePersistentCellFactory() {
  return std::unique_ptr<ZavRiloInfra>(new ZavRiloInfra(*this));
}

// --- Bodies -----------------------------------------------------------------------------------------------------

ZavPersistentBody* ZavRiloInfra::AppendInputBody(ZavBody* body, ZavRiloPersistentCellInformer* informer,
                                                 bool checkLiveBody) {
  if (!body || !ZavTopTools::IsAHoxExactTopology(body)) return nullptr;
  ZavPersistentBody* input = ZavPersistentCellInfra::AppendInputBody(body, informer, checkLiveBody);
  AddTypesForDRepOffset(input);
  return input;
}

bool ZavRiloInfra::AppendInputPersistentBody(ZavPersistentBody* body) {
  if (!IsPersistentBodyAlreadyLive(body)) return false;
  AddTypesForDRepOffset(body);
  return ZavPersistentCellInfra::AppendInputPersistentBody(body);
}

void ZavRiloInfra::RemoveBody(ZavPersistentBody*& body, bool alsoInputs) {
  if (!body) return;
  // Its persistent body may live on, but no agent will describe it any more.
  std::erase_if(_Agents, [&](const auto& agent) {
    const ZavPersistentCellCellFollower* follower = agent->GetCellFollower();
    return follower &&
           (follower->GetOutputPersistentBody() == body || follower->GetInputPersistentBodies().Contains(body));
  });
  if (!_BodiesNotToRemove.Contains(body)) ZavPersistentCellInfra::RemoveBody(body, alsoInputs);
}

bool ZavRiloInfra::IsPersistentBodyAlreadyLive(const ZavPersistentBody* body) const {
  return body && body->GetBody() && ZavLiveBody::GetLiveBody(body->GetBody());
}

int ZavRiloInfra::CheckLiveBodyIfRequested(const ZavLiveBody* live) const {
  if (GetExpectedCellsReportingMode() == 1) return 0;
  const ZavLiveBodyChecker checker(GetSoftwareConfiguration(), GetDRepBehavior());
  const int fault = checker.CheckLiveBody(live);
  if (fault == 0) return 0;
  for (const ZavPersistentBody* input : GetInputPersistentBodies())
    if (IsPersistentBodyAlreadyLive(input) && checker.CheckLiveBody(ZavLiveBody::GetLiveBody(input->GetBody())) != 0)
      return 0;
  return fault;
}

ZavDeclarativeContext* ZavRiloInfra::GetDeclarativeContext() const {
  return GetDRepBehavior() ? GetDRepBehavior()->GetDeclarativeContext() : nullptr;
}

bool ZavRiloInfra::UseRematchProcess() const {
  return GetSoftwareConfiguration() && GetSoftwareConfiguration()->IsActive("RematchPersistentCells");
}

void ZavRiloInfra::RemovePCellOfInternalDatas(ZavPersistentCell* cell) {
  for (auto* structure : {&_Structures.fillet, &_Structures.pattern, &_Structures.chamfer, &_Structures.offset})
    structure->RemovePersistentCell(cell);
  ZavPersistentCellInfra::RemovePCellOfInternalDatas(cell);
}

// --- Agents -----------------------------------------------------------------------------------------------------

HRESULT ZavRiloInfra::AddAgent(std::unique_ptr<ZavDeclarativeManifoldAgent>&& agent) {
  if (!agent) return E_FAIL;
  for (const auto& held : _Agents)
    if (held->GetPriority() == agent->GetPriority()) return E_FAIL;
  _Agents.push_back(std::move(agent));
  return S_OK;
}

HRESULT ZavRiloInfra::ReplaceAgent(const ZavDeclarativeManifoldAgent* held,
                                   std::unique_ptr<ZavDeclarativeManifoldAgent>&& replacement) {
  const auto found = std::find_if(_Agents.begin(), _Agents.end(), [&](const auto& each) { return each.get() == held; });
  if (!replacement || found == _Agents.end() || held->GetPriority() != replacement->GetPriority()) return E_FAIL;
  *found = std::move(replacement);
  return S_OK;
}

ZavCellManifoldOffsetCreator* ZavRiloInfra::GetCellManifoldOffsetCreator() const {
  for (const auto& agent : _Agents)
    if (auto* creator = agent->GetAsCellManifoldOffsetCreator()) return creator;
  return nullptr;
}

ZavCellManifoldPatternCreator* ZavRiloInfra::GetCellManifoldPatternCreator() const {
  for (const auto& agent : _Agents)
    if (auto* creator = agent->GetAsCellManifoldPatternCreator()) return creator;
  return nullptr;
}

void ZavRiloInfra::SetImageSubdivMesh(ZavSubdivMesh* mesh, ZavBody* body) {
  for (const auto& agent : _Agents)
    if (ZavSubdivisionRecognizer* recognizer = agent->GetAsSubdivisionRecognizer())
      return recognizer->SetSubdivMesh(mesh, body);
}

void ZavRiloInfra::UpdateSimplePatternCreatorCellFollower(const Bodies& inputs, ZavPersistentBody* output) {
  for (const auto& agent : _Agents)
    if (agent->GetAsCellManifoldPatternCreator())
      agent->SetCellFollower(std::make_unique<ZavPersistentCellCellFollower>(this, inputs, output));
}

// --- Followers --------------------------------------------------------------------------------------------------

// Where a feature waits until it is put back; null for kinds that nobody puts back.
static ZavBoneFollowerPersistentFaceStructure* StructureFor(ZavRiloContextualFeatureFollower& follower,
                                                            ZavRiloFollowerStructures& structures) {
  if (const ZavRiloBoneFollower* bone = follower.GetAsBoneFollower()) {
    ZavDeclarativeManifold* feature = bone->GetContextualManifold();
    if (feature && feature->GetAsBoneFillet()) return &structures.fillet;
    if (feature && feature->GetAsBoneChamfer()) return &structures.chamfer;
    return nullptr;
  }
  if (follower.GetAsPatternFollower()) return &structures.pattern;
  if (follower.GetAsOffsetFollower()) return &structures.offset;
  if (follower.GetAsDraftFollower()) return &structures.draft;
  if (follower.GetAsAdvancedStampFollower()) return &structures.advancedStamp;
  if (follower.GetAsKeepTopFollower()) return &structures.keepTop;
  return nullptr;
}

void ZavRiloInfra::AddContextualFeatureFollowers(
    std::vector<std::unique_ptr<ZavRiloContextualFeatureFollower>> followers) {
  for (auto& follower : followers) {
    ZavBoneFollowerPersistentFaceStructure* structure = follower ? StructureFor(*follower, _Structures) : nullptr;
    if (!structure) continue;
    if (_MorvanexMode) _ContextualFeatureFollowers.Append(follower.get());
    structure->AddContextualFeatureFollower(std::move(follower));
  }
}

void ZavRiloInfra::ForgetCleanedFollowers() {
  if (_ContextualFeatureFollowers.IsEmpty()) return;
  Followers alive, kept;
  for (auto* structure : {&_Structures.fillet, &_Structures.chamfer, &_Structures.pattern, &_Structures.offset,
                          &_Structures.draft, &_Structures.advancedStamp, &_Structures.keepTop})
    structure->GetListOfContextualFollower(alive);
  for (auto* follower : _ContextualFeatureFollowers)
    if (alive.Contains(follower)) kept.Append(follower);
  _ContextualFeatureFollowers = kept;
}

void ZavRiloInfra::GetAllFollowerList(int numOperatorId, Followers& followers) const {
  for (auto* structure : {&_Structures.fillet, &_Structures.chamfer, &_Structures.pattern, &_Structures.draft,
                          &_Structures.offset, &_Structures.advancedStamp})
    structure->GetListOfContextualFollower(numOperatorId, followers);
}

void ZavRiloInfra::GetOffsetFollowerList(int numOperatorId, Followers& followers) const {
  _Structures.offset.GetListOfContextualFollower(numOperatorId, followers);
}

void ZavRiloInfra::GetListPatternFollowers(int numOperatorId, Followers& followers) const {
  if (numOperatorId != -1) return _Structures.pattern.GetListOfContextualFollower(numOperatorId, followers);
  followers.RemoveAll();
  _Structures.pattern.GetListOfContextualFollower(followers);
}

void ZavRiloInfra::CleanFollowersForOperator(int numOperatorId) {
  for (auto* structure : {&_Structures.pattern, &_Structures.fillet, &_Structures.chamfer, &_Structures.offset,
                          &_Structures.keepTop, &_Structures.draft})
    structure->CleanFollowersForOperator(numOperatorId);
  ForgetCleanedFollowers();
}

void ZavRiloInfra::CleanPatternFollowersForOperator(int numOperatorId) {
  _Structures.pattern.CleanFollowersForOperator(numOperatorId);
  ForgetCleanedFollowers();
}

void ZavRiloInfra::CleanOffsetFollowersForOperator(int numOperatorId) {
  _Structures.offset.CleanFollowersForOperator(numOperatorId);
  ForgetCleanedFollowers();
}

void ZavRiloInfra::CleanKeepTopFollowersForOperator(int numOperatorId) {
  _Structures.keepTop.CleanFollowersForOperator(numOperatorId);
  ForgetCleanedFollowers();
}

void ZavRiloInfra::CleanPatternFollowers(const Followers& followers) {
  _Structures.pattern.CleanFollowerList(followers);
  ForgetCleanedFollowers();
}

void ZavRiloInfra::CleanRibbonFollowers(const Followers& followers) {
  _Structures.fillet.CleanFollowerList(followers);
  _Structures.chamfer.CleanFollowerList(followers);
  ForgetCleanedFollowers();
}

void ZavRiloInfra::CleanStructures() {
  for (auto* structure :
       {&_Structures.fillet, &_Structures.chamfer, &_Structures.pattern, &_Structures.offset, &_Structures.draft})
    structure->CleanNoMultiRunDatas();
}

void ZavRiloInfra::GetPersistentBodiesFromFollowersForOperator(int numOperatorId, Bodies& bodies) const {
  const auto append = [&](ZavPersistentBody* body) {
    if (body) bodies.AppendIfAbsent(body);
  };
  for (auto* structure : {&_Structures.fillet, &_Structures.pattern, &_Structures.chamfer, &_Structures.offset}) {
    for (ZavPersistentBody* body : structure->GetRemoveFeaturePersistentLimitingBodies()) append(body);
    Followers followers;
    structure->GetListOfContextualFollower(numOperatorId, followers);
    for (const ZavRiloContextualFeatureFollower* follower : followers) {
      append(follower->GetInitialPersistentBodyWithContextualFeature());
      append(follower->GetInitialPersistentBodyWithoutContextualFeature());
    }
  }
}

void ZavRiloInfra::InputShapeUpdateInAdvancedStampFollowers(ZavRiloShapeExtTopOperator* op, int numOperatorId) {
  if (!op) return;
  Followers followers;
  _Structures.advancedStamp.GetListOfContextualFollower(numOperatorId, followers);
  for (ZavRiloContextualFeatureFollower* follower : followers)
    ZavJexAdvancedStampUtilities::UpdateFollowerInputShape(*follower->GetAsAdvancedStampFollower(), *op);
}

void ZavRiloInfra::AppendBorderFacesFollowerList(std::unique_ptr<ZavRiloBorderFacesFollower> follower) {
  if (follower) _BorderFacesFollowers.push_back(std::move(follower));
}

void ZavRiloInfra::GetBorderFacesFollowerList(ZavListPtr<ZavRiloBorderFacesFollower>& followers) const {
  followers.RemoveAll();
  for (const auto& follower : _BorderFacesFollowers) followers.Append(follower.get());
}
