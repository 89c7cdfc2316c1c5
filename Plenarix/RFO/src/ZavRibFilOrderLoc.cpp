#include "ZavRibFilOrderLoc.h"

#include <algorithm>

#include "ZavRfoBFil.h"
#include "ZavRfoBari.h"
#include "ZavRfoBone.h"
#include "ZavRfoBoss.h"
#include "ZavRfoCasc.h"
#include "ZavRfoJoin.h"
#include "ZavRfoLevel.h"
#include "ZavRfoRaid.h"
#include "ZavRfoStif.h"
#include "ZavRibFilOrder.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavTopData.h"
#include "ZavTopOpIntError.h"
#include "ZavTopRfoFac.h"
#include "ZavfynProjectPilot.h"

#define THROW_INVALID_INPUT() throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, __FILE__, __LINE__)
#define THROW_BAD_TOPOLOGY() throw ZavTopOpIntError(ZavTopOpIntError::BadTopology, __FILE__, __LINE__)

ZavRibFilOrderLoc::ZavRibFilOrderLoc(ZavGeoFactory* factory, const ZavTopData* topData, ZavLiveBody* liveBody,
                                     ZavDomain* shell, const ZavListPtrZavDeclarativeManifold& fillets,
                                     ZavRfoPerfs* perfs)
    : _Fillets(fillets),
      _Context(GetHoxLevel(topData->GetSoftwareConfiguration())),
      _Container(factory, topData, liveBody, shell),
      _Perfs(perfs) {
  _Container.SetContext(&_Context);
}

void ZavRibFilOrderLoc::Run(int spec) {
  ZavTopHealPerf whole;
  {
    const ZavTopHealPerf::Run timed(&whole);
    RunMode(spec);
  }
  if (_Perfs) whole.Print(ZavHoxOutput::GetOut(), " Perfs p_RunLocal     : ");
}

void ZavRibFilOrderLoc::RunMode(int spec) {
  InitModel();
  BuildBundles();
  using Order = ZavRibFilOrder;
  switch (spec) {
    case Order::SpecCascades:
      return RunCascades();
    case Order::SpecBosses:
      return RunBosses();
    case Order::SpecJoints:
      return RunJoints();
    case Order::SpecStepRsco:
    case Order::SpecStepRscoPpln:
      return RunStepRsco(spec == Order::SpecStepRscoPpln);
    case Order::SpecStepRscoPplnTrtg:
      return RunLinked(&ZavRibFilOrderLoc::PropagateAll);
    case Order::SpecBifurcations:
      return RunBifurcations();
    case Order::SpecStepRscoSRad:
      return RunSRad();
    case Order::SpecStepRscoNtch:
      return RunNtch();
    case Order::SpecStiffeners:
      return RunStiffeners();
    default:
      THROW_INVALID_INPUT();
  }
}

void ZavRibFilOrderLoc::InitModel() {
  const ZavTopHealPerf::Run timed(GetPerf(ZavRfoPerfs::MdlInit));
  if (_Container.GetNbRibbons() > 0 || _Fillets.IsEmpty()) THROW_INVALID_INPUT();
  for (ZavDeclarativeManifold* fillet : _Fillets) {
    if (ZavBoneFillet* bone = fillet->GetAsBoneFillet())
      _Container.CreateBone()->SetBoneFillet(bone);
    else if (ZavJointFillet* joint = fillet->GetAsJointFillet())
      _Container.CreateJoin()->SetJointFillet(joint);
    else
      THROW_INVALID_INPUT();
    _Container.GetRibbon(_Container.GetNbRibbons())->SetInput(true);
  }
  for (int i = 1; i <= _Container.GetNbRibbons(); ++i) _Container.GetRibbon(i)->Init();
  for (int i = 1; i <= _Container.GetNbRibbons(); ++i) _Container.GetRibbon(i)->Build();
  if (ZavMathDebug::IsEnv("ZavRFO_Reorder", "1")) _Container.ReorderBones();
}

void ZavRibFilOrderLoc::BuildBundles() {
  for (int i = 1; i <= _Container.GetNbBones(); ++i) {
    ZavRfoBFil* bundle = _Container.CreateBFil();
    bundle->AddRibbon(_Container.GetBone(i));
    bundle->CreateSkin();
  }
}

void ZavRibFilOrderLoc::ForAll(void (ZavRfoBFil::*step)()) {
  for (int i = 1; i <= _Container.GetNbBFils(); ++i) (_Container.GetBFil(i)->*step)();
}

void ZavRibFilOrderLoc::LinkAll(ZavRfoPerfs::Step perf, void (ZavRfoBFil::*step)()) {
  const ZavTopHealPerf::Run timed(GetPerf(perf));
  ForAll(step);
}

void ZavRibFilOrderLoc::BuildGlobalLinksAll() {
  ForAll(&ZavRfoBFil::BuildGlobalPriorityLinks);
  for (int i = 1; i <= _Container.GetNbBFils(); ++i) _Container.GetBFil(i)->CheckGlobalPriorityLinks();
}

// --- Kinds of order ---------------------------------------------------------------------------------------------

void ZavRibFilOrderLoc::RunJoints() {
  PropagateAll();
  CollectOrder();
}

// Links tell which bundles were built after others; checks drop those that contradict each other.
void ZavRibFilOrderLoc::RunSteps(Steps links, Steps checks, Step propagate) {
  _Container.CreateLnkr();
  for (const Step link : links) (this->*link)();
  BuildGlobalLinksAll();
  for (const Step check : checks) (this->*check)();
  (this->*propagate)();
  CollectOrder();
}

using Loc = ZavRibFilOrderLoc;

void Loc::RunStepRsco(bool withPpln) {
  if (withPpln)
    RunSteps({&Loc::LinkStepAll, &Loc::LinkRSCOAll, &Loc::LinkPplnAll},
             {&Loc::CheckStepAll, &Loc::CheckRSCOAll, &Loc::CheckPplnAll}, &Loc::PropagateAll);
  else
    RunSteps({&Loc::LinkStepAll, &Loc::LinkRSCOAll}, {&Loc::CheckStepAll, &Loc::CheckRSCOAll}, &Loc::PropagateAll);
}

void Loc::RunLinked(Step propagate) {
  RunSteps({&Loc::LinkStepAll, &Loc::LinkRSCOAll, &Loc::LinkPplnAll, &Loc::LinkTrtgAll},
           {&Loc::CheckStepAll, &Loc::CheckRSCOAll, &Loc::CheckPplnAll, &Loc::CheckTrtgAll}, propagate);
}

void Loc::RunBifurcations() {
  if (_Context.GetDataLevel() >= ZavRfoLevel_Notches || ZavMathDebug::IsEnv("ZavRFO_ORDER_KEDG", "Yes"))
    RunBifurcationsExt();
  else
    RunLinked(&Loc::PropagateAtBifurcations);
}

void Loc::RunBifurcationsExt() {
  RunSteps({&Loc::LinkStepAll, &Loc::LinkRSCOAll, &Loc::LinkPplnAll, &Loc::LinkTrtgAll, &Loc::LinkNtchAll},
           {&Loc::CheckLoneBones, &Loc::CheckStepAll, &Loc::CheckRSCOAll, &Loc::CheckPplnAll, &Loc::CheckTrtgAll,
            &Loc::CheckNtchAll},
           &Loc::PropagateAtBifurcations);
}

void Loc::CheckLoneBones() {
  if (_Context.GetDataLevel() >= ZavHoxVersionLevel_RibFilOrder_JSup) ForAll(&ZavRfoBFil::CheckLoneBone);
}

void Loc::RunSRad() {
  if (!GetFYNProjectLevel(17)) THROW_INVALID_INPUT();
  RunSteps({&Loc::LinkStepAll, &Loc::LinkRSCOAll, &Loc::LinkSRadAll},
           {&Loc::CheckStepAll, &Loc::CheckRSCOAll, &Loc::CheckSRadAll}, &Loc::PropagateAll);
}

void Loc::RunNtch() {
  if (!GetFYNProjectLevel(17)) THROW_INVALID_INPUT();
  RunSteps({&Loc::LinkStepAll, &Loc::LinkRSCOAll, &Loc::LinkNtchAll},
           {&Loc::CheckStepAll, &Loc::CheckRSCOAll, &Loc::CheckNtchAll}, &Loc::PropagateAll);
}

void ZavRibFilOrderLoc::RunCascades() {
  ZavRfoCasc* cascades = _Container.CreateCasc();
  {
    const ZavTopHealPerf::Run timed(GetPerf(ZavRfoPerfs::CascChk));
    ForAll(&ZavRfoBFil::LinkCascades);
    cascades->ComputeResult();
  }
  const ZavTopHealPerf::Run timed(GetPerf(ZavRfoPerfs::CascPpg));
  cascades->Propagate();
  Collect(cascades->GetResult());
}

template <class Analysis>
bool ZavRibFilOrderLoc::Find(Analysis& analysis, ZavRfoPerfs::Step check, ZavRfoPerfs::Step propagation) {
  {
    const ZavTopHealPerf::Run timed(GetPerf(check));
    if (!analysis.Check()) return false;
  }
  const ZavTopHealPerf::Run timed(GetPerf(propagation));
  analysis.Propagate();
  return true;
}

void ZavRibFilOrderLoc::RunBosses() {
  ZavRfoBari* bosses = _Container.CreateBari();
  if (!Find(*bosses, ZavRfoPerfs::BariChk, ZavRfoPerfs::BariPpg)) return;
  bosses->March();
  Collect(bosses->GetBundles());
}

void ZavRibFilOrderLoc::RunStiffeners() {
  ZavRfoRaid* stiffeners = _Container.CreateRaid();
  if (Find(*stiffeners, ZavRfoPerfs::RaidChk, ZavRfoPerfs::RaidPpg)) Collect(stiffeners->GetBundles());
}

// --- What was recognised ----------------------------------------------------------------------------------------

void ZavRibFilOrderLoc::GetBossFaces(ZavListPtrZavFace& faces) const {
  for (int i = 1; i <= _Container.GetNbBosses(); ++i)
    if (const ZavRfoBoss* boss = _Container.GetBoss(i); boss->IsRecognised())
      ZavRfoContainer::GetFaces(boss->GetFaces(), faces);
}
void ZavRibFilOrderLoc::GetStifPlanarFaces(ZavListPtrZavFace& faces) const {
  for (const ZavRfoStif* stiffener : _Container.GetStifs())
    if (stiffener->IsRecognised()) ZavRfoContainer::GetFaces(stiffener->GetPlanarFaces(), faces);
}
void ZavRibFilOrderLoc::GetStifTritangentFaces(ZavListPtrZavFace& faces) const {
  for (const ZavRfoStif* stiffener : _Container.GetStifs())
    if (stiffener->IsRecognised()) ZavRfoContainer::GetFaces(stiffener->GetTritangentFaces(), faces);
}

// --- The outcome ------------------------------------------------------------------------------------------------

void ZavRibFilOrderLoc::Collect(const ZavListPtrZavRfoBFil& bundles) {
  for (const ZavRfoBFil* bundle : bundles) {
    if (bundle->IsEmpty() || !bundle->IsValid()) continue;
    ZavListPtrZavDeclarativeManifold fillets;
    bundle->GetManifolds(fillets);
    _Order.AppendIfAbsent(fillets);
  }
}

void ZavRibFilOrderLoc::CollectOrder() {
  ZavListPtrZavRfoBFil tritangent, others;
  for (int i = 1; i <= _Container.GetNbBFils(); ++i) {
    ZavRfoBFil* bundle = _Container.GetBFil(i);
    if (!bundle->IsEmpty() && bundle->IsValid()) (bundle->HasTritangentBone() ? tritangent : others).Append(bundle);
  }
  if (!others.IsEmpty() && _Context.GetDataLevel() >= ZavRfoLevel_SkipTritangents) tritangent.RemoveAll();
  _Tritangent = !tritangent.IsEmpty();
  Collect(others);
  Collect(tritangent);
}

// --- Bifurcations -----------------------------------------------------------------------------------------------

void ZavRibFilOrderLoc::PropagateAtBifurcations() {
  bool hasCorner = false;
  for (int i = 1; i <= _Container.GetNbJoins(); ++i)
    hasCorner = _Container.GetJoin(i)->IsSphericalCorner() || hasCorner;
  if (!hasCorner) return PropagateAll();

  ForAll(&ZavRfoBFil::PropagateAtBifurcation);
  int index;
  HTLpZavRfoBFil& waiting = *_Container.CreateBFilList(index);
  for (int i = 1; i <= _Container.GetNbBFils(); ++i)
    if (ZavRfoBFil* bundle = _Container.GetBFil(i);
        !bundle->IsEmpty() && bundle->IsValid() && bundle->HasBifurcationJoins())
      waiting.Insert(bundle);

  ZavListPtrZavRfoBFil selected;
  bool progressed = false;
  const bool merged = MergeAtBifurcations(waiting.Size(), selected, progressed);
  if (progressed && !merged) {
    if (selected.Size() != 1) THROW_BAD_TOPOLOGY();
    selected[1]->SetMerged();
  }
  for (int i = 1; i <= waiting.Size(); ++i) {
    ZavRfoBFil* bundle = waiting.Get(i);
    if (!progressed) {
      if (bundle->IsMerged()) THROW_BAD_TOPOLOGY();
      bundle->Propagate();
    } else if (!bundle->IsEmpty()) {
      if (bundle->IsMerged())
        bundle->FlushBifurcationJoins();
      else
        bundle->Invalidate();
    }
    bundle->CheckJoinsOnly();
  }
  _Container.DeleteBFilList(index);
}

// True when bundles met on a face. Otherwise the one with most corners may be selected.
bool ZavRibFilOrderLoc::MergeAtBifurcations(int nbBundles, ZavListPtrZavRfoBFil& selected, bool& progressed) {
  bool merged = false;
  for (int pass = 0; pass < 2 * nbBundles; ++pass) {
    bool onFace = false;
    const ZavListPtrZavRfoBFil next = SelectBifurcationBundles(onFace);
    if (next.IsEmpty() || (merged && !onFace)) break;
    selected = next;
    progressed = true;
    merged = merged || onFace;
    if (!merged) break;
    bool grew = false;
    for (ZavRfoBFil* bundle : selected) {
      const int before = bundle->GetNbBones();
      bundle->MergeAtBifurcation();
      grew = grew || bundle->GetNbBones() > before;
    }
    if (!grew) break;
  }
  return merged;
}

ZavListPtrZavRfoBFil ZavRibFilOrderLoc::SelectBifurcationBundles(bool& onFace) {
  constexpr int Both = 2, Undecided = 8;
  ZavListPtrZavRfoBFil candidates, selected;
  for (int i = 1; i <= _Container.GetNbBFils(); ++i)
    if (ZavRfoBFil* bundle = _Container.GetBFil(i);
        !bundle->IsEmpty() && bundle->IsValid() && bundle->HasBifurcationJoins())
      candidates.Append(bundle);
  if (candidates.Size() < 2) return selected;

  struct SharedFace {
    ZavTopRfoFac* face;
    int nbBundles, nbFaces, convexity;
  };
  std::vector<SharedFace> table;
  for (const ZavRfoBFil* bundle : candidates)
    for (ZavTopRfoFac* face : bundle->GetCommonSupportFaces()) {
      const int convexity = bundle->GetConvexity();
      const auto known =
          std::find_if(table.begin(), table.end(), [&](const SharedFace& entry) { return entry.face == face; });
      if (known == table.end()) {
        table.push_back({face, 1, bundle->GetNbFaces(), convexity});
        continue;
      }
      ++known->nbBundles;
      known->nbFaces += bundle->GetNbFaces();
      if (known->convexity != convexity && known->convexity != Both && known->convexity != Undecided)
        known->convexity = convexity == Undecided ? Undecided : Both;
    }
  std::erase_if(table, [](const SharedFace& entry) { return entry.nbBundles == 1; });

  if (!table.empty()) {
    // The face that most of the ribbons' faces lie around, if there is only one such face; or only one between outer
    // rounds.
    const int most = std::max_element(table.begin(), table.end(), [](const auto& a, const auto& b) {
                       return a.nbFaces < b.nbFaces;
                     })->nbFaces;
    std::erase_if(table, [&](const SharedFace& entry) { return entry.nbFaces < most; });
    if (table.size() > 1) std::erase_if(table, [](const SharedFace& entry) { return entry.convexity != 1; });
    if (table.size() != 1) return selected;
    for (ZavRfoBFil* bundle : candidates)
      if (bundle->GetCommonSupportFaces().Contains(table[0].face)) {
        bundle->SetBifurcationFace(table[0].face);
        selected.Append(bundle);
      }
    onFace = true;
    return selected;
  }
  int most = 0;
  for (ZavRfoBFil* bundle : candidates) {
    if (bundle->GetNbJoins() < most || bundle->GetNbJoins() == 0) continue;
    if (bundle->GetNbJoins() == most)
      selected.RemoveAll();
    else
      selected = {bundle};
    most = bundle->GetNbJoins();
  }
  return selected;
}
