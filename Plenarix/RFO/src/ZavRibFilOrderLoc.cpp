/*
 * Analyses one connected set of fillets for one kind of order. Run builds a model in the
 * container, with a ribbon for each fillet and a bundle for each bone, and then takes the path of
 * the asked kind. The step kinds link the bundles, check the links, propagate and collect, while
 * cascades, bosses and stiffeners leave the work to an analysis object made by the container. On
 * these paths the fillets end up in _Order without repeats, and the face getters read the
 * recognised bosses and stiffeners from the container.
 */
#include "ZavRibFilOrderLoc.h"

#include <algorithm>

#include "ZavRfoBFil.h"
#include "ZavRfoBari.h"
#include "ZavRfoBoss.h"
#include "ZavRfoCasc.h"
#include "ZavRfoLevel.h"
#include "ZavRfoLists.h"
#include "ZavRfoRaid.h"
#include "ZavRfoStif.h"
#include "ZavRibBone.h"
#include "ZavRibFilOrder.h"
#include "ZavRibGrowth.h"
#include "ZavRibJoin.h"
#include "ZavSoftwareConfiguration.h"
#include "ZavTopData.h"
#include "ZavTopOpIntError.h"
#include "ZavTopRibFac.h"
#include "ZavfynProjectPilot.h"

// A macro and not a function, so that __FILE__ and __LINE__ name the place that throws.
#define THROW_INVALID_INPUT() throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, __FILE__, __LINE__)

ZavRibFilOrderLoc::ZavRibFilOrderLoc(ZavGeoFactory* factory, const ZavTopData* topData, ZavLiveBody* liveBody,
                                     ZavDomain* shell, const ZavListPtrZavDeclarativeManifold& fillets,
                                     ZavRfoPerfs* perfs)
    : _Fillets(fillets),
      _Context(GetHoxLevel(topData->GetSoftwareConfiguration())),
      _Container(factory, topData, liveBody, shell),
      _Perfs(perfs) {
  // The container is given the address of a member, so this object must stay in place while the
  // container is used.
  _Container.SetContext(&_Context);
}

void ZavRibFilOrderLoc::Run(int spec) {
  // Measured in any case but printed only with _Perfs; the inner braces stop the timer before
  // Print reads it.
  ZavTopHealPerf whole;
  {
    const ZavTopHealPerf::Run timed(&whole);
    RunMode(spec);
  }
  if (_Perfs) whole.Print(ZavHoxOutput::GetOut(), " Perfs p_RunLocal     : ");
}

void ZavRibFilOrderLoc::RunMode(int spec) {
  // Bundles are made from the bones, so the model comes first, and the kinds of order below need
  // both.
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
  // Refuses a second Run on the same object as well as an empty set.
  if (_Container.GetNbRibbons() > 0 || _Fillets.IsEmpty()) THROW_INVALID_INPUT();
  for (ZavDeclarativeManifold* fillet : _Fillets) {
    if (ZavBoneFillet* bone = fillet->GetAsBoneFillet())
      _Container.CreateBone()->SetBoneFillet(bone);
    else if (ZavJointFillet* joint = fillet->GetAsJointFillet())
      _Container.CreateJoin()->SetJointFillet(joint);
    else
      THROW_INVALID_INPUT();
    // Relies on a new ribbon standing last in the container.
    _Container.GetRibbon(_Container.GetNbRibbons())->SetInput(true);
  }
  // Two passes, so that building starts after the initialising loop has ended. The count is read
  // again on each turn, so ribbons added meanwhile are reached too.
  for (int i = 1; i <= _Container.GetNbRibbons(); ++i) _Container.GetRibbon(i)->Init();
  for (int i = 1; i <= _Container.GetNbRibbons(); ++i) _Container.GetRibbon(i)->Build();
  // Has to come before BuildBundles, which takes the bones in their order.
  if (ZavMathDebug::IsEnv("ZavRFO_Reorder", "1")) _Container.ReorderBones();
}

void ZavRibFilOrderLoc::BuildBundles() {
  // A bundle starts with a single bone, and ribbons that are joints get no bundle of their own
  // here.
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
  // The timer covers the whole walk over the bundles, not a single bundle.
  const ZavTopHealPerf::Run timed(GetPerf(perf));
  ForAll(step);
}

void ZavRibFilOrderLoc::BuildGlobalLinksAll() {
  // Checking waits until the loop has built the links of all bundles; a check inside that loop
  // would see just a part of them.
  ForAll(&ZavRfoBFil::BuildGlobalPriorityLinks);
  for (int i = 1; i <= _Container.GetNbBFils(); ++i) _Container.GetBFil(i)->CheckGlobalPriorityLinks();
}

// --- Kinds of order ---------------------------------------------------------------------------------------------

void ZavRibFilOrderLoc::RunJoints() {
  // No links and no checks for this kind: the bundles are propagated as BuildBundles left them.
  PropagateAll();
  CollectOrder();
}

// Links tell which bundles were built after others; checks drop those that contradict each other.
void ZavRibFilOrderLoc::RunSteps(Steps links, Steps checks, Step propagate) {
  // The sequence is fixed: CreateLnkr comes before the links, the global links follow them, and
  // propagation works on what the checks have left.
  _Container.CreateLnkr();
  for (const Step link : links) (this->*link)();
  BuildGlobalLinksAll();
  for (const Step check : checks) (this->*check)();
  (this->*propagate)();
  CollectOrder();
}

using Loc = ZavRibFilOrderLoc;

void Loc::RunStepRsco(bool withPpln) {
  // Each link step has a check step of the same kind, so a kind added to one list needs its
  // partner in the other.
  if (withPpln)
    RunSteps({&Loc::LinkStepAll, &Loc::LinkRSCOAll, &Loc::LinkPplnAll},
             {&Loc::CheckStepAll, &Loc::CheckRSCOAll, &Loc::CheckPplnAll}, &Loc::PropagateAll);
  else
    RunSteps({&Loc::LinkStepAll, &Loc::LinkRSCOAll}, {&Loc::CheckStepAll, &Loc::CheckRSCOAll}, &Loc::PropagateAll);
}

void Loc::RunLinked(Step propagate) {
  // Two kinds of order share these steps and differ in the propagation, which is why it is an
  // argument.
  RunSteps({&Loc::LinkStepAll, &Loc::LinkRSCOAll, &Loc::LinkPplnAll, &Loc::LinkTrtgAll},
           {&Loc::CheckStepAll, &Loc::CheckRSCOAll, &Loc::CheckPplnAll, &Loc::CheckTrtgAll}, propagate);
}

void Loc::RunBifurcations() {
  // The data level or the variable brings in the Ntch links; otherwise the four link kinds of
  // RunLinked are used.
  if (_Context.GetDataLevel() >= ZavRfoLevel_Notches || ZavMathDebug::IsEnv("ZavRFO_ORDER_KEDG", "Yes"))
    RunBifurcationsExt();
  else
    RunLinked(&Loc::PropagateAtBifurcations);
}

void Loc::RunBifurcationsExt() {
  // CheckLoneBones goes ahead of the other checks and does nothing below its own data level.
  RunSteps({&Loc::LinkStepAll, &Loc::LinkRSCOAll, &Loc::LinkPplnAll, &Loc::LinkTrtgAll, &Loc::LinkNtchAll},
           {&Loc::CheckLoneBones, &Loc::CheckStepAll, &Loc::CheckRSCOAll, &Loc::CheckPplnAll, &Loc::CheckTrtgAll,
            &Loc::CheckNtchAll},
           &Loc::PropagateAtBifurcations);
}

void Loc::CheckLoneBones() {
  if (_Context.GetDataLevel() >= ZavHoxVersionLevel_RibFilOrder_JSup) ForAll(&ZavRfoBFil::CheckLoneBone);
}

void Loc::RunSRad() {
  // Refused before a link is made unless project level 17 is on; RunNtch has the same condition.
  if (!GetFYNProjectLevel(17)) THROW_INVALID_INPUT();
  RunSteps({&Loc::LinkStepAll, &Loc::LinkRSCOAll, &Loc::LinkSRadAll},
           {&Loc::CheckStepAll, &Loc::CheckRSCOAll, &Loc::CheckSRadAll}, &Loc::PropagateAll);
}

void Loc::RunNtch() {
  if (!GetFYNProjectLevel(17)) THROW_INVALID_INPUT();
  RunSteps({&Loc::LinkStepAll, &Loc::LinkRSCOAll, &Loc::LinkNtchAll},
           {&Loc::CheckStepAll, &Loc::CheckRSCOAll, &Loc::CheckNtchAll}, &Loc::PropagateAll);
}

template <class Bundle>
void ZavRibFilOrderLoc::Collect(const ZavListPtr<Bundle>& bundles) {
  // Keeps the order of the bundles and the first place of a shared fillet: {a, b} and then {b, c}
  // give a, b, c.
  for (const Bundle* bundle : bundles) {
    if (bundle->IsEmpty() || !bundle->IsValid()) continue;
    ZavListPtrZavDeclarativeManifold fillets;
    bundle->GetManifolds(fillets);
    _Order.AppendIfAbsent(fillets);
  }
}

void ZavRibFilOrderLoc::RunCascades() {
  ZavRfoCasc* cascades = _Container.CreateCasc();
  {
    const ZavTopHealPerf::Run timed(GetPerf(ZavRfoPerfs::CascChk));
    // The result is computed after the loop, when the cascades of all bundles are linked.
    ForAll(&ZavRfoBFil::LinkCascades);
    cascades->ComputeResult();
  }
  // Stands outside the braces, so propagation is timed apart from the check.
  const ZavTopHealPerf::Run timed(GetPerf(ZavRfoPerfs::CascPpg));
  cascades->Propagate();
  Collect(cascades->GetResult());
}

template <class Analysis>
bool ZavRibFilOrderLoc::Find(Analysis& analysis, ZavRfoPerfs::Step check, ZavRfoPerfs::Step propagation) {
  {
    const ZavTopHealPerf::Run timed(GetPerf(check));
    // A false Check ends the search: nothing is propagated, and the callers collect nothing. The
    // timer still stops, as its destructor runs on return.
    if (!analysis.Check()) return false;
  }
  const ZavTopHealPerf::Run timed(GetPerf(propagation));
  analysis.Propagate();
  return true;
}

void ZavRibFilOrderLoc::RunBosses() {
  ZavRfoBari* bosses = _Container.CreateBari();
  if (!Find(*bosses, ZavRfoPerfs::BariChk, ZavRfoPerfs::BariPpg)) return;
  // Runs after propagation and outside both timers of Find; Collect then takes the bundles as
  // March leaves them.
  bosses->March();
  Collect(bosses->GetBundles());
}

void ZavRibFilOrderLoc::RunStiffeners() {
  ZavRfoRaid* stiffeners = _Container.CreateRaid();
  if (Find(*stiffeners, ZavRfoPerfs::RaidChk, ZavRfoPerfs::RaidPpg)) Collect(stiffeners->GetBundles());
}

// --- What was recognised ----------------------------------------------------------------------------------------

void ZavRibFilOrderLoc::GetBossFaces(ZavListPtrZavFace& faces) const {
  // The container may also hold bosses that were not recognised, and these are passed over.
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

void ZavRibFilOrderLoc::CollectOrder() {
  ZavListPtrZavRfoBFil tritangent, others;
  for (int i = 1; i <= _Container.GetNbBFils(); ++i) {
    ZavRfoBFil* bundle = _Container.GetBFil(i);
    if (!bundle->IsEmpty() && bundle->IsValid()) (bundle->HasTritangentBone() ? tritangent : others).Append(bundle);
  }
  // Tritangent bundles are dropped only when there are others, so a set with nothing else still
  // gives an order.
  if (!others.IsEmpty() && _Context.GetDataLevel() >= ZavRfoLevel_SkipTritangents) tritangent.RemoveAll();
  // Has to follow the drop. With two other bundles and one tritangent, the flag is false from this
  // data level on and true below it; OrderAll uses it to hold the order back.
  _Tritangent = !tritangent.IsEmpty();
  // In a mixed order the tritangent fillets thus stand behind the others.
  Collect(others);
  Collect(tritangent);
}
