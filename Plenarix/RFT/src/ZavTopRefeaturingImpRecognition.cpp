#include <algorithm>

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

// Fillets of nearly one radius become one specification, the smallest first. In passes, only the smallest ones get
// their turn, and each set that hangs together comes off by itself. Holes come after all fillets, narrow ones before
// the bores that they run into.
void Imp::BuildGraph(bool inPasses) {
  const double tolerance = 10 * _Container->GetResolution();
  std::vector<std::vector<const ZavRftRibbon*>> groups;  // by the radius of their first fillet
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
  if (inPasses && groups.size() > 1) groups.resize(1);
  for (const auto& group : groups) {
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
