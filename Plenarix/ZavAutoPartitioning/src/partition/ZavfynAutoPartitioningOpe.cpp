#include "ZavfynAutoPartitioningOpe.h"

#include <limits>
#include <optional>

#include "CuttingEffort.h"
#include "EditEffort.h"
#include "MeasuredOnce.h"
#include "OperatorIdentifiers.h"
#include "RecordPart.h"
#include "WorkOnce.h"
#include "ZavBodyChecker.h"
#include "ZavHoxDiagnosis.h"
#include "ZavHoxIsUnderXJW.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavPersistentCellInfra.h"
#include "ZavPolesAside.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavThreadsApart.h"
#include "ZavTopCheckJournal.h"
#include "ZavUnicodeString.h"
#include "ZavfynAPUtilities.h"
#include "ZavfynAnalysisImpl.h"
#include "ZavfynBodyPartitionDemoTree.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynDebugGraph.h"
#include "ZavfynKestrumMeshabilityChecker.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynTrace.h"
#include "ZavfynUtilDebug.h"

using Tree = ZavfynBodyPartitionAdvancedTree;
using Configuration = ZavfynAutoPartition_Configuration;

namespace {
struct PartitionFindings {
  static constexpr short Newest = 4;
  double sweepableRate = 0;       // percent, by the boxes around the volumes
  std::vector<int> inconsistent;  // tags of the faces across which volumes do not agree on their directions
  bool knowsInconsistent = true;  // old records do not

  bool IsWhole() const { return ZavGetDefaultTolerance().IsEqual(sweepableRate, 100); }
  void Exchange(ZavOperatorRecord& record) {
    record.Double(sweepableRate, "");
    knowsInconsistent = record.Since(4);
    if (knowsInconsistent) record.Any(inconsistent);
  }
  bool IsSameAs(const PartitionFindings& other, ZavHoxOutput&, int) const {  // told by HasFindingsOf
    return ZavGetDefaultTolerance().IsEqual(sweepableRate, other.sweepableRate);
  }
  void Dump(ZavHoxOutput& output) const {
    output << "=====================================\n##Sweepable domains : "
           << (IsWhole() ? 100 : static_cast<int>(sweepableRate)) << " %";
  }
};
}  // namespace

class ZavfynAutoPartitioningImpl : public ZavfynRecordedAnalysis<PartitionFindings> {
 public:
  ZavfynAutoPartitioningImpl(ZavGeoFactory* factory, const ZavTopData& data, ZavBody& body,
                             const ZavListPtrZavCell& toPartition)
      : ZavfynRecordedAnalysis(factory, data, body), toPartition(toPartition) {}
  const ZavString* GetOperatorId() const override { return &OperatorIdentifiers::fynAutoPartitioning; }
  int RunPersistentOperator() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;
  void DumpOutput(ZavHoxOutput& output) override;
  PartitionFindings GetFindings() const override { return _Found; }
  bool HasFindingsOf(ZavMathStream& recorded, ZavHoxOutput& differences, int level) const override;
  void DumpFindingsOf(ZavMathStream& recorded, ZavHoxOutput& output) const override;

  ZavListPtrZavCell toPartition;
  bool makesOnePartition = false;
  bool makesDemo = false;
  std::vector<ZavListPtrZavBody> demo;
  // From the body that a recorded run gave.
  std::optional<int> recordedNbNewVolumes;
  bool looksAsRecorded = false;

  int GetNbNewVolumes(const ZavBody& partition) const {
    return partition.GetNbCells(3) - GetInputBody()->GetNbCells(3);
  }

 private:
  const char* GetTitle() const override { return "|     Auto Partitioning Operator    |"; }
  int GetTraceNumber() const override { return 73; }
  ZavListPtrZavCell GetMovedVolumes(const ZavPersistentBody& moved) const;
  ZavPersistentBody& WithPolesAside(ZavPersistentBody& body);
  ZavPersistentBody& WithThreadsApart(ZavPersistentBody& body, ZavListPtrZavCell& toCut);
  struct Partition {
    std::unique_ptr<Tree> tree;
    ZavListPtrZavFace inconsistent;
    bool isMerged = false;

    bool IsWhole() const { return tree->GetSweptShare() > 0.999; }
    bool HasNoRest() const { return tree->GetSweptShare() > 1 - 1e-6; }
    bool IsRefused() const { return !IsWhole() && tree->HasZeroLength(); }
    double GetWorth() const;
  };
  Partition CutByRules(ZavPersistentBody& body, const ZavListPtrZavCell& toCut, double enough);
  using CutOne = Tree::Node* (Tree::*)();
  void CutOneByOne(Partition& partition, double enough, CutOne cutOne);
  void CutRest(Partition& partition, CutOne cutOne);
  void CutLargest(Partition& partition);
  static void Judge(Partition& partition);
  static void MendBorders(Partition& partition);
  static bool LetAllAgree(Partition& partition);
  class BestWay;
  Partition CutInTheBestWay(ZavPersistentBody& body, const ZavListPtrZavCell& toCut);
  Partition CutUnlessStopped(ZavPersistentBody& body, const ZavListPtrZavCell& toCut);
  void CutUntilDone(Tree& tree);
  ZavListPtrZavFace LetVolumesAgree(Tree& tree);
  static bool MergeSoundly(Tree& tree);
  void ShowToDevelopers(const Tree& tree, const ZavListPtrZavFace& inconsistent, bool isMerged) const;
  int Refuse(const char* key);
  void WarnOfUnswept(const Tree& tree);
  void SetPartition(ZavPersistentBody* partition);

  PartitionFindings _Found;
  std::string _Grade;
  int _NbElements = 0, _Depth = 0;  // how much there was to cut
};

// Ordinary parts take the little one; those with hundreds of faces, or free-form ones, are done within some seconds.
// All ways to cut a solid share the last one.
constexpr double LittleEffort = 300, EnoughEffort = 900, ShortPlan = 1000, ShortestPlan = 600, LeastForPlans = 3500,
                 EffortForRest = 1200, EffortForEnd = 2000, EffortToAgree = 6000, MostEffort = 5500;

int ZavfynAutoPartitioningImpl::RunPersistentOperator() {
  for (const ZavCell* volume : toPartition)
    if (!volume || !GetInputBodyWithCheck()->Contains(volume)) ZAV_THROW(InvalidInputData);
  if (GetInputBody()->GetNbCells(3) == 0) return Refuse("TopOpInAutoPartitioningZeroPartition_ERR_9120");
  ZavPersistentBody* moved = ZavfynAPUtilities::ApplyAlgoStabilityTransformation(GetInputPersistentBody());
  GetPersistentContext()->SetProgress(0);
  RemoveAllWarnings();
  constexpr double Endless = 1e6;
  const EditEffort whole(Endless);  // counts from nothing, so that the same solid is always cut alike
  const MeasuredOnce faces;
  const WorkOnce cuts;
  ZavPersistentBody& given = WithPolesAside(moved ? *moved : *GetInputPersistentBody());
  ZavListPtrZavCell toCut = &given == GetInputPersistentBody() ? toPartition : GetMovedVolumes(given);
  ZavPersistentBody& body = WithThreadsApart(given, toCut);
  const auto [made, inconsistent, isMerged] = CutUnlessStopped(body, toCut);
  Tree& tree = *made;
  _Found = {};
  for (const ZavFace* face : inconsistent) _Found.inconsistent.push_back(static_cast<int>(face->GetTag()));
  tree.NameBodies();
  demo.clear();
  if (makesDemo || (ZavHoxIsUnderXJW::IsUnderXJW() && ZavMathDebug::IsEnv("AUTO_PARTITIONING_DEMO_MODE", "1")))
    demo = ZavfynBodyPartitionDemoTree(tree.GetRoot()).GetDemoBodies(*GetFactory());
  _Grade = tree.GetGradeLetter();
  _NbElements = tree.GetNbSweepableElements();
  _Depth = tree.GetDepth();
  const bool isSweepable = tree.AreAllLeavesSweepable();
  _Found.sweepableRate = 100 * ZavfynAPUtilities::ComputeBoundingBoxesVolume(tree.GetLeafBodies(true)) /
                         ZavfynAPUtilities::ComputeBoundingBoxesVolume(tree.GetLeafBodies(false));
  ShowToDevelopers(tree, inconsistent, isMerged);
  const bool isCut = GetNbNewVolumes(*tree.GetLatestGlobalBody()->GetBody()) > 0;
  if (!isSweepable && !isCut)
    return Refuse(tree.IsTooComplex() ? "TopOpInAutoPartitioningTooComplex"
                                      : "TopOpInAutoPartitioningZeroPartition_ERR_9120");
  if (!isSweepable && tree.HasZeroLength()) return Refuse("TopOpInAutoPartitioningBadQualityPartition_ERR_9121");
  SetPartition(moved   ? ZavfynAPUtilities::ApplyInverseAlgoStabilityTransformation(tree.GetLatestGlobalBody())
               : isCut ? tree.GetLatestGlobalBody()
                       : GetInputPersistentBody());
  if (GetFYNProjectStatus(43))
    if (const auto mesher = ZavCreatefynKestrumMeshabilityChecker(GetFactory()))
      mesher->CheckMeshability(GetResult());   // for its own protocol: the partition stands either way
  GetPersistentCellInfra()->CleanLastError();  // of cuts that did not work
  WarnOfUnswept(tree);
  GetPersistentContext()->SetProgress(100);
  return 0;
}

// Balls in corners can be walls of a sweep when no pole of their surface lies on them.
ZavPersistentBody& ZavfynAutoPartitioningImpl::WithPolesAside(ZavPersistentBody& body) {
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto turn = ZavCreateBodyOperator<ZavPolesAside>(GetFactory(), &data, body.GetBody());
  ZavPersistentBody* turned = GetPersistentCellInfra()->RunTopOperator(turn.get(), {&body}, GetPersistentContext());
  return turned ? *turned : body;
}

// Nothing sweeps along a thread that runs out at an end of its hole or shank, and its faces take very long to cut. So
// threads are volumes of their own, which stay as they are.
ZavPersistentBody& ZavfynAutoPartitioningImpl::WithThreadsApart(ZavPersistentBody& body, ZavListPtrZavCell& toCut) {
  if (makesOnePartition || !toCut.IsEmpty() || body.GetBody()->GetNbCells(3) > 1) return body;
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  const ZavTopData data(GetSoftwareConfiguration(), &journal);
  const auto part = ZavCreateBodyOperator<ZavThreadsApart>(GetFactory(), &data, body.GetBody());
  ZavPersistentBody* apart = GetPersistentCellInfra()->RunTopOperator(part.get(), {&body}, GetPersistentContext());
  if (!apart || part->GetOthers().IsEmpty()) return body;
  toCut = part->GetOthers();
  return *apart;
}

// On the body that developers have moved to see whether it is cut in the same way. It keeps the order of its volumes.
ZavListPtrZavCell ZavfynAutoPartitioningImpl::GetMovedVolumes(const ZavPersistentBody& moved) const {
  ZavListPtrZavCell before, after, volumes;
  GetInputBody()->GetAllCells(3, before);
  moved.GetBody()->GetAllCells(3, after);
  for (const ZavCell* volume : toPartition) volumes.Append(after[before.Locate(volume)]);
  return volumes;
}

// --- Ways to cut ------------------------------------------------------------------------------------------------

// In percent of the material. A partition without rest is worth far more, and even more with a good mesh: beside a
// rest that cannot be swept, the grade of the others says little. Each further volume has to bring something. Least of
// all is one that was not even tried to cut, or that would be refused.
double ZavfynAutoPartitioningImpl::Partition::GetWorth() const {
  constexpr double OfAll = 1000, OfSpecks = 20, OfGrade = 5;
  const double share = tree->GetSweptShare(), OfVolume = IsWhole() ? 0.5 : 0.1;
  if (IsRefused() || (share == 0 && tree->GetStep() == 0))
    return -OfVolume * tree->GetLatestGlobalBody()->GetBody()->GetNbCells(2);
  return 100 * share + (IsWhole() ? OfAll + OfGrade * tree->GetGrade() : 0) + (HasNoRest() ? OfSpecks : 0) -
         OfVolume * static_cast<double>(tree->GetLeaves().size());
}

ZavfynAutoPartitioningImpl::Partition ZavfynAutoPartitioningImpl::CutByRules(ZavPersistentBody& body,
                                                                             const ZavListPtrZavCell& toCut,
                                                                             double enough) {
  Partition made{std::make_unique<Tree>(*this, body, toCut), {}};
  const CuttingEffort effort(enough);
  CutUntilDone(*made.tree);
  made.inconsistent = LetVolumesAgree(*made.tree);
  made.isMerged = !makesOnePartition && MergeSoundly(*made.tree);
  Judge(made);
  return made;
}

// One volume after the other. A cut that takes those beside it more than it brings is taken back.
void ZavfynAutoPartitioningImpl::CutOneByOne(Partition& partition, double enough, CutOne cutOne) {
  constexpr double Speck = 1e-6;
  const CuttingEffort effort(enough);
  Tree& tree = *partition.tree;
  for (;;) {
    const int before = tree.GetStep();
    const double swept = tree.GetSweptShare();
    Tree::Node* cut = (tree.*cutOne)();
    if (cut || before == 0) Judge(partition);
    if (!cut) return;
    const bool isWorthIt = cutOne != &Tree::CutOneWithNeighbour || tree.GetSweptShare() > swept + Speck;
    if (isWorthIt && tree.GetSweptShare() >= swept) continue;
    tree.RollBack(before);
    Judge(partition);
  }
}

// What is too much for one plan is parted step by step: a cut stays when the plans for its pieces bring something.
void ZavfynAutoPartitioningImpl::CutLargest(Partition& partition) {
  constexpr double Least = 0.02;  // of the material
  constexpr int MostInVain = 7;
  Tree& tree = *partition.tree;
  for (int inVain = 0; inVain < MostInVain && CuttingEffort::GetLeft() > LittleEffort;) {
    const int before = tree.GetStep();
    const double worth = partition.GetWorth(), swept = tree.GetSweptShare();
    if (!tree.BeginLargest()) return;
    Judge(partition);
    CutOneByOne(partition, ShortestPlan, &Tree::CutOneAsPlanned);
    const bool isWorthIt = partition.GetWorth() > worth && tree.GetSweptShare() > swept + Least;
    inVain = isWorthIt ? 0 : inVain + 1;
    if (inVain == 0) continue;
    tree.RollBack(before);
    Judge(partition);
  }
}

void ZavfynAutoPartitioningImpl::Judge(Partition& partition) {
  partition.inconsistent = partition.tree->ComputeInconsistentInterfaces();
  partition.tree->GradeSweepableBodies();
}

// A single border without length would refuse all of it. Further cuts often take it away: so this comes at last.
void ZavfynAutoPartitioningImpl::MendBorders(Partition& partition) {
  constexpr int Most = 4;
  const int before = partition.tree->GetStep();
  for (int time = 0; time < Most && partition.IsRefused() && partition.tree->JoinAtZeroLength(); ++time)
    Judge(partition);
  if (!partition.IsRefused() || partition.tree->GetStep() == before) return;
  partition.tree->RollBack(before);
  Judge(partition);
}

// Rules cut ordinary solids at once. What they leave, or cut into many pieces, may be better cut by a plan for the
// whole. A short one mostly does better than a long one: what it leaves gets plans of its own. So do several that each
// begin with another cut. Then the rules get more time, and plans for what is left. The best partition so far is kept;
// all share one effort, of which each step gets at least what it needs.
class ZavfynAutoPartitioningImpl::BestWay {
 public:
  BestWay(ZavfynAutoPartitioningImpl& run, ZavPersistentBody& body, const ZavListPtrZavCell& toCut)
      : _Run(run), _Body(body), _ToCut(toCut), _Effort(std::in_place, MostEffort) {}

  Partition Find() {
    _Best = _Run.CutByRules(_Body, _ToCut, LittleEffort);
    if (IsGoodEnough()) return std::move(_Best);
    _SweptByRules = GetSwept();
    _CouldDoMore = _Best.tree->IsTooComplex() && _Best.tree->GetStep() > 0;
    LeaveAtLeast(LeastForPlans);  // free forms are counted several times
    _IsDone = _Best.HasNoRest();  // though a plan may do it in fewer volumes
    _IsPlanned = Plan(_IsDone ? LittleEffort : ShortPlan);
    if (IsHopeless()) return std::move(_Best);
    if (!_IsDone && !_Best.IsWhole()) PlanWithFewWalls();
    if (!_IsDone && !_Best.IsWhole()) PlanOtherwise();
    std::optional<Partition> inLayers;
    if (GetSwept() < Great) inLayers = PlanInLayers();
    if (inLayers && inLayers->tree->GetSweptShare() >= Great) TakeBetter(inLayers);
    LeaveAtLeast(EffortForRest);  // the last step of a plan may take more than it was given
    GiveRulesMoreTime();
    CutWhatIsLeft();
    LetVolumesAgree();
    if (inLayers && TakeBetter(inLayers)) CutWhatIsLeft(), LetVolumesAgree();
    if (!IsLarge() && HasSpecks()) PlanOnceMore();
    if (HasSpecks() && CutSpecks()) LetVolumesAgree();
    if (IsLarge() && HasSpecks()) PlanOnceMore();
    return std::move(_Best);
  }

 private:
  static constexpr double Little = 0.1, Promising = 0.25, Much = 0.5, Great = 0.93,
                          NearlyWhole = 0.95;  // shares swept

  double GetSwept() const { return _Best.tree->GetSweptShare(); }
  // Turned parts are cut for a better mesh, which is not always what comes out.
  bool IsGoodEnough() const {
    constexpr std::size_t FewVolumes = 2;
    const bool couldStay = _Best.tree->GetStep() > 0 && _Best.tree->GetRoot().IsSweepable();
    return _Best.IsWhole() && !couldStay && _Best.tree->GetLeaves().size() <= FewVolumes;
  }
  // A short plan that took all effort there was, and swept nothing, says what longer ones would do.
  bool IsHopeless() const { return GetSwept() == 0 && CuttingEffort::IsSpent() && !ZavHasOtherPlans(*_Body.GetBody()); }
  bool KeepBetter(Partition other) {
    if (other.tree->GetSweptShare() > GetSwept()) MendBorders(other);
    const bool isBetter = other.GetWorth() > _Best.GetWorth();
    if (isBetter) std::swap(other, _Best);
    other.tree->RollBack(0);
    return isBetter;
  }
  void LeaveAtLeast(double effort) {
    const double left = std::max(CuttingEffort::GetLeft(), effort);
    _Effort.reset(), _Effort.emplace(left);
  }

  bool Plan(double enough, std::optional<ZavSweepPlanScope> beginning = {}, bool alsoRest = true) {
    std::optional<Partition> planned = MakePlan(enough, beginning, alsoRest);
    return planned && KeepBetter(std::move(*planned));
  }
  std::optional<Partition> MakePlan(double enough, std::optional<ZavSweepPlanScope> beginning, bool alsoRest) {
    Partition planned{std::make_unique<Tree>(_Run, _Body, _ToCut), {}};
    if (beginning) {
      if (!planned.tree->BeginWith(*beginning)) return {};
      Judge(planned);
    }
    _Run.CutOneByOne(planned, enough, &Tree::CutOneAsPlanned);
    const double promising = beginning ? NearlyWhole : Promising;
    if (alsoRest && !_IsDone && planned.tree->GetSweptShare() > promising && !planned.HasNoRest()) {
      const CuttingEffort ofRest(std::min(1.2 * enough, EffortForRest));
      _Run.CutRest(planned, &Tree::CutOneAsPlanned);
    }
    return planned;
  }
  // What comes after has as much effort as without this.
  void PlanWithFewWalls() {
    const double left = CuttingEffort::GetLeft();
    _Effort.reset(), _Effort.emplace(LeastForPlans);
    _IsPlanned |= Plan(ShortPlan, {{ZavSweepPlanScope::VolumeWithFewWalls}});
    _Effort.reset(), _Effort.emplace(left);
  }
  // With other cuts to begin with, and then for longer, unless that would only find the same again.
  void PlanOtherwise() {
    constexpr int MostBeginnings = 4;
    if (GetSwept() > Much && GetSwept() < Great) return;  // others never caught up with such a plan
    const bool isPromising = GetSwept() > Promising, isBegun = _IsPlanned && GetSwept() > Much;
    LeaveAtLeast(isPromising ? LeastForPlans : EffortForEnd);
    for (int beginning = 0; beginning < MostBeginnings && !_Best.IsWhole() && CuttingEffort::GetLeft() > EffortForRest;
         ++beginning)
      _IsPlanned |= Plan(ShortestPlan, {{ZavSweepPlanScope::HelpfulSurface, beginning}});
    if (isBegun || GetSwept() >= (isPromising ? Much : NearlyWhole)) return;
    LeaveAtLeast(LeastForPlans);
    _IsPlanned |= Plan(CuttingEffort::GetLeft() - EffortForRest);
  }
  // Takes seconds, and brings little where others did well. What is not nearly whole waits until the others have had
  // their steps: these may do better.
  std::optional<Partition> PlanInLayers() {
    constexpr double Enough = 9000;  // to compare directions; what comes after has no more than before
    constexpr int Many = 80;         // faces
    if (_Body.GetBody()->GetNbCells(2) > Many) return {};
    const double left = CuttingEffort::GetLeft();
    _Effort.reset(), _Effort.emplace(Enough);
    std::optional<Partition> planned = MakePlan(ShortestPlan, {{ZavSweepPlanScope::VolumeInLayers}}, true);
    _Effort.reset(), _Effort.emplace(left);
    return planned;
  }
  bool TakeBetter(std::optional<Partition>& other) {
    const bool isBetter = KeepBetter(std::move(*other));
    other.reset();
    _IsPlanned |= isBetter;
    return isBetter;
  }
  void GiveRulesMoreTime() {
    constexpr double Worthwhile = 0.1;  // of what the plan did: with less the rules never caught up
    const double swept = GetSwept();
    if (_CouldDoMore && swept < Much && _SweptByRules >= Worthwhile * swept &&
        KeepBetter(_Run.CutByRules(_Body, _ToCut, EnoughEffort)))
      _IsPlanned = false;
  }
  void CutWhatIsLeft() {
    if (GetSwept() > Promising) LeaveAtLeast(EffortForEnd);
    if (!_Best.HasNoRest()) _Run.CutRest(_Best, _IsPlanned ? &Tree::CutOneAsPlanned : &Tree::CutOneByRules);
    if (GetSwept() >= Much) return;
    LeaveAtLeast(LeastForPlans);
    _Run.CutLargest(_Best);
  }
  void LetVolumesAgree() {
    constexpr int MostTimes = 3;
    const int before = _Best.tree->GetStep();
    bool doMoreAgree = GetSwept() > Much;
    for (int time = 0; time < MostTimes && doMoreAgree && !_Best.HasNoRest(); ++time) {
      LeaveAtLeast(EffortToAgree);
      doMoreAgree = LetAllAgree(_Best);
    }
    if (_Best.tree->GetStep() == before) return;
    _Best.isMerged = MergeSoundly(*_Best.tree);
    Judge(_Best);
  }
  bool HasSpecks() const { return GetSwept() > NearlyWhole && !_Best.HasNoRest(); }
  bool IsLarge() const {
    constexpr int Few = 60;  // faces
    return _Body.GetBody()->GetNbCells(2) > Few;
  }
  // Specks are worth a longer plan, but only as a whole: it leaves others. That of a large solid rarely does better
  // than to cut its specks.
  void PlanOnceMore() {
    constexpr double EnoughForSpecks = 1600;
    LeaveAtLeast(LeastForPlans);
    if (!Plan(EnoughForSpecks, {}, false) || _Best.HasNoRest()) return;
    LeaveAtLeast(EffortForEnd);
    _Run.CutRest(_Best, &Tree::CutOneAsPlanned);
    LetVolumesAgree();
  }
  // When all others agree, those that are left often do with one neighbour. Says whether that takes any away.
  bool CutSpecks() {
    const double before = GetSwept();
    LeaveAtLeast(EffortForRest);
    _Run.CutRest(_Best, &Tree::CutOneWithNeighbour);
    return GetSwept() > before;
  }

  ZavfynAutoPartitioningImpl& _Run;
  ZavPersistentBody& _Body;
  const ZavListPtrZavCell& _ToCut;
  std::optional<CuttingEffort> _Effort;
  Partition _Best;
  double _SweptByRules = 0;
  bool _CouldDoMore = false, _IsDone = false, _IsPlanned = false;
};

ZavfynAutoPartitioningImpl::Partition ZavfynAutoPartitioningImpl::CutInTheBestWay(ZavPersistentBody& body,
                                                                                  const ZavListPtrZavCell& toCut) {
  return makesOnePartition ? CutByRules(body, toCut, EnoughEffort) : BestWay(*this, body, toCut).Find();
}

// Volumes that were planned one after the other leave some that fit none of their neighbours.
bool ZavfynAutoPartitioningImpl::LetAllAgree(Partition& partition) {
  Tree& tree = *partition.tree;
  const int before = tree.GetStep();
  const double worth = partition.GetWorth();
  if (!tree.LetAllAgree()) return false;
  Judge(partition);
  if (partition.GetWorth() > worth) return true;
  tree.RollBack(before);
  Judge(partition);
  return false;
}

// Each step asks the caller on its own, and one that is stopped may just leave its volume as it is. So the first yes
// counts for the whole run.
ZavfynAutoPartitioningImpl::Partition ZavfynAutoPartitioningImpl::CutUnlessStopped(ZavPersistentBody& body,
                                                                                   const ZavListPtrZavCell& toCut) {
  struct Caller {
    explicit Caller(ZavfynPersistentContext& run) : run(run), wantsToStop(run.GetInterruptCallback()) {
      if (wantsToStop)
        run.SetInterruptCallback([this](int checkpoint) {
          if (!this->run.GetInterruptionRequested() && wantsToStop(checkpoint))
            this->run.SetInterruptionRequested(true);
          return this->run.GetInterruptionRequested();
        });
    }
    ~Caller() { run.SetInterruptCallback(wantsToStop); }
    ZavfynPersistentContext& run;
    const ZavfynPersistentContext::InterruptCallback wantsToStop;
  } const caller(*GetPersistentContext());
  Partition partition = CutInTheBestWay(body, toCut);
  if (GetInterruptionRequested()) ZAV_THROW(Interrupt);
  return partition;
}

// What a plan cannot cut is often easy for the rules, and the other way round: they take turns until neither goes on.
// The best of all that counts, as some cuts only help together with the next ones.
void ZavfynAutoPartitioningImpl::CutRest(Partition& partition, CutOne cutOne) {
  constexpr double OfRest = 1000;  // beside few that are left, the number of the others says little
  Tree& tree = *partition.tree;
  const auto rate = [&] { return partition.GetWorth() + (partition.IsRefused() ? 0 : OfRest * tree.GetSweptShare()); };
  int best = tree.GetStep();
  double most = rate();
  int inVain = 0;
  do {
    const int before = tree.GetStep();
    CutOneByOne(partition, MostEffort, cutOne);
    if (const double now = rate(); now > most) best = tree.GetStep(), most = now;
    inVain = tree.GetStep() > before ? 0 : inVain + 1;
    cutOne = cutOne == &Tree::CutOneAsPlanned       ? &Tree::CutOneWithNeighbour
             : cutOne == &Tree::CutOneWithNeighbour ? &Tree::CutOneByRules
                                                    : &Tree::CutOneAsPlanned;
  } while (inVain < 3 && !partition.HasNoRest());
  if (tree.GetStep() == best) return;
  tree.RollBack(best);
  Judge(partition);
}

// What the rules for any solid leave goes once more through those for a final check, as long as these cut something.
void ZavfynAutoPartitioningImpl::CutUntilDone(Tree& tree) {
  const bool backtracks = GetFYNProjectStatus(44);
  if (makesOnePartition) {
    tree.Compute(Configuration::Normal, 1, backtracks);
    return;
  }
  tree.Compute(Configuration::Normal, Tree::AnyDepth, backtracks);
  while (tree.Compute(Configuration::FinalCheck, Tree::AnyDepth, backtracks)) {
  }
}

// Cuts volumes that can be swept, but not together with their neighbours, as long as that helps. Gives the faces across
// which they still disagree.
ZavListPtrZavFace ZavfynAutoPartitioningImpl::LetVolumesAgree(Tree& tree) {
  const bool backtracks = GetFYNProjectStatus(44);
  const int depth = makesOnePartition ? 1 : Tree::AnyDepth;
  ZavListPtrZavFace faces = tree.ComputeInconsistentInterfaces();
  while (!faces.IsEmpty() && tree.AreAllLeavesSweepable()) {
    const int best = tree.GetStep();
    if (!tree.Compute(Configuration::InconsistentSweepDirection, depth, backtracks)) break;
    while (!makesOnePartition && tree.Compute(Configuration::FinalCheck, depth, backtracks)) {
    }
    const ZavListPtrZavFace now = tree.ComputeInconsistentInterfaces();
    if (!tree.AreAllLeavesSweepable() || now.Size() >= faces.Size()) {
      tree.RollBack(best);
      return tree.ComputeInconsistentInterfaces();
    }
    faces = now;
  }
  return faces;
}

// Better more volumes than an unsound one, or one that its neighbours do not agree with.
bool ZavfynAutoPartitioningImpl::MergeSoundly(Tree& tree) {
  const int last = tree.GetStep();
  const ZavBody* apart = tree.GetLatestGlobalBody()->GetBody();
  const double swept = tree.GetSweptShare();
  if (!tree.AutoMerge()) return false;
  tree.ComputeInconsistentInterfaces();
  constexpr double Same = 1e-6;
  const bool isSound =
      tree.GetSweptShare() > swept - Same && ZavBodyChecker::IsValid(tree.GetLatestGlobalBody()->GetBody(), apart);
  if (!isSound) tree.RollBack(last);
  return isSound;
}

void ZavfynAutoPartitioningImpl::ShowToDevelopers(const Tree& tree, const ZavListPtrZavFace& inconsistent,
                                                  bool isMerged) const {
  if (const auto graph = ZavfynDebugGraph::CreateIfAskedFor()) tree.AddToDebugGraph(*graph, isMerged);
  if (IsWatched()) tree.WriteTraces();
  if (!GetFYNTraceOuput()) return;
  const char* scenario = ZavMathXJW::GetCurrentScenario();
  FYNTraceMessage1Run("#Sweepable domains " + ZavUnicodeString::FromNumber(_Found.sweepableRate).ToStdString() + " %" +
                      (scenario ? std::string(" CaseName ") + scenario : ""));
  if (const std::string rollBacks = tree.DescribeRollBacks(); !rollBacks.empty()) FYNTraceMessage1Run(rollBacks);
  tree.ColorizeLeaves();
  ZavListPtrZavEdge borders;
  ZavRiloShapeUtilities::GetEdgesFromFaces(inconsistent, borders);
  ZavfynUtilDebug::PutColorOnList(borders, 15, 0, 0);
}

// Shows the volumes that cannot be swept, and says how much of the material they are.
void ZavfynAutoPartitioningImpl::WarnOfUnswept(const Tree& tree) {
  ZavListPtrZavCell cut, result, unswept;
  tree.GetLatestGlobalBody()->GetBody()->GetAllCells(3, cut);  // the result may be a copy of it, in the same order
  GetResult()->GetAllCells(3, result);
  for (const Tree::Node* leaf : tree.GetLeaves())
    if (!leaf->IsSwept()) unswept.Append(result[cut.Locate(leaf->volume)]);
  if (unswept.IsEmpty() || GetWarningMode() == NoWarnings) return;
  const double left = 1 - tree.GetSweptShare(true);
  const auto warn = [&](const char* key) {
    const auto warning = SharedPtr<ZavHoxDiagnosis>::Take(new ZavHoxDiagnosis(key));
    warning->SetLocation({ZavfynBodyUtil::CreateBodyByExtract(unswept)});
    warning->SetRequest(ZavUnicodeString::FromNumber(std::ceil(100 * left)).ToStdString() + " %");
    AppendWarning(warning.get());
  };
  const char* const key =
      left < 0.5 ? "TopOpInAutoPartitioningPartlyUnsweepable" : "TopOpInAutoPartitioningMostlyUnsweepable";
  warn(key);
  ZavListPtrZavCell sides;
  for (const ZavCell* volume : unswept) volume->GetCells(2, sides);
  GetPersistentCellInfra()->SetLastWarning(key, sides);
  if (tree.IsTooComplex()) warn("TopOpInAutoPartitioningTooComplex");
}

int ZavfynAutoPartitioningImpl::Refuse(const char* key) {
  GetPersistentCellInfra()->SetLastError(key);
  SetPersistentBodyResultAndLastJournalResult(nullptr, nullptr);
  return 1;
}

void ZavfynAutoPartitioningImpl::SetPartition(ZavPersistentBody* partition) {
  if (partition != GetInputPersistentBody()) partition->GetBody()->SetName("AutoPartitioning Output");
  auto journal = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
  GetPersistentCellInfra()->FillHoxJournal(partition, journal.get(), {GetInputPersistentBody()});
  SetPersistentBodyResultAndLastJournalResult(partition, journal.release());
}

// --- Records and dumps ------------------------------------------------------------------------------------------

namespace {
struct PartitioningInputs {
  static constexpr short Newest = 4;
  ZavListPtrZavCell toPartition;
  bool makesOnePartition = false;
  void Exchange(ZavOperatorRecord& record) {
    bool hasCells = !toPartition.IsEmpty();
    int mode = makesOnePartition;
    if (record.Since(2)) record.Flag(hasCells, "");
    if (record.Since(2) && hasCells) record.Objects(toPartition);
    if (record.Since(3)) record.Long(mode, "");
    makesOnePartition = mode == 1;
  }
};
}  // namespace

void ZavfynAutoPartitioningImpl::WriteInput(ZavMathStream& stream) {
  ZavfynAnalysisImpl::WriteInput(stream);
  ZavWriteInputs(stream, PartitioningInputs{toPartition, makesOnePartition});
}

// Where a harness runs several, tags alone say little.
static std::string OfScenario(const char* before = "_") {
  const char* scenario = ZavMathXJW::GetCurrentScenario();
  return scenario ? std::string(before) + scenario : "";
}

void ZavfynAutoPartitioningImpl::Dump(ZavHoxOutput& output) {
  ZavfynAnalysisImpl::Dump(output);
  output << "--- Run Mode ---\n" << (makesOnePartition ? "# One Partition\n" : "# All Partitions\n");
  if (!toPartition.IsEmpty()) {
    output << "--- To Partition Cell list (" << toPartition.Size() << ") ---\n";
    ZavfynUtilDebug::DumpList(toPartition, "ToPartitionCellList", output);
  }
  output << "##AutoPartitionInput :  inputBody Tag" << GetInputBody()->GetTag() << OfScenario() << "\n";
  if (ZavfynAPUtilities::IsAlgoStabilityCheckActive()) ZavfynAPUtilities::DumpAlgoStabilityTransformation(output);
}

// Volumes that neighbours surround on all sides.
static ZavListPtrZavCell GetInternalVolumes(ZavBody* partition) {
  ZavListPtrZavFace shared;
  ZavfynBodyUtil::GetInterfacesFromNonManifoldBody(partition, shared);
  ZavListPtrZavCell volumes, inside;
  partition->GetAllCells(3, volumes);
  for (ZavCell* volume : volumes) {
    ZavListPtrZavCell cells;
    ZavListPtrZavFace faces;
    volume->GetCells(2, cells);
    ZavRiloShapeUtilities::GetFaces(cells, faces);
    if (faces.Difference(shared).IsEmpty()) inside.Append(volume);
  }
  return inside;
}

void ZavfynAutoPartitioningImpl::DumpOutput(ZavHoxOutput& output) {
  ZavPersistentExtTopOperator::DumpOutput(output);
  output << "\n#     _InconsistentSweepDirectionFaceList (" << _Found.inconsistent.size()
         << ") :";  // as lists are dumped
  for (const int tag : _Found.inconsistent) output << " " << tag;
  output << "\n\n";
  _Found.Dump(output);
  if (ZavBody* result = GetResult()) {
    output << OfScenario(" for ") << " input Tag" << GetInputBody()->GetTag() << OfScenario() << " output Tag"
           << result->GetTag() << OfScenario() << " nbPart " << GetNbNewVolumes(*result) << " InconsistentDirection "
           << static_cast<int>(_Found.inconsistent.size());
    if (_Found.IsWhole() && _Found.inconsistent.empty()) output << " QualityGrade " << _Grade;
    const ZavListPtrZavCell inside = GetInternalVolumes(result);
    if (!inside.IsEmpty())
      output << "\n##Internal Volume" << (inside.Size() == 1 ? "" : "s") << " : " << inside.Size() << "\n";
    for (const ZavCell* volume : inside) output << "  - " << volume->GetTag() << "\n";
    output << "\n##Complexity" << OfScenario(" | ") << " | ribbons | " << _NbElements << " | faces | "
           << GetInputBody()->GetNbCells(2) << " | depth | " << _Depth << " | nbpartitions | " << result->GetNbCells(3)
           << (_Found.IsWhole() ? "| FullySweepable |" : "");
  }
  output << "\n";
}

void ZavfynAutoPartitioningImpl::DumpFindingsOf(ZavMathStream& recorded, ZavHoxOutput& output) const {
  PartitionFindings before;
  if (ZavReadOutputs(recorded, *GetFactory(), before) < 0) return;
  if (before.knowsInconsistent)
    output << "\n_pRefInconsistentSweepDirectionFaceList->Size () = " << static_cast<int>(before.inconsistent.size())
           << "\n";
  output << "=====================================\n##Reference Sweepable domains : " << before.sweepableRate << " %";
}

// In words that say at a glance whether a change of the rules did any good.
static std::string DescribeChange(double rate, double before, int nbNew, const std::optional<int>& nbNewBefore) {
  const auto text = [](double number) { return ZavUnicodeString::FromNumber(number).ToStdString(); };
  const bool isSame = ZavGetDefaultTolerance().IsEqual(rate, before), isWorse = !isSame && rate < before;
  const int more = nbNewBefore ? nbNew - *nbNewBefore : 0;
  std::string change = isWorse               ? " Regression - "
                       : !isSame || more < 0 ? " Improvement - "
                       : more > 0            ? " Regression - "
                                             : " Neutral - ";
  if (isSame)
    change += "Same Result Rate : " + text(rate);
  else
    change += std::string("Result Rate ") + (isWorse ? "lower" : "higher") + " than previous one : " + text(rate) +
              (isWorse ? " < " : " > ") + text(before);
  if (!nbNewBefore) return change;
  if (more == 0) return change + " and same number of partitions : " + std::to_string(nbNew);
  return change + ((more > 0) == isWorse ? " and " : " but ") + (more > 0 ? "more" : "less") +
         " partitions : " + std::to_string(nbNew) + (more > 0 ? " > " : " < ") + std::to_string(*nbNewBefore);
}

// Only the share that can be swept counts. With a mesher at hand its verdict does, whatever was recorded.
bool ZavfynAutoPartitioningImpl::HasFindingsOf(ZavMathStream& recorded, ZavHoxOutput& differences, int) const {
  if (GetFYNProjectStatus(43))
    if (const auto mesher = ZavCreatefynKestrumMeshabilityChecker(GetFactory())) {
      const ZavPersistentBody* partition = GetResultPersistentBody();
      return partition && mesher->CheckMeshability(partition->GetBody());
    }
  PartitionFindings before;
  if (ZavReadOutputs(recorded, *GetFactory(), before) < 0) return false;
  const bool isSame = _Found.IsSameAs(before, differences, 3);
  const int moreIssues =
      before.knowsInconsistent ? static_cast<int>(_Found.inconsistent.size() - before.inconsistent.size()) : 0;
  const char* scenario = ZavMathXJW::GetCurrentScenario();
  if (!scenario || (isSame && looksAsRecorded && moreIssues == 0)) return isSame;
  const ZavPersistentBody* partition = GetResultPersistentBody();
  differences << "AP_Rate--" << scenario
              << DescribeChange(_Found.sweepableRate, before.sweepableRate,
                                partition ? GetNbNewVolumes(*partition->GetBody()) : 0, recordedNbNewVolumes);
  if (moreIssues != 0)
    differences << (moreIssues > 0 ? " - More" : " - Less")
                << " interface issues : " << static_cast<int>(_Found.inconsistent.size())
                << (moreIssues > 0 ? " > " : " < ") << static_cast<int>(before.inconsistent.size());
  differences << "\n";
  return isSame;
}

std::unique_ptr<ZavfynAutoPartitioningOpe> ZavLoadfynAutoPartitioning(ZavMathStream& stream) {
  return ZavLoadOperator<ZavfynAutoPartitioningOpe, PartitioningInputs>(
      stream, 1, [](auto& recorded, PartitioningInputs& inputs) {
        auto op =
            ZavCreatefynAutoPartitioningOpe(recorded.factory, recorded.data, *recorded.GetBody(), inputs.toPartition);
        if (inputs.makesOnePartition) op->SetOnePartitionMode();
        return op;
      });
}
ZAV_REPLAY_LOADER(fynAutoPartitioning)

// --- The front --------------------------------------------------------------------------------------------------

using Front = ZavfynAutoPartitioningOpe;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::fynAutoPartitioning;
}
void Front::SetOnePartitionMode() {
  Implementation().makesOnePartition = true;
}
void Front::SetDemoMode(bool demo) {
  Implementation().makesDemo = demo;
}
void Front::GetDemoBodies(ZavListPtrListPOfZavBody& frames) {
  for (const ZavListPtrZavBody& frame : std::exchange(Implementation().demo, {}))
    frames.Append(std::make_unique<ZavListPtrZavBody>(frame).release());
}
ZavExtHoxReplay* Front::IsRecordable(short& first, short& second) {
  ZavExtHoxReplay* replay = ZavfynAnalysisFront::IsRecordable(first, second);
  second = 2;
  return replay;
}

// Leaves the faces between volumes in the factory, for developers to compare.
static void ShowInterfaces(const ZavBody* partition, const std::string& name) {
  ZavListPtrZavFace between;
  ZavfynBodyUtil::GetInterfacesFromNonManifoldBody(partition, between);
  if (between.IsEmpty()) return;
  ZavfynUtilDebug::PutNameOnBody(ZavfynBodyUtil::CreateBodyByExtract(between, partition), name);
}

bool Front::ValidateTopOutput(ZavTopCheckJournal* recorded, ZavHoxOutput& output) {
  if (GetFYNProjectStatus(43)) return true;  // a mesher judges instead
  if (!recorded) ZAV_THROW(InvalidInternalData);
  const bool isSame = ZavPersistentOperator::ValidateTopOutput(recorded, output);
  ZavfynAutoPartitioningImpl& run = Implementation();
  const ZavBody* before = recorded->GetOutputBody();
  run.looksAsRecorded = before && isSame;
  run.recordedNbNewVolumes = before ? std::optional(run.GetNbNewVolumes(*before)) : std::nullopt;
  if (isSame || !before || !GetResult()) return isSame;
  ShowInterfaces(GetResult(), "Result Interfaces");
  ShowInterfaces(before, "Reference Interfaces");
  return isSame;
}

std::unique_ptr<Front> ZavCreatefynAutoPartitioningOpe(ZavGeoFactory* factory, const ZavTopData& data, ZavBody& body,
                                                       const ZavListPtrZavCell& toPartition) {
  return CreateAnalysis<Front, ZavfynAutoPartitioningImpl>(factory, data, body, toPartition);
}
