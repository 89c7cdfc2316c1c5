#include "ZavRiloRedoFeature.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <set>
#include <unordered_map>
#include <unordered_set>

#include "OperatorIdentifiers.h"
#include "ZavDRepBehavior.h"
#include "ZavError.h"
#include "ZavHoxnull.h"
#include "ZavLiveBody.h"
#include "ZavPersistentUtilities.h"
#include "ZavRiloBoneFollower.h"
#include "ZavRiloInfra.h"
#include "ZavRiloRedoAdvancedStamp.h"
#include "ZavRiloRedoChamfer.h"
#include "ZavRiloRedoDraft.h"
#include "ZavRiloRedoFillet.h"
#include "ZavRiloRedoPattern.h"
#include "ZavRiloRedoSpecificRibbons.h"
#include "ZavRiloShapeRunOptions.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavRiloUpdateKeepTopBehavior.h"
#include "ZavRiloUpdateOffset.h"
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

// Others follow the edit in place.
static bool CameOff(const ZavRiloContextualFeatureFollower* feature) {
  return feature->GetInitialPersistentBodyWithoutContextualFeature();
}

// --- Run --------------------------------------------------------------------------------------------------------

int ZavRiloRedoFeature::RunPersistentOperator() {
  ZavPersistentBody* const input = GetInputPersistentBody();
  if (!input) return 1;

  ZavRiloInfra& infra = GetLiveInfra();
  Passes passes = GetPasses();
  ZavPersistentBody* edited = input;
  // Only a body that knows its features can get new ones.
  Followers waiting;
  infra.GetAllFollowerList(GetNumOperatorId(), waiting);
  if (std::any_of(waiting.begin(), waiting.end(), CameOff) && !infra.IsPersistentBodyAlreadyLive(input) &&
      (infra.CreateManifolds(edited, nullptr, GetPersistentContext()) != S_OK || !edited))
    return ZavHoxnull(), 1;
  const ZavError* const warningBefore = infra.GetLastWarning();
  edited = RunFeatureStages(edited);
  if (!edited) return 1;
  const bool hasLostOthers = infra.GetLastWarning() && infra.GetLastWarning() != warningBefore &&
                             infra.GetLastWarning()->GetKey() == FeatureLost;
  FindOrder(passes);
  ZavPersistentBody* result = RunPasses(passes, edited);
  if (ZavPersistentBody* better = RunPassesInOtherOrder(passes, edited)) result = better;
  if (!hasLostOthers || !AllLost(passes).IsEmpty()) WarnOfLost(AllLost(passes), result);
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

// Walls get their thickness back. Then the features that ribbons run over return before these, each family on the body
// that the one before it left. Null when one is lost that must return.
ZavPersistentBody* ZavRiloRedoFeature::RunFeatureStages(ZavPersistentBody* body) {
  ZavRiloFollowerStructures& structures = GetLiveInfra().GetFollowerStructures();
  body = RunFeatureStage<ZavRiloUpdateOffset>(structures.offset, body, false);
  body = RunFeatureStage<ZavRiloRedoPattern>(structures.pattern, body, true);
  body = RunFeatureStage<ZavRiloRedoAdvancedStamp>(structures.advancedStamp, body, true);
  body = RunFeatureStage<ZavRiloRedoDraft>(structures.draft, body, false);
  body = RunFeatureStage<ZavRiloUpdateKeepTopBehavior>(structures.keepTop, body, true);
  _OutputIsOk = body != nullptr;
  return body;
}

template <class Stage>
ZavPersistentBody* ZavRiloRedoFeature::RunFeatureStage(ZavBoneFollowerPersistentFaceStructure& structure,
                                                       ZavPersistentBody* body, bool mustReturn) {
  Followers waiting;
  structure.GetListOfContextualFollower(GetNumOperatorId(), waiting);
  const bool staysOn = &structure == &GetLiveInfra().GetFollowerStructures().offset;
  if (!body || waiting.IsEmpty() || (!staysOn && std::none_of(waiting.begin(), waiting.end(), CameOff))) return body;
  Stage stage(ZavTopData(GetSoftwareConfiguration()), body, &structure, GetLiveInfra(), GetNumOperatorId(), _Carrier);
  stage.SetPersistentFacesToKeep(facesToKeep);
  stage.SetSelectedPersistentFaces(selectedFaces);
  stage.SetRunOptions(GetRunOptions());
  stage.GetPersistentContext()->SetInterruptCallback(GetPersistentContext()->GetInterruptCallback());
  ZavPersistentBody* result = nullptr;
  try {
    if (stage.RunOperator() == 0) result = stage.GetResultPersistentBody();
  } catch (const ZavError& error) {
    GetLiveInfra().SetLastError(error.Clone());
  }
  stage.TransfertInterruptionToOtherContext(GetPersistentContext());
  return result || mustReturn ? result : body;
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

// --- Order of what the body does not tell -----------------------------------------------------------------------

// Nothing on a solid tells whether a chamfer was there before the ribbons that it touches, or a small fillet before a
// large one that it shares a corner with. But put back in the right order, without the edit, they all give the solid
// that they came from.

static const ZavBoneChamfer* ChamferOf(ZavRiloContextualFeatureFollower* follower) {
  return follower->GetAsBoneFollower()->GetBoneManifold()->GetAsBoneChamfer();
}

static double SizeOf(ZavRiloContextualFeatureFollower* follower) {
  const ZavBoneChamfer* chamfer = ChamferOf(follower);
  return chamfer ? chamfer->GetDefinition().firstValue
                 : follower->GetAsBoneFollower()->GetBoneManifold()->GetAsBoneFillet()->GetRadius();
}

static bool WereBuiltTogether(ZavRiloContextualFeatureFollower* a, ZavRiloContextualFeatureFollower* b) {
  const auto same = [](double x, double y) { return std::abs(x - y) < 1e-3; };
  if (!same(SizeOf(a), SizeOf(b))) return false;
  const ZavBoneChamfer *one = ChamferOf(a), *other = ChamferOf(b);
  if (!one || !other) return !one && !other;
  const ZavBoneChamfer::Definition &first = one->GetDefinition(), &second = other->GetDefinition();
  return first.type == second.type && first.convexity == second.convexity &&
         same(first.secondValue, second.secondValue);
}

namespace {

using Follower = ZavRiloContextualFeatureFollower;

// Which ribbons touched each other before they came off.
class Neighbours {
 public:
  template <class Passes>
  Neighbours(const Passes& passes, ZavPersistentBody& initial) {
    std::unordered_map<const ZavFace*, Follower*> ribbonOn;
    std::vector<std::pair<Follower*, ZavListPtrZavFace>> ribbons;
    for (const auto& pass : passes)
      for (Follower* follower : pass.followers) {
        ZavListPtrZavDeclarativeManifold features;
        ZavListPtrZavFace own, images;
        follower->GetAsBoneFollower()->GetDeclarativeManifoldsInInputBody(features);
        for (const ZavDeclarativeManifold* feature : features) feature->GetFaces(own);
        ZavPersistentUtilities::GetImageFacesThroughPersistentFaces(own, pass.withRibbons, &initial, images);
        for (const ZavFace* face : images) ribbonOn[face] = follower;
        ribbons.emplace_back(follower, images);
      }
    for (const auto& [follower, faces] : ribbons) {
      ZavListPtrZavFace around;
      ZavRiloShapeUtilities::GetConnectedFaces(faces, initial.GetBody(), around);
      for (const ZavFace* face : around)
        if (const auto found = ribbonOn.find(face); found != ribbonOn.end()) {
          _Of[follower].push_back(found->second);
          _Pairs.emplace_back(follower, found->second);
        }
    }
  }
  const std::vector<Follower*>& Of(const Follower* follower) const {
    static const std::vector<Follower*> none;
    const auto found = _Of.find(follower);
    return found == _Of.end() ? none : found->second;
  }
  // Who comes before whom among those that touch. Orders that agree in it give the same solid.
  template <class Passes>
  std::vector<int> Compare(const Passes& order) const {
    std::unordered_map<const Follower*, int> at;
    for (size_t i = 0; i < order.size(); ++i)
      for (const Follower* follower : order[i].followers) at[follower] = static_cast<int>(i);
    std::vector<int> compared;
    for (const auto& [one, other] : _Pairs) compared.push_back((at[one] > at[other]) - (at[one] < at[other]));
    return compared;
  }

 private:
  std::unordered_map<const Follower*, std::vector<Follower*>> _Of;
  std::vector<std::pair<const Follower*, const Follower*>> _Pairs;
};

// What was built in one go: ribbons of one size that touch. Large ones first.
template <class Passes>
Passes Split(const Passes& passes, const Neighbours& neighbours) {
  Passes groups;
  for (const auto& pass : passes) {
    const auto start = static_cast<std::ptrdiff_t>(groups.size());
    std::unordered_set<const Follower*> left(pass.followers.begin(), pass.followers.end());
    for (Follower* first : pass.followers) {
      if (left.erase(first) == 0) continue;
      auto& group = groups.emplace_back(typename Passes::value_type{pass.withRibbons, pass.structure, {first}, {}});
      for (int i = 1; i <= group.followers.Size(); ++i)
        for (Follower* next : neighbours.Of(group.followers[i]))
          if (left.contains(next) && WereBuiltTogether(first, next)) left.erase(next), group.followers.Append(next);
    }
    std::stable_sort(groups.begin() + start, groups.end(), [](const auto& a, const auto& b) {
      return SizeOf(a.followers[1]) > SizeOf(b.followers[1]) + 1e-3;
    });
  }
  return groups;
}

// Ribbons of one size may have come off in several passes although they were built in one go.
template <class Passes>
Passes Join(const Passes& passes, const Neighbours& neighbours) {
  Passes joined;
  for (const auto& pass : passes) {
    const auto belongs = [&](Follower* follower) {
      const std::vector<Follower*>& around = neighbours.Of(follower);
      return std::any_of(around.begin(), around.end(), [&](Follower* next) {
        return joined.back().followers.Contains(next) && WereBuiltTogether(next, follower);
      });
    };
    if (!joined.empty() && joined.back().structure == pass.structure &&
        std::any_of(pass.followers.begin(), pass.followers.end(), belongs))
      joined.back().followers.Append(pass.followers);
    else
      joined.push_back(pass);
  }
  return joined;
}

// Three chamfers of one size meet at a corner, which has a face of its own only when they were built in one go.
bool IsCornerOfChamfers(Follower* chamfer, const Neighbours& neighbours) {
  if (!ChamferOf(chamfer)) return false;
  const std::vector<Follower*>& around = neighbours.Of(chamfer);
  return std::any_of(around.begin(), around.end(), [&](Follower* second) {
    const std::vector<Follower*>& next = neighbours.Of(second);
    return second != chamfer && WereBuiltTogether(chamfer, second) &&
           std::any_of(next.begin(), next.end(), [&](Follower* third) {
             return third != chamfer && third != second && WereBuiltTogether(chamfer, third) &&
                    std::find(around.begin(), around.end(), third) != around.end();
           });
  });
}

// Whether groups touch whose order the removal did not tell.
template <class Passes>
bool IsOrderOpen(const Passes& groups, const Neighbours& neighbours) {
  std::unordered_map<const Follower*, size_t> groupOf;
  for (size_t i = 0; i < groups.size(); ++i)
    for (const Follower* follower : groups[i].followers) groupOf[follower] = i;
  for (const auto& group : groups)
    for (Follower* follower : group.followers)
      if (IsCornerOfChamfers(follower, neighbours)) return true;
  for (const auto& [follower, group] : groupOf)
    for (Follower* next : neighbours.Of(follower))
      if (const size_t other = groupOf.at(next);
          other != group && (ChamferOf(next) || groups[group].withRibbons == groups[other].withRibbons ||
                             WereBuiltTogether(groups[group].followers[1], next)))
        return true;
  return false;
}

double Measure(const ZavPersistentBody& body) {
  return body.GetBody()->IsVolumic() ? body.GetBody()->GetVolume() : body.GetBody()->GetArea();
}

}  // namespace

// The body that the features came off, and what was left of it. Nothing when the edit lies between two removals.
static std::optional<std::pair<ZavPersistentBody*, ZavPersistentBody*>> GetBodiesOf(
    const ZavListPtrZavRiloContextualFeatureFollower& followers) {
  ZavListPtrZavPersistentBody with, without;
  for (const Follower* follower : followers) {
    with.AppendIfAbsent(follower->GetInitialPersistentBodyWithContextualFeature());
    without.AppendIfAbsent(follower->GetInitialPersistentBodyWithoutContextualFeature());
  }
  const ZavListPtrZavPersistentBody initial = with.Difference(without), bared = without.Difference(with);
  if (initial.Size() != 1 || bared.Size() != 1) return {};
  return std::pair{initial[1], bared[1]};
}

void ZavRiloRedoFeature::FindOrder(Passes& passes) {
  Followers all;
  for (const Pass& pass : passes) all.Append(pass.followers);
  const auto bodies = GetBodiesOf(all);
  if (!bodies || all.Size() < 2) return;
  const auto [initial, bared] = *bodies;
  const Neighbours neighbours(passes, *initial);
  Passes groups = Split(passes, neighbours);
  if (!IsOrderOpen(groups, neighbours)) return;

  ZavRiloInfra& infra = GetLiveInfra();
  std::unique_ptr<ZavError> warning = infra.GetLastWarning() ? infra.GetLastWarning()->Clone() : nullptr;
  const ZavListPtrZavCell cells = infra.GetLastWarningCells();
  const double wanted = Measure(*initial), enough = 1e-4 * std::abs(wanted - Measure(*bared));
  constexpr size_t MostTrials = 12;
  std::set<std::vector<int>> tried;
  int fewest = std::numeric_limits<int>::max();
  double least = 0;
  // Keeps the order when it loses less or comes nearer.
  const auto isBetter = [&](Passes order) {
    if (GetInterruptionRequested() || tried.size() == MostTrials || !tried.insert(neighbours.Compare(order)).second)
      return false;
    ZavPersistentBody* result = RunPasses(order, bared);
    const double miss = std::abs(Measure(*result) - wanted);
    if (result != bared) infra.RemoveBody(result);
    int lost = 0;
    for (const Pass& pass : order) lost += pass.lost.Size();
    if (lost > fewest || (lost == fewest && miss >= 0.99 * least)) return false;
    least = miss, fewest = lost;
    passes = std::move(order);
    return true;
  };
  // Moves one group before or behind the others, or one chamfer out of its group.
  const auto improve = [&] {
    groups = Split(passes, neighbours);
    for (size_t from = 0; from < groups.size(); ++from)
      for (size_t to = 0; to < groups.size(); ++to) {
        if (to == from || to + 1 == from) continue;  // neighbours change places once
        Passes order = groups;
        order.erase(order.begin() + static_cast<std::ptrdiff_t>(from));
        order.insert(order.begin() + static_cast<std::ptrdiff_t>(to), groups[from]);
        if (isBetter(order)) return true;
      }
    for (size_t from = 0; from < groups.size(); ++from)
      for (Follower* follower : groups[from].followers) {
        if (groups[from].followers.Size() < 2 || !IsCornerOfChamfers(follower, neighbours)) continue;
        Passes order = groups;
        order[from].followers.Remove(follower);
        const auto at = order.begin() + static_cast<std::ptrdiff_t>(from);
        order.insert(at, {groups[from].withRibbons, groups[from].structure, {follower}, {}});
        if (isBetter(order)) return true;
        std::swap(order[from], order[from + 1]);
        if (isBetter(order)) return true;
      }
    return false;
  };
  isBetter(passes);
  const Passes joined = Join(passes, neighbours);
  if (least > enough && joined.size() < passes.size()) isBetter(joined);
  if (least > enough && groups.size() > passes.size()) isBetter(groups);
  while (least > enough && improve()) {
  }
  infra.SetLastWarning(std::move(warning), cells);
}
