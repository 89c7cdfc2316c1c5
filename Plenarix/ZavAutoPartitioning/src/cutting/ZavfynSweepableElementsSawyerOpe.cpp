/*
 * Cuts one volume of a partition into pieces and keeps the first cut that passes its checks. A run
 * goes through makers of cutters in a fixed order: those that look at the whole volume, then
 * single elements with the methods that the rules name, and last the planes between openings; a
 * planned run uses just its own maker. Every cutter goes through Cut, which cuts, finds the
 * pieces, checks them and either keeps the result or removes it. Elements stay the same from run
 * to run, while refused cutters, signature and attempts start afresh.
 */
#include "ZavfynSweepableElementsSawyerOpe.h"

#include <numbers>
#include <set>

#include "CuttingMethods.h"
#include "GlobalCuts.h"
#include "OperatorIdentifiers.h"
#include "RecordPart.h"
#include "RuleFiles.h"
#include "VolumesInRun.h"
#include "ZavBodyChecker.h"
#include "ZavCompatibleForHox.h"
#include "ZavDisconnectOneCellOnly.h"
#include "ZavHoxOutput.h"
#include "ZavHoxReplay.h"
#include "ZavMessageCatalogue.h"
#include "ZavPersistentCellInfra.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavSweepJudge.h"
#include "ZavfynAPCuttingMethodChoice.h"
#include "ZavfynAPRibbonChoice.h"
#include "ZavfynAPUtilities.h"
#include "ZavfynAutoPartitioningQualityCheckerOpe.h"
#include "ZavfynBodyPartitionSignature.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynProjectPilot.h"
#include "ZavfynTrace.h"

using Configuration = ZavfynAutoPartition_Configuration;
using Signature = ZavfynBodyPartitionSignature;
using Element = ZavfynSweepableElement;

// The volume to cut is the input body, and partition is the body that holds it and gets cut.
// Without a whole both are the same persistent body, and comparing the two pointers is how the
// methods below tell the cases apart.
class ZavfynSweepableElementsSawyerImpl : public ZavfynAnalysisImpl {
 public:
  ZavfynSweepableElementsSawyerImpl(ZavGeoFactory* factory, const ZavTopData& data, ZavBody& volume, ZavBody* whole)
      : ZavfynAnalysisImpl(factory, data, volume),
        partition(whole ? GetPersistentCellInfra()->AppendInputBody(whole) : GetInputPersistentBody()) {}
  ZavfynSweepableElementsSawyerImpl(ZavGeoFactory* factory, const ZavTopData& data, ZavPersistentBody& volume,
                                    ZavPersistentBody& whole, ZavPersistentCellInfra& infra)
      : ZavfynAnalysisImpl(factory, data, volume, infra), partition(&whole) {}
  const ZavString* GetOperatorId() const override { return &OperatorIdentifiers::fynSweepableElementsSawyer; }
  int RunPersistentOperator() override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;
  void DumpOutput(ZavHoxOutput& output) override { signature.Dump(output); }

  ZavPersistentBody* partition;
  // Not owned: whoever sets it keeps it alive while the sawyer uses it. When null, the run finds
  // the elements itself and holds them in _Hunted.
  ZavfynSweepableElementContext* given = nullptr;
  Configuration configuration = Configuration::Normal;
  // Pairs of element and method to leave out. The elements are compared by address, so they must
  // come from the same context as those of the run.
  std::vector<Signature> forbidden;
  ZavListPtrZavfynAPSweepableBody neighbours;
  ZavSweepPlanScope planScope;

  Signature signature;
  ZavPersistentBody* cutPartition = nullptr;
  std::string attempts;

 private:
  const char* GetTitle() const override { return "|     Sweepable Elements Sawyer Operator    |"; }
  int GetTraceNumber() const override { return 72; }
  void AddAttemptToDebugGraph(int element, const std::string& method, bool works);
  ZavNeighbourOf FindNeighbours() const;
  ZavSweepRolesOf FindRoles() const;
  bool TryElements(ZavfynSweepableElementContext& elements, CutterMaker& maker);
  bool CutAlong(const Element& element, CuttingMethods& methods);
  bool Cut(ZavBody* cutter, const std::string& name, const Element* element = nullptr, int method = 0);
  bool CutSoundly(const ZavBody& unsound, const ZavListPtrZavCell& pieces, const std::string& name);
  ZavPersistentBody* RelimitByVolume(ZavBody* cutter, const ZavTopData& data);
  ZavPersistentBody* SplitVolumeByTool(ZavBody* cutter, const ZavTopData& data);
  ZavListPtrZavCell GetPieces(ZavPersistentBody* result) const;
  bool AreEndsWhole(const Element& element, ZavPersistentBody* result);
  bool HasNewFlaw(ZavPersistentBody* result, const ZavListPtrZavCell& pieces, bool mayHaveZeroAngle);
  void SetPieces(const ZavListPtrZavCell& pieces);

  std::unique_ptr<ZavfynSweepableElementContext> _Hunted;  // for all runs: signatures name its elements
  ZavCell* _Volume = nullptr;                              // in the partition
  std::set<std::pair<const ZavBody*, bool>> _Refused;      // cutters of this run, and whether they might leave wedges
  std::string _Reason;                                     // why the last cut was refused
  int _NbSounder = 0;                                      // cuts without walls of the one before, within each other
};

// In a debug graph.
static bool IsDrawn() {
  return ZavMathDebug::stringGetEnv("DebugGraph") != nullptr;
}

int ZavfynSweepableElementsSawyerImpl::RunPersistentOperator() {
  signature = {};
  cutPartition = nullptr;
  attempts.clear();
  _Refused.clear();
  _Volume = FindVolume(*partition->GetBody(), *GetInputBodyWithCheck());
  if (!_Volume) return 1;
  SetPersistentResultBody(nullptr);
  // Elements are looked for once and kept between runs: a signature from one run can then be
  // forbidden in the next and still names the same element.
  if (!given && !_Hunted) _Hunted = HuntElements(*this, *GetInputPersistentBody());
  if (!given && !_Hunted) return 1;
  const unsigned begin = GetCPUTime();
  const BorrowedElements borrowed(given ? *given : *_Hunted, this);
  if (IsWatched()) borrowed.Get().ShowSidesAndElements();
  CutterMaker maker(*GetInputBodyWithCheck(), GetSoftwareConfiguration());
  const auto cutAll = [&](auto make, const char* name) {
    ZavBody* cutter = make(borrowed.Get(), maker);
    const bool works = Cut(cutter, name);
    if (cutter) AddAttemptToDebugGraph(0, "Global Analysis", works);
    return works;
  };
  const auto makePlanned = [&](auto&, CutterMaker& own) {
    return planScope.kind == ZavSweepPlanScope::Partition ? own.MakeImprovement(*partition->GetBody())
                                                          : own.MakePlanned(FindNeighbours(), FindRoles(), planScope);
  };
  // The chain stops at the first cut that works, so its order is the priority, and openings are
  // looked at only after the elements gave nothing.
  const bool works = configuration == Configuration::Planned
                         ? cutAll(makePlanned, "Global_Planned")
                         : cutAll(MakeSeparatingCutter, "Global_CylindersSeparation") ||
                               cutAll(MakeSlicingCutter, "Global_SalamiSlice") || TryElements(borrowed.Get(), maker) ||
                               cutAll(MakeOpeningsCutter, "Global_OpeningsSeparation");
  if (IsDrawn())
    attempts += "<TR><TD ALIGN=\"LEFT\">CPU Time : " + std::to_string(GetCPUTime() - begin) + " ms </TD></TR>";
  return works ? 0 : 1;
}

void ZavfynSweepableElementsSawyerImpl::AddAttemptToDebugGraph(int element, const std::string& method, bool works) {
  if (!IsDrawn()) return;
  attempts += std::string("<TR><TD ALIGN=\"LEFT\"><FONT COLOR=\"") +
              (works ? "forestgreen\" POINT-SIZE=\"14.0" : "firebrick3\" POINT-SIZE=\"12.0") +
              "\">Element : " + std::to_string(element) + " | Cutting Method : " + method + "</FONT></TD></TR>";
}

// The other volumes of the partition, by the faces that the volume shares with them.
ZavNeighbourOf ZavfynSweepableElementsSawyerImpl::FindNeighbours() const {
  // A face is the same cell in the volumes on both its sides, so looking up a face of the volume
  // tells which other volume lies behind it. The number is the place in the list of all volumes,
  // and -1 means that no other volume has the face. The returned function holds its own copy of
  // the table because it outlives this call.
  ZavHoxHashTableWithAssoc<ZavFace, int> numbers;
  ZavListPtrZavCell volumes;
  partition->GetBody()->GetAllCells(3, volumes);
  for (const ZavCell* volume : volumes) {
    if (volume == _Volume) continue;
    ZavListPtrZavCell faces;
    volume->GetCells(2, faces);
    for (ZavCell* face : faces) numbers.Insert(face->GetAsFace(), volumes.Locate(volume));
  }
  return [numbers](const ZavFace* face) { return numbers.Contains(face) ? numbers.Locate(face) : -1; };
}

// A sweep ends only where the neighbour starts one of his, and the other way round.
ZavSweepRolesOf ZavfynSweepableElementsSawyerImpl::FindRoles() const {
  ZavHoxHashTableWithAssoc<ZavFace, ZavSweepRoles> roles;
  for (const ZavfynAPSweepableBody* neighbour : neighbours) {
    const ZavListPtrZavfynAPSweepDirection directions = neighbour->GetSweepDirections();
    // A neighbour without directions restricts nothing: its faces get the default roles, like
    // faces without a neighbour.
    if (directions.IsEmpty()) continue;
    for (ZavFace* face : neighbour->GetFaces()) {
      // Starts with nothing allowed and adds what each direction leaves open. With one direction,
      // its target allows neither wall nor target, a side face only wall, and its start both; with
      // a second direction the other way round, the old target is a start as well and allows both
      // too.
      ZavSweepRoles left{false, false};
      for (const ZavfynAPSweepDirection* direction : directions) {
        left.wall = left.wall || !direction->GetTargetFaces().Contains(face);
        left.target = left.target || direction->GetStartFaces().Contains(face);
      }
      roles[face] = left;
    }
  }
  return [roles](const ZavFace* face) { return roles.Contains(face) ? roles.Locate(face) : ZavSweepRoles(); };
}

// A failed element joins the tried ones and the rules are asked again without it, so the next one
// may come from another rule. The loop ends at the first success, when no candidates are left,
// after 30 elements, or when the run is stopped or its effort spent; only the first of these gives
// true.
bool ZavfynSweepableElementsSawyerImpl::TryElements(ZavfynSweepableElementContext& elements, CutterMaker& maker) {
  constexpr int MostAttempts = 30;
  CuttingMethods methods(elements, *partition->GetBody(), maker);
  const auto rules = GetCuttingRules<ZavfynAPRibbonChoice>("RibbonChoice", configuration);
  ZavListPtrZavfynSweepableElement tried;
  const CuttingEffort::Size size = CuttingEffort::SizeOf(GetInputBody());
  while (tried.Size() < MostAttempts && !IsStopped() && !CuttingEffort::IsSpent()) {
    // Charged for each round, before the choice, and growing with the square of the faces: 100
    // faces without patches cost 10 + 15 = 25.
    CuttingEffort::Spend(0.1 * size.faces + 0.0015 * size.faces * size.faces + 1.6 * size.patches);
    const auto candidates = rules.Choose(elements, tried);
    if (candidates.IsEmpty()) return false;
    if (CutAlong(*candidates[1], methods)) return true;
    tried.Append(candidates[1]);
  }
  return false;
}

// By the first method that the rules allow and that works.
bool ZavfynSweepableElementsSawyerImpl::CutAlong(const Element& element, CuttingMethods& methods) {
  std::vector<int> excluded;
  for (const Signature& each : forbidden)
    if (each.element == &element) excluded.push_back(each.method);
  const auto rules = GetCuttingRules<ZavfynAPCuttingMethodChoice>("CuttingMethodChoice", configuration);
  // Each method that fails is excluded, and Choose never returns an excluded one, so the loop ends
  // at the latest when the rules run out. A stop gives 0 and ends it as well.
  while (const int method = IsStopped() ? 0 : rules.Choose(element, excluded)) {
    const std::string name = "Elt#" + std::to_string(element.GetNumber()) + "_" + CuttingMethods::GetName(method);
    ZavBody* cutter = methods.MakeCutter(element, method);
    // Fetched right after the cutter was asked for. It goes into the trace only when there is no
    // cutter, because Cut then leaves _Reason as it was.
    const std::string reason = methods.TakeReason();
    const bool works = Cut(cutter, name, &element, method);
    FYNTraceMessage1Run("-- Sawyer: Cutting Body " + std::to_string(GetInputBody()->GetTag()) + ", Sweepable Element " +
                        std::to_string(element.GetNumber()) + ", using " + Element::GetCuttingMethodKeyword(method) +
                        " - " + (works ? "OK" : "KO: " + (cutter ? _Reason : reason)));
    AddAttemptToDebugGraph(element.GetNumber(), Element::GetCuttingMethodKeyword(method), works);
    if (works) return true;
    excluded.push_back(method);
  }
  return false;
}

// --- The cut ----------------------------------------------------------------------------------------------------

static ZavListPtrZavCell VolumesOnlyIn(const ZavBody& one, const ZavBody& other) {
  // Volumes that a cut leaves alone stay the same cells in both bodies, so the difference holds
  // just the new ones or, with the bodies the other way round, those that were replaced.
  ZavListPtrZavCell own, others;
  one.GetAllCells(3, own), other.GetAllCells(3, others);
  return own.Difference(others);
}
static double VolumeOf(const ZavCell* cell) {
  return static_cast<const ZavVolume*>(cell)->GetVolume();
}

// A volume without an inside.
static bool HasThin(const ZavListPtrZavCell& volumes) {
  // For a plate, twice the volume over the area is about its thickness, so anything thinner than
  // ten resolutions counts. At a resolution of 0.001, a plate of 10 by 10 by 0.005 has 2 * 0.5 = 1
  // against 0.01 * 200.2 = 2.002, and is thin.
  return std::any_of(volumes.begin(), volumes.end(), [](ZavCell* cell) {
    double area = 0;
    ZavListPtrZavCell faces;
    cell->GetCells(2, faces);
    for (ZavCell* face : faces) area += face->GetAsFace()->GetArea();
    return 2 * VolumeOf(cell) < 10 * ZavGetDefaultTolerance().GetResolution() * area;
  });
}

static bool LosesMaterial(const ZavListPtrZavCell& made, const ZavListPtrZavCell& replaced) {
  // A gain counts like a loss. Replacing 1000 by 600 and 399.95 changes 0.05, below the limit of
  // 0.1, and passes; 600 and 399.8 do not. If nothing was replaced, 0 >= 0 is true, and the cut is
  // refused.
  double change = 0, sum = 0;
  for (const ZavCell* cell : made) change += VolumeOf(cell);
  for (const ZavCell* cell : replaced) change -= VolumeOf(cell), sum += VolumeOf(cell);
  constexpr double Tolerable = 1e-4;  // new edges follow free-form walls to a few digits only
  return std::abs(change) >= Tolerable * sum;
}

// New borders that meet the cut at less than 60 degrees.
static bool HasGrazingSplit(ZavHoxJournalList& journal, const ZavBody& cut) {
  constexpr double Least = std::numbers::pi / 3;
  journal.Tass();
  const ZavHoxJournalItem* item = nullptr;
  while ((item = journal.Next(item))) {
    const ZavListPtrZavGeometry& halves = item->GetLastObjs();
    if (item->GetType() != ZavJournal_Subdivision || halves.Size() != 2) continue;
    ZavFace *first = ZavCast<ZavFace>(halves[1]), *second = ZavCast<ZavFace>(halves[2]);
    if (!first || !second) continue;
    ZavListPtrZavEdge between;
    ZavRiloShapeUtilities::GetCommonEdges({first}, {second}, between);
    for (ZavEdge* edge : between) {
      ZavListPtrZavFace around;
      cut.GetBnddFaces(edge, around);
      around.Remove(ZavListPtrZavFace{first, second});
      // The one face left at the new border is the wall that the cut put there. With several or
      // none it is not clear which one to measure against, so the edge is passed over.
      if (around.Size() != 1) continue;
      const auto normalOf = [&](const ZavFace* face) {
        return ZavfynAPUtilities::ComputeAverageNormalAlongEdges(face, {edge});
      };
      for (const ZavFace* half : {first, second}) {
        const double angle = normalOf(half).GetAngleTo(normalOf(around[1]));
        // Normals may point either way, so the angle is folded to at most 90 degrees: 150 becomes
        // 30 and grazes, 90 does not. The angular tolerance lets a border of exactly 60 degrees
        // pass.
        if (std::min(angle, std::numbers::pi - angle) < Least - ZavGetDefaultTolerance().GetEpsilonAngle()) return true;
      }
    }
  }
  return false;
}

// What the ends of an element go on as must not cut these themselves.
bool ZavfynSweepableElementsSawyerImpl::AreEndsWhole(const Element& element, ZavPersistentBody* result) {
  // A face that was split has two images or more and makes the counts differ, and so does one that
  // has vanished.
  for (const ZavListPtrZavFace& end : {element.GetStartFaces(), element.GetTargetFaces()}) {
    ZavListPtrZavCell images;
    for (ZavFace* face : end) GetPersistentCellInfra()->GetCellImages(face, partition, result, images);
    if (images.Size() != end.Size()) return false;
  }
  return true;
}

// Round walls that bend away from their neighbours leave thin wedges that the mesh can bear.
static bool MayLeaveWedges(const Element* element, int method) {
  return element && (method == 3 || (method == 2 && element->IsClosed() && !element->IsPlanar()));
}

bool ZavfynSweepableElementsSawyerImpl::Cut(ZavBody* cutter, const std::string& name, const Element* element,
                                            int method) {
  // Whether wedges are allowed is part of the key, because a cutter refused for a zero angle may
  // pass for a method that can bear one.
  const std::pair<const ZavBody*, bool> attempt{cutter, MayLeaveWedges(element, method)};
  if (!cutter) return false;
  if (_Refused.contains(attempt)) return _Reason = "it was tried before", false;
  const CuttingEffort::Size size = CuttingEffort::SizeOf(cutter), ofAll = CuttingEffort::SizeOf(partition->GetBody());
  // A cutter with 2 faces for a partition of 100, all without patches, costs 10 + 6 + 20 = 36.
  const double work = 10 + 3 * size.faces + 25 * size.patches + 0.2 * ofAll.faces + 2.7 * ofAll.patches;
  constexpr double Dear = 200;  // the last one may take a little more than is left
  // Cuts without an element go ahead whatever is left. For an element, work up to 200 is always
  // allowed, and more only while the effort left covers it. The cutter is not noted as refused,
  // since nothing was found against it.
  if (element && work > std::max(Dear, CuttingEffort::GetLeft()))
    return _Reason = "the effort for this volume is spent", false;
  CuttingEffort::Spend(work);
  ZavHoxJournalList journal(GetSoftwareConfiguration());
  GetPersistentCellInfra()->CleanLastError();  // of cuts before
  ZavPersistentBody* result = RelimitByVolume(cutter, ZavTopData(GetSoftwareConfiguration(), &journal));
  if (!result || result == partition) {
    _Refused.insert(attempt);
    const ZavError* error = GetPersistentCellInfra()->GetLastError();
    return _Reason = error ? ZavMessageText(*error) : "the cutter misses the volume", false;
  }
  const ZavListPtrZavCell pieces = GetPieces(result);
  const bool isGrazing = GetWeekVersioning("AP_Limited", 0, false) && HasGrazingSplit(journal, *result->GetBody());
  // The tests run in this order and stop at the first that fails: without two pieces the later
  // ones have nothing to judge, and the search for flaws, which builds a body for each piece,
  // comes last.
  _Reason =
      pieces.Size() < 2 ? "it takes nothing off, or loses material"
      : isGrazing       ? "it grazes a face"
      : HasThin(VolumesOnlyIn(*result->GetBody(), *partition->GetBody())) || HasNewFlaw(result, pieces, attempt.second)
          ? "it leaves a sliver, or something unsound"
          : "";
  // The ends belong to the element and not to the cutter, so this refusal is not remembered, and
  // the same cutter may still serve another element.
  constexpr int AlongEnds = 4;
  if (!_Reason.empty())
    _Refused.insert(attempt);
  else if (method == AlongEnds && !AreEndsWhole(*element, result))
    _Reason = "it cuts the ends of the element";
  if (!_Reason.empty()) {
    // A planned cutter that made more than two pieces may still have walls worth keeping. The
    // unsound result has to live until CutSoundly has read its walls, and goes after that, whether
    // the second try worked or not.
    const bool works =
        configuration == Configuration::Planned && pieces.Size() > 2 && CutSoundly(*result->GetBody(), pieces, name);
    return GetPersistentCellInfra()->RemoveBody(result), works;
  }
  // From here on the cut counts. Without an element the signature holds null and 0. SetPieces has
  // to come before the name, as it sets the result body that gets it.
  cutPartition = result;
  signature = {element, method};
  SetPieces(pieces);
  GetResultPersistentBody()->GetBody()->SetName("CutBody_" + name);
  return true;
}

// A plan does without the walls that are unsound: what they part is for further ones.
bool ZavfynSweepableElementsSawyerImpl::CutSoundly(const ZavBody& unsound, const ZavListPtrZavCell& pieces,
                                                   const std::string& name) {
  // With all volumes at once, each further cut can take seconds, and often leaves just one wall out.
  const int mostTimes = planScope.kind == ZavSweepPlanScope::Partition ? 1 : 8;
  // The walls that are sound become a cutter of their own, which goes through Cut again with all
  // its checks. That may lead back here, up to eight levels deep, or just one for a whole
  // partition.
  if (_NbSounder >= mostTimes) return false;
  const ZavListPtrZavFace walls = ZavFindSoundWalls(*partition->GetBody(), unsound, pieces);
  if (walls.IsEmpty()) return false;
  ZavBody* skin = ZavfynBodyUtil::CreateBodyByExtract(walls, &unsound);
  ++_NbSounder;
  const bool works = Cut(skin, name);
  --_NbSounder;
  GetFactory()->Remove(skin);
  return works;
}

// The whole partition cut at once or, where the kernel refuses that, the volume for itself.
ZavPersistentBody* ZavfynSweepableElementsSawyerImpl::RelimitByVolume(ZavBody* cutter, const ZavTopData& data) {
  const auto cut = ZavCreateCompatibleForHox(GetFactory(), &data, partition->GetBody(), cutter);
  if (configuration == Configuration::Planned) cut->SetFittingSkin();
  ZavPersistentBody* result = GetPersistentCellInfra()->RunTopOperator(cut.get(), {partition}, GetPersistentContext());
  return result ? result : SplitVolumeByTool(cutter, data);
}

ZavPersistentBody* ZavfynSweepableElementsSawyerImpl::SplitVolumeByTool(ZavBody* cutter, const ZavTopData& data) {
  ZavListPtrZavDomain domains;
  ZavListPtrZavBody parts;
  ZavfynBodyUtil::GetAllDomains(cutter, domains);
  for (ZavDomain* domain : domains) parts.Append(ZavfynBodyUtil::CreateBodyWithDomains({domain}, GetFactory()));
  const auto split = ZavCreateDisconnectOneCellOnly(GetFactory(), &data, partition->GetBody(), _Volume, parts);
  split->UseSmartProjection(true);
  ZavPersistentBody* result =
      GetPersistentCellInfra()->RunTopOperator(split.get(), {partition}, GetPersistentContext());
  for (ZavBody* part : parts) GetFactory()->Remove(part);
  return result;
}

// What the volume was cut into. None when the cut loses anything, also of the volumes beside it.
ZavListPtrZavCell ZavfynSweepableElementsSawyerImpl::GetPieces(ZavPersistentBody* result) const {
  const ZavListPtrZavCell made = VolumesOnlyIn(*result->GetBody(), *partition->GetBody()),
                          replaced = VolumesOnlyIn(*partition->GetBody(), *result->GetBody());
  // 0 when the volume came through unchanged, which only a cut of the whole partition may do.
  const int place = replaced.Locate(_Volume);
  const bool isForAll = planScope.kind == ZavSweepPlanScope::Partition;
  if ((!place && !isForAll) || LosesMaterial(made, replaced)) return {};
  const std::vector<ZavListPtrZavCell> pieces = FindPieces(replaced, made);
  int nbPieces = 0;
  for (const ZavListPtrZavCell& each : pieces) nbPieces += each.Size();
  // Each new volume has to belong to a replaced one. A different sum means that some were left
  // over, or counted more than once.
  if (nbPieces != made.Size()) return {};
  return isForAll ? made : pieces[place - 1];
}

static bool IsTooShort(double length) {
  return length <= 10 * ZavGetDefaultTolerance().GetResolution();  // no mesh can follow
}

// A corner without an angle, or an edge that is too short, or would be across a face so narrow.
static bool IsFlawed(const ZavFace* face) {
  double border = 0;
  for (int loop = 1; loop <= face->GetNbLoops(); ++loop) {
    ZavListPtrZavEdge edges;
    face->GetLoopEdges(loop, edges);
    for (int i = 1; i <= edges.Size(); ++i) {
      // The last edge is followed by the first: of four, 4 % 4 + 1 gives 1. A border with a single
      // edge would meet itself, which doMeet rules out.
      const ZavEdge *edge = edges[i], *next = edges[i % edges.Size() + 1];
      if (IsTooShort(edge->GetLength())) return true;
      border += edge->GetLength();
      const ZavVertex* corner = edge->GetOrientationOn(face) == -1 ? edge->GetStartVertex() : edge->GetEndVertex();
      const bool doMeet = edge != next && (corner == next->GetStartVertex() || corner == next->GetEndVertex());
      if (doMeet &&
          ZavfynAPUtilities::ComputeAngleBetweenEdges(corner, edge, next) <= ZavGetDefaultTolerance().GetEpsilonAngle())
        return true;
    }
  }
  // For a long strip, twice the area over the border is about its width: 100 by 0.01 gives 2 /
  // 200.02, or roughly 0.01.
  return IsTooShort(2 * face->GetArea() / border);
}

// Faces that meet without an angle between them, or edges that are too short. What is left of a face that had a flaw
// before may keep it. A plan has none but in what it leaves for further ones.
bool ZavfynSweepableElementsSawyerImpl::HasNewFlaw(ZavPersistentBody* result, const ZavListPtrZavCell& pieces,
                                                   bool mayHaveZeroAngle) {
  const ZavTolerance& tolerance = ZavGetDefaultTolerance();
  // A checker that fails reports no flaw, so that alone refuses no cut. Edges that are too short
  // count in any case, zero angles only where no wedge may be left.
  const auto hasFlaw = [&](ZavBody& body, const ZavListPtrZavFace& faces) {
    const auto checker = ZavCreatefynAutoPartitioningQualityCheckerOpe(GetFactory(), GetOwnTopData(), body, faces);
    if (checker->Run() != 0) return false;
    double angle = 0, length = 0;
    ZavListPtrZavEdge sharp, shortest;
    checker->GetResultQualityStatus()->GetMinAngle(angle, sharp);
    checker->GetResultQualityStatus()->GetMinEdgeSize(length, shortest);
    return (!mayHaveZeroAngle && !sharp.IsEmpty() && angle <= tolerance.GetEpsilonAngle()) ||
           (!shortest.IsEmpty() && IsTooShort(length));
  };
  ZavListPtrZavFace before, flawed;
  ZavListPtrZavCell ofFlawed;
  GetInputBody()->GetAllFaces(before);
  // Follows the faces that had a flaw before into the result. A piece that has one of their images
  // among its new faces is not put through hasFlaw at all.
  for (ZavFace* face : before)
    if (IsFlawed(face)) GetPersistentCellInfra()->GetCellImages(face, partition, result, ofFlawed);
  ZavRiloShapeUtilities::GetFaces(ofFlawed, flawed);
  ZavFaceHashTable known;
  ZavListPtrZavFace between;
  for (ZavCell* piece : pieces) {
    ZavBody* alone = ZavfynBodyUtil::CreateBodyByExtract({piece});
    ZavListPtrZavFace faces;
    alone->GetAllFaces(faces);
    const ZavListPtrZavFace made = faces.Difference(before);
    const bool isBad = configuration != Configuration::Planned &&
                       !ZavRiloShapeUtilities::HaveCommonElements(made, flawed) && hasFlaw(*alone, made);
    GetFactory()->Remove(alone);
    if (isBad) return true;
    // A new wall between two pieces turns up in both; the table lets it through once.
    for (ZavFace* face : made)
      if (!known.Insert(face)) between.Append(face);
  }
  return !ZavBodyChecker::IsValidCut(result->GetBody(), partition->GetBody(), between);
}

void ZavfynSweepableElementsSawyerImpl::SetPieces(const ZavListPtrZavCell& pieces) {
  // If the volume was cut by itself, the cut partition is the result; within a larger one the
  // pieces are taken out into a body of their own.
  ZavPersistentBody* result = partition == GetInputPersistentBody()
                                  ? cutPartition
                                  : GetPersistentCellInfra()->CreateExtractPersistentBody(cutPartition, pieces);
  SetPersistentResultBody(result);
  if (IsSonRun()) return;  // the larger run makes its own
  auto journal = std::make_unique<ZavHoxJournalList>(GetSoftwareConfiguration());
  GetPersistentCellInfra()->FillHoxJournal(result, journal.get(), {GetInputPersistentBody()});
  SetJournalForLastResult(journal.release(), false);
}

// --- Records and dumps ------------------------------------------------------------------------------------------

namespace {
struct SawyerInputs {
  static constexpr short Newest = 3;
  std::shared_ptr<ZavfynSweepableElementContext> elements;  // empty: found anew
  Configuration configuration = Configuration::Normal;
  std::vector<Signature> forbidden;

  // Reading and writing share these steps, so their order is the format. Older records end
  // earlier: when one from before 2 is read, the configuration stays Normal, and before 3 nothing
  // is forbidden. A further field belongs at the end, behind a higher number.
  void Exchange(ZavOperatorRecord& record) {
    ZavfynSweepableElementContext::Exchange(record, elements);
    if (record.Since(2)) {
      int number = static_cast<int>(configuration);
      record.Long(number, "");
      if (number < 1 || number > 4) ZAV_THROW(InvalidInputData);
      configuration = static_cast<Configuration>(number);
    }
    if (!record.Since(3)) return;
    // Signatures are recorded by the place of their element in the context, so the elements have
    // to be exchanged first.
    forbidden.resize(record.Count(static_cast<int>(forbidden.size()), ""));
    for (Signature& each : forbidden) each.Exchange(record, *elements);
  }
};
}  // namespace

void ZavfynSweepableElementsSawyerImpl::RequireDefinitionOfInputAndOutputObjects() {
  ZavfynAnalysisImpl::RequireDefinitionOfInputAndOutputObjects();
  if (partition != GetInputPersistentBody()) AddInputBody(partition->GetBody(), 33);
}

void ZavfynSweepableElementsSawyerImpl::WriteInput(ZavMathStream& stream) {
  ZavfynAnalysisImpl::WriteInput(stream);
  ZavWriteInputs(stream,
                 SawyerInputs{GetElementsToRecord(*this, given ? given : _Hunted.get()), configuration, forbidden});
}

void ZavfynSweepableElementsSawyerImpl::Dump(ZavHoxOutput& output) {
  constexpr const char* Names[] = {"Normal", "FinalCheck", "Inconsistent Sweep Direction", "Planned"};
  ZavfynAnalysisImpl::Dump(output);
  if (partition != GetInputPersistentBody())
    output << "##Global Body to cut : " << partition->GetBody()->GetTag() << "\n";
  if (const auto* elements = given ? given : _Hunted.get()) elements->Dump(output);
  output << "##Default Configuration : " << Names[static_cast<int>(configuration) - 1] << "\n";
  if (!forbidden.empty()) output << (forbidden.size() == 1 ? "##Forbidden Signature\n" : "##Forbidden Signatures\n");
  for (const Signature& each : forbidden) each.Dump(output), output << "\n";
}

std::unique_ptr<ZavfynSweepableElementsSawyerOpe> ZavLoadfynSweepableElementsSawyer(ZavMathStream& stream) {
  return ZavLoadOperator<ZavfynSweepableElementsSawyerOpe, SawyerInputs>(
      stream, 1, [&](auto& recorded, SawyerInputs& inputs) {
        auto sawyer = ZavCreatefynSweepableElementsSawyerOpe(recorded.factory, recorded.data, *recorded.GetBody(),
                                                             recorded.GetBody(2));
        // A context without elements is not passed on, and the replayed run then finds them anew.
        // The sawyer gets a bare pointer, so the elements must outlive its use of them.
        if (inputs.elements->GetNbSweepableElements() > 0) sawyer->SetInputContext(inputs.elements.get());
        sawyer->SetDefaultConfiguration(inputs.configuration);
        sawyer->SetForbiddenSignatureList(inputs.forbidden);
        KeepForReplay(stream, inputs);
        return sawyer;
      });
}
ZAV_REPLAY_LOADER(fynSweepableElementsSawyer)

// --- The front --------------------------------------------------------------------------------------------------

using Front = ZavfynSweepableElementsSawyerOpe;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::fynSweepableElementsSawyer;
}
void Front::SetInputContext(ZavfynSweepableElementContext* elements) {
  Implementation().given = elements;
}
void Front::SetDefaultConfiguration(Configuration configuration) {
  Implementation().configuration = configuration;
}
// Adds to the signatures of earlier calls and does not replace them.
void Front::SetForbiddenSignatureList(const std::vector<Signature>& forbidden) {
  auto& all = Implementation().forbidden;
  all.insert(all.end(), forbidden.begin(), forbidden.end());
}
void Front::SetPlanScope(const ZavSweepPlanScope& scope) {
  Implementation().planScope = scope;
}
void Front::SetNeighbours(const ZavListPtrZavfynAPSweepableBody& neighbours) {
  Implementation().neighbours = neighbours;
}
// An element that the sawyer found itself belongs to _Hunted, so the pointer in the signature is
// good only as long as the operator lives.
Signature Front::GetResultCuttingSignature() const {
  return Implementation().signature;
}
ZavPersistentBody* Front::GetCuttedGlobalPBody() const {
  return Implementation().cutPartition;
}
const std::string& Front::DumpForGraph() const {
  return Implementation().attempts;
}

std::unique_ptr<Front> ZavCreatefynSweepableElementsSawyerOpe(ZavGeoFactory* factory, const ZavTopData& data,
                                                              ZavBody& volume, ZavBody* partition) {
  return CreateAnalysis<Front, ZavfynSweepableElementsSawyerImpl>(factory, data, volume, partition);
}
std::unique_ptr<Front> ZavCreatefynSweepableElementsSawyerOpe(ZavGeoFactory* factory, const ZavTopData& data,
                                                              ZavPersistentBody& volume, ZavPersistentBody& partition,
                                                              ZavPersistentCellInfra& infra,
                                                              ZavfynSweepableElementContext* elements) {
  auto sawyer = CreateAnalysis<Front, ZavfynSweepableElementsSawyerImpl>(factory, data, volume, partition, infra);
  // Null elements are allowed: the run then looks for them itself.
  if (sawyer) sawyer->SetInputContext(elements);
  return sawyer;
}
