#include <algorithm>
#include <numeric>
#include <set>
#include <unordered_map>

#include "ZavBRepToDRepOperator.h"
#include "ZavBody.h"
#include "ZavDRepNavigatorInterface.h"
#include "ZavFormRecognizers.h"
#include "ZavGeoFactory.h"
#include "ZavHoxOutput.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRecognizers.h"
#include "ZavTopOpIntError.h"
#include "ZavTopRefeaturingImp.h"

using Imp = ZavTopRefeaturingImp;

// The recognised body shares all cells with the given one, which is therefore the one to name them on.
void Imp::Recognize(ZavPersistentBody* body) {
  _Container->ClearBuilders();
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  ZavTopData data(GetSoftwareConfiguration(), &journal);
  const std::unique_ptr<ZavBRepToDRepOperator> op(ZavCreateBRepToDRepOperator(GetFactory(), &data, body->GetBody()));
  op->AddDeclarativeManifoldAgent(ZavCreateCanonicAdvancedRecognizer());
  op->AddDeclarativeManifoldAgent(ZavCreateFilletAdvancedRecognizer());
  const bool wantsFillets = _FeatureTypes.Contains(ZavRftFeatType_FilletCst);
  const bool wantsHoles = _FeatureTypes.Contains(ZavRftFeatType_HoleBasic);
  if (wantsHoles) op->AddDeclarativeManifoldAgent(std::make_unique<ZavHoleManifoldCreator>());
  ZavBody* recognised = op->Run() == 0 ? op->GetResult() : nullptr;
  const auto navigator = ZavPJexCreateDRepNavigatorInterface(GetSoftwareConfiguration(), recognised);
  if (!navigator) throw ZavTopOpIntError(ZavTopOpIntError::BadTopology, __FILE__, __LINE__);
  for (const auto& ribbon : navigator->GetManifoldRibbonNavigatorsItf())
    if (wantsFillets && ZavBldFeatSpecFilletCst::IsConstantFillet(*ribbon))
      _Container->CreateFilletBuilder().SetNavigator(*ribbon, *recognised->GetLiveBody(), body);
  for (const auto& group : navigator->GetGroupNavigators()) {
    const ZavHoleNavigator* hole = wantsHoles ? group->GetAsHoleNavigatorInterface() : nullptr;
    if (hole && ZavBldFeatSpecHoleBasic::IsBasicHole(*hole))
      _Container->CreateHoleBuilder().SetNavigator(*group, *recognised->GetLiveBody(), body);
  }
  if (recognised != body->GetBody()) GetFactory()->Remove(recognised);
}

// A feature that stays on the body, or that waits for its turn, is found again by every recognition.
bool Imp::IsKnown(const ZavListPtrZavPersistentFace& faces) const {
  for (int i = 1; i <= _Container->GetNbPersistentSpecs(); ++i)
    if (_Container->GetPersistentSpec(i).Owns(faces)) return true;
  return false;
}

using RibbonGroup = std::vector<const ZavRftRibbon*>;

// Those that run over the rounds of others were made after them and go before them, as around the foot of a boss whose
// uprights are rounded less. Else the order stays.
static void PutLeaningFirst(std::vector<RibbonGroup>& groups) {
  std::unordered_map<const ZavPersistentFace*, std::size_t> owners;
  for (std::size_t i = 0; i < groups.size(); ++i)
    for (const ZavRftRibbon* ribbon : groups[i])
      for (const ZavPersistentFace* face : ribbon->strip) owners[face] = i;
  std::vector<std::set<std::size_t>> leaning(groups.size());  // on each group
  for (std::size_t i = 0; i < groups.size(); ++i)
    for (const ZavRftRibbon* ribbon : groups[i])
      for (const auto* supports : {&ribbon->firstSupports, &ribbon->secondSupports})
        for (const ZavPersistentFace* face : *supports)
          if (const auto owner = owners.find(face); owner != owners.end() && owner->second != i)
            leaning[owner->second].insert(i);
  std::vector<RibbonGroup> ordered;
  std::vector<std::size_t> waiting(groups.size());
  std::iota(waiting.begin(), waiting.end(), 0);
  while (!waiting.empty()) {
    auto next = std::ranges::find_if(waiting, [&](std::size_t i) { return leaning[i].empty(); });
    if (next == waiting.end()) next = waiting.begin();  // they lean on each other
    for (std::set<std::size_t>& others : leaning) others.erase(*next);
    ordered.push_back(std::move(groups[*next]));
    waiting.erase(next);
  }
  groups = std::move(ordered);
}

// Fillets of nearly one radius become one specification, the smallest first. In passes, only the first ones get their
// turn, and each set that hangs together comes off by itself. Holes come after all fillets, narrow ones before the
// bores that they run into.
void Imp::BuildGraph(bool inPasses) {
  const double tolerance = 10 * _Container->GetResolution();
  std::vector<RibbonGroup> groups;  // by the radius of their first fillet
  int number = 0;
  for (const auto& builder : _Container->GetFilletBuilders()) {
    const ZavRftRibbon& ribbon = builder->GetRibbon();
    ZavHoxOutput::GetOut() << "\nBldFil#" << ++number << "  Rad = " << ribbon.radius;
    if (IsKnown(ribbon.strip)) continue;
    const auto group = std::find_if(groups.begin(), groups.end(), [&](const auto& each) {
      return each[0]->kind == ribbon.kind && std::abs(each[0]->radius - ribbon.radius) < tolerance;
    });
    if (group != groups.end()) {
      group->push_back(&ribbon);
      continue;
    }
    const auto larger =
        std::find_if(groups.begin(), groups.end(), [&](const auto& each) { return each[0]->radius > ribbon.radius; });
    groups.insert(larger, {&ribbon});
  }
  PutLeaningFirst(groups);
  if (inPasses && groups.size() > 1) groups.resize(1);
  for (const RibbonGroup& group : groups) {
    ZavPstFeatSpecFilletCst& spec = _Container->CreatePersistentFilletSpec();
    spec.SetRadius(group[0]->radius);
    for (const ZavRftRibbon* ribbon : group) spec.AddRibbon(*ribbon);
    if (inPasses) _Container->SplitFilletSpec(spec);
  }
  if (inPasses && !groups.empty()) return;
  std::vector<const ZavRftHole*> holes;
  for (const auto& builder : _Container->GetHoleBuilders())
    if (!IsKnown(builder->GetHole().walls)) holes.push_back(&builder->GetHole());
  std::stable_sort(holes.begin(), holes.end(), [](auto* a, auto* b) { return a->diameter < b->diameter; });
  for (const ZavRftHole* hole : holes) _Container->CreatePersistentHoleSpec(*hole);
}
