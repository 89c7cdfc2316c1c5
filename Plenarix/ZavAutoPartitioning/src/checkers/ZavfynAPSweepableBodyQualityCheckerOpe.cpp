/*
 * Grades how well a body can be swept in each of its directions. A run works on a copy of the
 * given body: it adds the constraint super edges, splits the borders of every ribbon side into
 * limiting and crossing chains, and measures length ratios and corner angles from them. The worst
 * of these values becomes the grade of a direction, unless a constraint edge is so short that the
 * grade is 0. The remaining code records the inputs, restores them for a replay and compares the
 * best grades of two runs.
 */
#include "ZavfynAPSweepableBodyQualityCheckerOpe.h"

#include <numbers>

#include "ConstraintSuperEdges.h"
#include "OperatorIdentifiers.h"
#include "RecordPart.h"
#include "ZavHoxReplay.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynAPSweepDirectionQualityData.h"
#include "ZavfynAPUtilities.h"
#include "ZavfynAnalysisImpl.h"
#include "ZavfynUtilDebug.h"

using Quality = ZavfynAPSweepDirectionQualityData;
using SuperEdges = std::vector<ZavfynAPSuperEdge>;
using std::numbers::pi;

namespace {
// Runs are the same when the best direction is as good.
struct GradedBody {
  static constexpr short Newest = 2;
  std::shared_ptr<ZavfynAPSweepableBody> body;  // none before a run

  void Exchange(ZavOperatorRecord& record) { ExchangeObject(record, body); }
  bool IsSameAs(const GradedBody& before, ZavHoxOutput& output, int) const {
    double grade, earlier;
    // Without a result on either side there is no grade to compare, so this counts as different.
    if (!body || !before.body) return false;
    body->GetBestQualityGrade(grade), before.body->GetBestQualityGrade(earlier);
    const bool isSame = ZavGetDefaultTolerance().IsEqual(grade, earlier);
    if (isSame)
      output << "Same Output & Reference Quality Grade: " << grade << "\n";
    else
      output << "Different Output & Reference Quality Grades: \n  - Output Quality Grade: " << grade
             << "\n  - Reference Quality Grade: " << earlier << "\n";
    return isSame;
  }
  void Dump(ZavHoxOutput& output) const {
    double grade;
    ZavListPtrZavfynAPSweepDirection best;
    // Of several equally good directions the first one in the list is dumped.
    if (body && body->GetBestQualityGrade(grade, &best)) best[1]->GetQualityData()->Dump(output);
  }
};
}  // namespace

class ZavfynAPSweepableBodyQualityCheckerImpl : public ZavfynRecordedAnalysis<GradedBody> {
 public:
  using ZavfynRecordedAnalysis::ZavfynRecordedAnalysis;
  const ZavString* GetOperatorId() const override { return &OperatorIdentifiers::fynAPSweepableBodyQualityChecker; }
  int RunPersistentOperator() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& dump) override;
  // The findings borrow the output, which the unique_ptr goes on owning, so they must not be used
  // after the next run.
  GradedBody GetFindings() const override { return {Lent(output.get())}; }

  // Borrowed, so it has to live until the run and the writing of the input are over. Null makes a
  // run end without an output.
  const ZavfynAPSweepableBody* given = nullptr;
  ZavEdgeHashTable ignored;
  // A graded copy of the given body. It is null before a run and after one without a body.
  std::unique_ptr<ZavfynAPSweepableBody> output;

 private:
  const char* GetTitle() const override { return "|     Sweepable Body Quality Checker        |"; }
};

void ZavfynAPSweepableBodyQualityCheckerImpl::Dump(ZavHoxOutput& dump) {
  ZavfynAnalysisImpl::Dump(dump);
  if (ignored.IsEmpty()) return;
  dump << "\nTo ignore edge list : \n";
  ZavfynUtilDebug::DumpTags(ignored.GetList(), dump);
}

namespace {

// --- Walls and their borders ------------------------------------------------------------------------------------

// Of the sides together: an edge between two of them does not count.
ZavEdgeHashTable BordersOf(const ZavfynAPSweepDirection::Sides& sides) {
  ZavEdgeHashTable borders;
  for (const ZavListPtrZavFace& side : sides) {
    ZavListPtrZavEdge edges;
    ZavRiloShapeUtilities::GetBorders(side, edges);
    for (ZavEdge* edge : edges)
      if (!borders.Insert(edge)) borders.Remove(edge);
  }
  return borders;
}

SuperEdges ChainsOf(const ZavListPtrZavEdge& edges) {
  std::vector<ZavListPtrZavEdge> groups;
  ZavRiloShapeUtilities::GetGroupsOfConnexEdges(edges, groups);
  return {groups.begin(), groups.end()};
}

// Adds one entry per ribbon side and clears nothing, so it must run once on fresh quality data,
// before the two grading steps that read the entries.
void ComputeLimitingSuperEdges(const ZavfynAPSweepDirection& direction, Quality& quality) {
  const ZavEdgeHashTable start = BordersOf(direction.GetStartSides()), target = BordersOf(direction.GetTargetSides());
  for (const ZavListPtrZavFace& side : direction.GetRibbonSides()) {
    ZavListPtrZavEdge borders;
    ZavRiloShapeUtilities::GetBorders(side, borders);
    ZavfynAPLimitingSuperEdges& entry = quality.ribbonEntries.emplace_back();
    ZavListPtrZavEdge first, second, others;
    // Start is asked first, so an edge on both borders counts as start. Edges on neither border
    // cross from one end to the other or lie between ribbon sides.
    for (ZavEdge* edge : borders) (start.Contains(edge) ? first : target.Contains(edge) ? second : others).Append(edge);
    entry.ribbonSide = side;
    entry.first = ChainsOf(first);
    entry.second = ChainsOf(second);
    entry.crossing = ChainsOf(others);
  }
}

// --- Grades -----------------------------------------------------------------------------------------------------

// How far a corner is from a right angle. Edges that run straight on make no corner.
double DivergenceTo90(const ZavVertex* vertex, const ZavEdge* first, const ZavEdge* second) {
  const double angle = ZavfynAPUtilities::ComputeAngleBetweenEdges(vertex, first, second);
  // The half angle makes a straight run of pi count as 0. For 2 * pi / 3 both terms give pi / 6,
  // and for 3 * pi / 4 the second one wins with pi / 8.
  return std::min(std::abs(pi / 2 - angle), std::abs(pi / 2 - angle / 2));
}

// Maps a divergence of 0 to 1, pi / 6 to 2 / 3 and pi / 2 to 0, so that it can be compared with
// the length ratios.
double GradeOf(double divergence) {
  return 1 - divergence / (pi / 2);
}

// Of equally bad corners the last one is named, also when all are right.
bool IsAsBad(double divergence, double most) {
  return divergence >= most - ZavGetDefaultTolerance().GetEpsilonAngle();
}

// The order of the lengths does not matter: 2 and 4 give 0.5 either way.
double RatioOf(double a, double b) {
  return std::min(a, b) / std::max(a, b);
}

// Visits the corners at both ends of the crossing chains and compares the crossing edge with the
// limiting edges there. If there is no such pair, the result is 0 and worst keeps the value it
// came with.
double MaxAngleDivergence(const ZavfynAPLimitingSuperEdges& entry, ZavVertex*& worst) {
  double most = 0;
  for (const ZavfynAPSuperEdge& crossing : entry.crossing)
    for (ZavVertex* corner : crossing.GetExtremities())
      for (const ZavEdge* limit : entry.GetLimitingEdgesAtVertex(corner)) {
        const double divergence = DivergenceTo90(corner, crossing.GetExtremityEdge(corner), limit);
        if (!IsAsBad(divergence, most)) continue;
        // A corner within the tolerance may be slightly better than the worst so far. It is named,
        // but the maximum must not drop with it.
        most = std::max(divergence, most);
        worst = corner;
      }
  return most;
}

void ComputeRibbonQuality(Quality& quality) {
  double shortest = ZavMathInfinite, longest = 0, mostDivergence = 0;
  for (ZavfynAPLimitingSuperEdges& entry : quality.ribbonEntries) {
    // Other counts of crossing chains offer no two opposite edges to compare. Such a side keeps
    // the ratio it was created with and has no part in the overall lengths.
    if (entry.crossing.size() == 2) {
      const double a = entry.crossing[0].GetLength(), b = entry.crossing[1].GetLength();
      shortest = std::min({shortest, a, b});
      longest = std::max({longest, a, b});
      entry.crossingRatio = RatioOf(a, b);
    }
    if (entry.first.size() == 1 && entry.second.size() == 1)
      entry.limitingRatio = RatioOf(entry.first[0].GetLength(), entry.second[0].GetLength());
    // The running minimum starts from the value that the fresh quality data holds.
    quality.ribbonMinLimitingEdgesLengthRatio =
        std::min(quality.ribbonMinLimitingEdgesLengthRatio, entry.limitingRatio);
    ZavVertex* worst = nullptr;
    entry.maxAngleDivergence = MaxAngleDivergence(entry, worst);
    // A side without corners leaves worst null and must not replace a vertex named earlier.
    if (worst && IsAsBad(entry.maxAngleDivergence, mostDivergence)) {
      mostDivergence = std::max(entry.maxAngleDivergence, mostDivergence);
      quality.ribbonMaxDivergenceVertex = worst;
    }
    entry.grade = std::min({entry.crossingRatio, entry.limitingRatio, GradeOf(entry.maxAngleDivergence)});
  }
  // Compares across all sides and not just within one. Sides with lengths 4 and 5 and with 2 and
  // 2.5 have a ratio of 0.8 each, but together they give 2 / 5 = 0.4. With nothing measured the
  // value is infinite, so it cannot lower the final minimum.
  quality.ribbonMinCrossingEdgesLengthRatio = longest > 0 ? shortest / longest : ZavMathInfinite;
  quality.ribbonMaxDivergenceGrade = GradeOf(mostDivergence);
}

void ComputeStartTargetQuality(Quality& quality) {
  double most = 0;
  for (ZavVertex* corner : quality.GetCrossingExtremityVertices()) {
    const ZavListPtrZavEdge edges = quality.GetLimitingEdgesAtVertex(corner);
    // An angle needs exactly two limiting edges. Other corners count as right, though one of them
    // may still be named while no worse corner has been found.
    const double divergence = edges.Size() == 2 ? DivergenceTo90(corner, edges[1], edges[2]) : 0;
    if (!IsAsBad(divergence, most)) continue;
    most = std::max(divergence, most);
    quality.startTargetMaxDivergenceVertex = corner;
  }
  quality.startTargetMaxDivergenceGrade = GradeOf(most);
}

}  // namespace

int ZavfynAPSweepableBodyQualityCheckerImpl::RunPersistentOperator() {
  // Dropped before anything else, so that a run without a body does not leave an older result
  // behind.
  output.reset();
  if (!given) return 0;
  // The caller's body is const and stays as it is. All grades go into the copy.
  auto graded = std::make_unique<ZavfynAPSweepableBody>(*given);
  graded->AppendConstraintSuperEdges(ComputeConstraintSuperEdges(*given));
  ZavfynAPSuperEdge smallest;
  // Runs after the append, so it sees the new constraint edges and any that the copy already had.
  // The result belongs to the whole body and is the same for every direction.
  const double length = FindSmallestConstraintSuperEdge(graded->GetConstraintSuperEdges(), ignored, smallest);
  // Constraint edges up to 50 times the resolution are treated as having no length.
  const double nothing = 50 * GetTolerance().GetResolution();
  for (ZavfynAPSweepDirection* direction : graded->GetSweepDirections()) {
    Quality& quality = direction->CreateQualityData();
    ComputeLimitingSuperEdges(*direction, quality);
    ComputeRibbonQuality(quality);
    ComputeStartTargetQuality(quality);
    quality.smallestConstraintSuperEdge = smallest;
    quality.smallestConstraintSuperEdgeLength = length;
    // A single weak value decides: ratios of 0.9 and 0.8 with angle grades of 1 and 0.6 give 0.6.
    // Without constraint edges the length is infinite and this minimum applies.
    quality.qualityGrade =
        length <= nothing
            ? 0
            : std::min({quality.ribbonMinCrossingEdgesLengthRatio, quality.ribbonMinLimitingEdgesLengthRatio,
                        quality.ribbonMaxDivergenceGrade, quality.startTargetMaxDivergenceGrade});
  }
  // Handed over after all directions are graded, so the output never shows a half-graded body.
  output = std::move(graded);
  return 0;
}

// --- Records ----------------------------------------------------------------------------------------------------

namespace {
// The same Exchange serves writing and reading, so the order of its steps is the layout of the
// record and must stay the same for both.
struct CheckerInputs {
  static constexpr short Newest = 2;
  std::shared_ptr<ZavfynAPSweepableBody> graded = std::make_shared<ZavfynAPSweepableBody>();
  std::vector<std::shared_ptr<ZavfynAPSweepableBody>> neighbours;
  ZavListPtrZavEdge ignored;
  void Exchange(ZavOperatorRecord& record) {
    graded->Exchange(record);
    ExchangeObjects(record, neighbours);
    // When a record is read, Flag replaces this value, which then tells whether a list follows. An
    // empty list is written as the flag alone.
    bool hasIgnored = !ignored.IsEmpty();
    record.Flag(hasIgnored, "");
    if (hasIgnored) record.Objects(ignored);
  }
};
}  // namespace

void ZavfynAPSweepableBodyQualityCheckerImpl::WriteInput(ZavMathStream& stream) {
  ZavfynAnalysisImpl::WriteInput(stream);
  CheckerInputs inputs;
  // It is lent to the inputs below, so it has to stay alive until they are written.
  const ZavfynAPSweepableBody nothing(GetInputBody());  // stands for none: it has no directions to grade
  // Exchange is not const because it also reads, hence the cast. Here the body is only written
  // out.
  inputs.graded = Lent(const_cast<ZavfynAPSweepableBody*>(given ? given : &nothing));
  for (ZavfynAPSweepableBody* neighbour : inputs.graded->GetNeighbourSweepableBodies())
    inputs.neighbours.push_back(Lent(neighbour));
  inputs.ignored = ignored.GetList();
  ZavWriteInputs(stream, inputs);
}

std::unique_ptr<ZavfynAPSweepableBodyQualityCheckerOpe> ZavLoadfynAPSweepableBodyQualityChecker(ZavMathStream& stream) {
  return ZavLoadOperator<ZavfynAPSweepableBodyQualityCheckerOpe, CheckerInputs>(
      stream, 1, [&](auto& recorded, CheckerInputs& inputs) {
        ZavListPtrZavfynAPSweepableBody bodies{inputs.graded.get()};
        for (const auto& neighbour : inputs.neighbours) bodies.Append(neighbour.get());
        // Interfaces are worked out again from the loaded bodies, and this must come before a run
        // because the constraint edges are taken from them.
        ZavfynAPSweepableBody::ComputeInterfaces(bodies);
        // The checker holds a bare pointer to the graded body, so the loaded inputs have to
        // outlive this function.
        KeepForReplay(stream, inputs);
        auto checker = ZavCreatefynAPSweepableBodyQualityCheckerOpe(recorded.factory, recorded.data,
                                                                    *recorded.GetBody(), inputs.graded.get());
        checker->SetToIgnoreEdgeHT(inputs.ignored);
        return checker;
      });
}
ZAV_REPLAY_LOADER(fynAPSweepableBodyQualityChecker)

// --- The front --------------------------------------------------------------------------------------------------

using Front = ZavfynAPSweepableBodyQualityCheckerOpe;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::fynAPSweepableBodyQualityChecker;
}
// Keeps the pointer and makes no copy, and an output from an earlier run stays until the next one.
void Front::SetSweepableBody(const ZavfynAPSweepableBody* body) {
  Implementation().given = body;
}
void Front::SetToIgnoreEdgeHT(const ZavEdgeHashTable& edges) {
  Implementation().ignored = edges;
}
const ZavfynAPSweepableBody* Front::GetOutputSweepableBody() const {
  return Implementation().output.get();
}
// The caller owns the copy, which therefore survives later runs and the checker itself. It is null
// when there is no output.
std::unique_ptr<ZavfynAPSweepableBody> Front::GetOutputSweepableBodyCopy() const {
  const ZavfynAPSweepableBody* output = GetOutputSweepableBody();
  return output ? std::make_unique<ZavfynAPSweepableBody>(*output) : nullptr;
}

std::unique_ptr<Front> ZavCreatefynAPSweepableBodyQualityCheckerOpe(ZavGeoFactory* factory, const ZavTopData& data,
                                                                    ZavBody& body,
                                                                    const ZavfynAPSweepableBody* sweepableBody) {
  // The body to work on and the sweepable body to grade are passed separately, and the latter may
  // be null.
  auto checker = CreateAnalysis<Front, ZavfynAPSweepableBodyQualityCheckerImpl>(factory, data, body);
  checker->SetSweepableBody(sweepableBody);
  return checker;
}
