#include "ZavRiloRedoFeature.h"

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "ZavDRepBehavior.h"
#include "ZavError.h"
#include "ZavHoxnull.h"
#include "ZavLiveBody.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloInfra.h"
#include "ZavRiloRedoChamfer.h"
#include "ZavRiloRedoFillet.h"
#include "ZavRiloShapeRunOptions.h"
#include "ZavTopOpIntError.h"
#include "ZavfynContext.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynUtilDebug.h"

ZavRiloRedoFeature::ZavRiloRedoFeature(const ZavTopData& data, ZavPersistentBody* body, ZavRiloInfra& infra,
                                       const ZavListPtrZavPersistentBody& initialBodies, int numOperatorId,
                                       ZavfynAgentInputDataCarrier* carrier)
    : ZavRiloRemoveRedoOperator(data, body, infra), _InitialBodies(initialBodies), _Carrier(carrier) {
  SetNumOperatorId(numOperatorId);
}

const ZavString* ZavRiloRedoFeature::GetOperatorId() const {
  return &OperatorIdentifiers::RiloRedoFeature;
}

static constexpr char FeatureLost[] = "TopOpInWarningRedoFeatureLost_WNG_8807";

template <class Passes>
static ZavListPtrZavPersistentCell AllLost(const Passes& passes) {
  ZavListPtrZavPersistentCell lost;
  for (const auto& pass : passes) lost.AppendIfAbsent(pass.lost);
  return lost;
}

// --- Run --------------------------------------------------------------------------------------------------------

int ZavRiloRedoFeature::RunPersistentOperator() {
  ZavPersistentBody* const input = GetInputPersistentBody();
  if (!input) return 1;
  RefuseWhatNobodyRebuilds();

  ZavRiloInfra& infra = GetLiveInfra();
  Passes passes = GetPasses();
  ZavPersistentBody* edited = input;
  // Only a body that knows its features can get new ones.
  if (!passes.empty() && !infra.IsPersistentBodyAlreadyLive(input) &&
      (infra.CreateManifolds(edited, nullptr, GetPersistentContext()) != S_OK || !edited))
    return ZavHoxnull(), 1;
  FindOrder(passes);
  ZavPersistentBody* result = RunPasses(passes, edited);
  if (ZavPersistentBody* better = RunPassesInOtherOrder(passes, edited)) result = better;
  WarnOfLost(AllLost(passes), result);
  bool allAreBack = true;
  for (const Pass& pass : passes)
    for (ZavRiloContextualFeatureFollower* follower : pass.followers) {
      ZavListPtrZavFace rebuilt;
      infra.GetListOfPersistentFacesRepresentation(follower->GetAsBoneFollower()->GetFilletedPFaces(), result, rebuilt);
      if (follower->IsMarked()) follower->SetRedoStatus(!rebuilt.IsEmpty());
      allAreBack &= !rebuilt.IsEmpty();
    }
  if (!allAreBack && !GetInterruptionRequested() && !infra.GetLastWarning())
    infra.SetLastWarning(FeatureLost);  // its edge is gone, too

  SetPersistentResultBody(result);
  if (result == input) return 0;
  if (ZavHoxJournalList* journal = GetTopData().GetJournal()) infra.FillHoxJournal(result, journal, {input});
  return PassesCheck(result) ? 0 : 1;
}

// In place of the warnings of single stages, which may be outdated.
void ZavRiloRedoFeature::WarnOfLost(const ZavListPtrZavPersistentCell& lost, ZavPersistentBody* result) const {
  ZavRiloInfra& infra = GetLiveInfra();
  ZavListPtrZavCell edges;
  infra.GetListOfPersistentCellsRepresentation(lost, result, edges);
  if (!lost.IsEmpty())
    infra.SetLastWarning(FeatureLost, edges);
  else if (infra.GetLastWarning() && infra.GetLastWarning()->GetKey() == FeatureLost)
    infra.SetLastWarning(std::unique_ptr<ZavError>());
}

ZavPersistentBody* ZavRiloRedoFeature::RunPasses(Passes& passes, ZavPersistentBody* body) {
  for (Pass& pass : passes) {
    for (ZavRiloContextualFeatureFollower* follower : pass.followers)
      follower->GetAsBoneFollower()->SetFilletedPFaces({});
    ZavPersistentBody* result = RunStage(pass, body);
    if (GetInterruptionRequested()) break;
    if (result) body = result;
  }
  return body;
}

// What did not find its place may find it before the others. Null, and nothing changed, when that loses as much.
ZavPersistentBody* ZavRiloRedoFeature::RunPassesInOtherOrder(Passes& passes, ZavPersistentBody* body) {
  const int lost = AllLost(passes).Size();
  if (lost == 0 || passes.size() < 2 || GetInterruptionRequested()) return nullptr;
  std::vector<std::pair<ZavRiloBoneFollower*, ZavListPtrZavPersistentFace>> rebuilt;
  for (const Pass& pass : passes)
    for (ZavRiloContextualFeatureFollower* each : pass.followers)
      rebuilt.emplace_back(each->GetAsBoneFollower(), each->GetAsBoneFollower()->GetFilletedPFaces());
  Passes reordered = passes;
  std::stable_partition(reordered.begin(), reordered.end(), [](const Pass& pass) { return !pass.lost.IsEmpty(); });
  ZavPersistentBody* result = RunPasses(reordered, body);
  if (AllLost(reordered).Size() < lost) {
    passes = reordered;
    return result;
  }
  for (const auto& [follower, faces] : rebuilt) follower->SetFilletedPFaces(faces);
  return nullptr;
}

// Features of other families may follow an edit without having come off; those that did would be lost unnoticed.
void ZavRiloRedoFeature::RefuseWhatNobodyRebuilds() {
  const ZavRiloFollowerStructures& structures = GetLiveInfra().GetFollowerStructures();
  Followers waiting;
  for (const auto* structure :
       {&structures.offset, &structures.pattern, &structures.advancedStamp, &structures.draft, &structures.keepTop})
    structure->GetListOfContextualFollower(GetNumOperatorId(), waiting);
  _OutputIsOk = std::none_of(waiting.begin(), waiting.end(), [](const ZavRiloContextualFeatureFollower* feature) {
    return feature->GetInitialPersistentBodyWithoutContextualFeature();
  });
  if (!_OutputIsOk) throw ZavTopOpIntError(ZavTopOpIntError::NotImplemented, __FILE__, __LINE__);
}

// What came off last was built first.
ZavRiloRedoFeature::Passes ZavRiloRedoFeature::GetPasses() const {
  Passes passes;
  ZavRiloInfra& infra = GetLiveInfra();
  for (auto* structure : {infra.GetFilletStructure(), infra.GetChamferStructure()}) {
    Followers followers;
    structure->GetListOfContextualFollower(GetNumOperatorId(), followers);
    for (ZavRiloContextualFeatureFollower* follower : followers) {
      ZavPersistentBody* body = follower->GetInitialPersistentBodyWithContextualFeature();
      if (!body || !follower->GetAsBoneFollower()) ZAV_THROW(InvalidInternalData);
      const auto found = std::find_if(passes.begin(), passes.end(), [&](const Pass& pass) {
        return pass.withRibbons == body && pass.structure == structure;
      });
      (found == passes.end() ? passes.emplace_back(Pass{body, structure, {}, {}}) : *found).followers.Append(follower);
    }
  }
  std::stable_sort(passes.begin(), passes.end(),
                   [](const Pass& a, const Pass& b) { return a.withRibbons->GetTag() > b.withRibbons->GetTag(); });
  // Chamfers come off first whatever they met. One that stopped where its edge runs on smoothly now was there before
  // whatever made the edge so.
  std::stable_partition(passes.begin(), passes.end(), [&](const Pass& pass) {
    return pass.structure == infra.GetChamferStructure() &&
           std::any_of(pass.followers.begin(), pass.followers.end(),
                       [](auto* follower) { return follower->GetAsBoneFollower()->IsPropagationManual(); });
  });
  return passes;
}

std::unique_ptr<ZavRiloRedoSpecificRibbons> ZavRiloRedoFeature::CreateStage(const Pass& pass,
                                                                            ZavPersistentBody* body) const {
  ZavRiloInfra& infra = GetLiveInfra();
  const ZavTopData data(GetSoftwareConfiguration());
  std::unique_ptr<ZavRiloRedoSpecificRibbons> stage;
  if (pass.structure == infra.GetFilletStructure())
    stage = std::make_unique<ZavRiloRedoFillet>(data, body, pass.structure, infra, _InitialBodies, GetNumOperatorId(),
                                                _Carrier);
  else
    stage = std::make_unique<ZavRiloRedoChamfer>(data, body, pass.structure, infra, _InitialBodies, GetNumOperatorId(),
                                                 _Carrier);
  stage->SetContextualFollowers(pass.followers);
  stage->SetPersistentFacesToKeep(facesToKeep);
  stage->SetSelectedPersistentFaces(selectedFaces);
  stage->SetRunOptions(GetRunOptions());
  stage->GetPersistentContext()->SetInterruptCallback(GetPersistentContext()->GetInterruptCallback());
  return stage;
}

// Null when all ribbons of the pass are lost.
ZavPersistentBody* ZavRiloRedoFeature::RunStage(Pass& pass, ZavPersistentBody* body) {
  const auto stage = CreateStage(pass, body);
  ZavPersistentBody* result = nullptr;
  pass.lost.RemoveAll();
  try {
    if (stage->RunOperator() == 0) result = stage->GetResultPersistentBody();
    GetLiveInfra().GetListOfPersistentCellsInContainer(stage->GetLostCells(), body, pass.lost);
  } catch (const ZavError& error) {
    GetLiveInfra().SetLastError(error.Clone());
    for (ZavRiloContextualFeatureFollower* follower : pass.followers)
      for (ZavPersistentEdge* edge : follower->GetAsBoneFollower()->GetEdgesToFillet()) pass.lost.AppendIfAbsent(edge);
  }
  stage->TransfertInterruptionToOtherContext(GetPersistentContext());
  return result;
}

bool ZavRiloRedoFeature::PassesCheck(const ZavPersistentBody* result) const {
  ZavRiloInfra& infra = GetLiveInfra();
  const ZavLiveBody* live = result->GetBody()->GetLiveBody();
  if (!live || infra.CheckLiveBodyIfRequested(live) < 1) return true;
  if (!GetWeekVersioning("LiveCheckerNoImpact")) return false;
  infra.SetLastWarning("TopOpInWarningNonManifoldResultLiveOpe_WNG_8433");
  return true;
}

// --- For the next run, and for readers --------------------------------------------------------------------------

void ZavRiloRedoFeature::GetPersistentBodiesNecessaryForNextRun(ZavListPtrZavPersistentBody& bodies) const {
  const ZavRiloFollowerStructures& structures = GetLiveInfra().GetFollowerStructures();
  const auto append = [&](ZavPersistentBody* body) {
    if (body) bodies.AppendIfAbsent(body);
  };
  for (const auto* structure : {&structures.fillet, &structures.pattern, &structures.chamfer, &structures.offset,
                                &structures.advancedStamp, &structures.draft}) {
    Followers followers;
    structure->GetListOfContextualFollower(GetNumOperatorId(), followers);
    for (const ZavRiloContextualFeatureFollower* follower : followers) {
      append(follower->GetInitialPersistentBodyWithContextualFeature());
      append(follower->GetInitialPersistentBodyWithoutContextualFeature());
    }
  }
  ZavRiloRemoveRedoOperator::GetPersistentBodiesNecessaryForNextRun(bodies);
}

static void DumpTitle(ZavHoxOutput& output, int width, const std::string& title) {
  const std::string rule = "# " + std::string(width, '-') + "\n";
  output << rule << "#     " << title << std::string(width - 4 - title.size(), ' ') << "\n" << rule;
}

void ZavRiloRedoFeature::Dump(ZavHoxOutput& output) {
  ZavRiloRemoveRedoOperator::Dump(output);
  const ZavRiloInfra& infra = GetLiveInfra();
  const auto dump = [&](const ZavListPtrZavPersistentFace& persistentFaces, const char* title) {
    ZavListPtrZavFace faces;
    infra.GetListOfPersistentFacesRepresentation(persistentFaces, GetInputPersistentBody(), faces);
    DumpTitle(output, 29, title);
    for (const ZavFace* face : faces) output << face->GetTag() << "\n";
  };
  dump(selectedFaces, "Selected Faces");
  dump(facesToKeep, "FacesToKeep");
  if (GetRunOptions()) GetRunOptions()->Dump(output);
  DumpTitle(output, 64, "Journal between Initial Body and RedoInputBody");
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  infra.FillHoxJournal(GetInputPersistentBody(), &journal, _InitialBodies);
  journal.Dump(output);
  output << "NumOperatorIDForFollower : " << GetNumOperatorId() << "\n\n";
}
