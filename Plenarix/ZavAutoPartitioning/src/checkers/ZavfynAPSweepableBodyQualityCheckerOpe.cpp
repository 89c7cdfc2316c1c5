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

using Quality = ZavfynAPSweepDirectionQualityData;
using SuperEdges = std::vector<ZavfynAPSuperEdge>;
using std::numbers::pi;

namespace {
// Runs are the same when the best direction is as good.
struct GradedBody {
  static constexpr short Newest = 2;
  std::shared_ptr<ZavfynAPSweepableBody> body;  // none before a run

  void Exchange(ZavOperatorRecord& record) { ExchangeObject(record, body); }
  bool IsSameAs(const GradedBody& other) const {
    double grade, otherGrade;
    if (!body || !other.body) return false;
    body->GetBestQualityGrade(grade), other.body->GetBestQualityGrade(otherGrade);
    return ZavGetDefaultTolerance().IsEqual(grade, otherGrade);
  }
  void Dump(ZavHoxOutput& output) const {
    double grade;
    ZavListPtrZavfynAPSweepDirection best;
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
  GradedBody GetFindings() const override { return {Lent(output.get())}; }

  const ZavfynAPSweepableBody* given = nullptr;
  ZavEdgeHashTable ignored;
  std::unique_ptr<ZavfynAPSweepableBody> output;

 private:
  const char* GetTitle() const override { return "|     Sweepable Body Quality Checker        |"; }
};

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

void ComputeLimitingSuperEdges(const ZavfynAPSweepDirection& direction, Quality& quality) {
  const ZavEdgeHashTable start = BordersOf(direction.GetStartSides()), target = BordersOf(direction.GetTargetSides());
  for (const ZavListPtrZavFace& side : direction.GetRibbonSides()) {
    ZavListPtrZavEdge borders;
    ZavRiloShapeUtilities::GetBorders(side, borders);
    ZavfynAPLimitingSuperEdges& entry = quality.ribbonEntries.emplace_back();
    ZavListPtrZavEdge first, second, others;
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
  return std::min(std::abs(pi / 2 - angle), std::abs(pi / 2 - angle / 2));
}

double GradeOf(double divergence) {
  return 1 - divergence / (pi / 2);
}

double RatioOf(double a, double b) {
  return std::min(a, b) / std::max(a, b);
}

double MaxAngleDivergence(const ZavfynAPLimitingSuperEdges& entry, ZavVertex*& worst) {
  double most = 0;
  for (const ZavfynAPSuperEdge& crossing : entry.crossing)
    for (ZavVertex* corner : crossing.GetExtremities())
      for (const ZavEdge* limit : entry.GetLimitingEdgesAtVertex(corner)) {
        const double divergence = DivergenceTo90(corner, crossing.GetExtremityEdge(corner), limit);
        if (divergence <= most) continue;
        most = divergence;
        worst = corner;
      }
  return most;
}

void ComputeRibbonQuality(Quality& quality) {
  double shortest = ZavMathInfinite, longest = 0, mostDivergence = 0;
  for (ZavfynAPLimitingSuperEdges& entry : quality.ribbonEntries) {
    if (entry.crossing.size() == 2) {
      const double a = entry.crossing[0].GetLength(), b = entry.crossing[1].GetLength();
      shortest = std::min({shortest, a, b});
      longest = std::max({longest, a, b});
      entry.crossingRatio = RatioOf(a, b);
    }
    if (entry.first.size() == 1 && entry.second.size() == 1)
      entry.limitingRatio = RatioOf(entry.first[0].GetLength(), entry.second[0].GetLength());
    quality.ribbonMinLimitingEdgesLengthRatio =
        std::min(quality.ribbonMinLimitingEdgesLengthRatio, entry.limitingRatio);
    ZavVertex* worst = nullptr;
    entry.maxAngleDivergence = MaxAngleDivergence(entry, worst);
    if (entry.maxAngleDivergence > mostDivergence) {
      mostDivergence = entry.maxAngleDivergence;
      quality.ribbonMaxDivergenceVertex = worst;
    }
    entry.grade = std::min({entry.crossingRatio, entry.limitingRatio, GradeOf(entry.maxAngleDivergence)});
  }
  quality.ribbonMinCrossingEdgesLengthRatio = longest > 0 ? shortest / longest : ZavMathInfinite;
  quality.ribbonMaxDivergenceGrade = GradeOf(mostDivergence);
}

void ComputeStartTargetQuality(Quality& quality) {
  double most = 0;
  for (ZavVertex* corner : quality.GetCrossingExtremityVertices()) {
    const ZavListPtrZavEdge edges = quality.GetLimitingEdgesAtVertex(corner);
    const double divergence = edges.Size() == 2 ? DivergenceTo90(corner, edges[1], edges[2]) : 0;
    if (divergence <= most) continue;
    most = divergence;
    quality.startTargetMaxDivergenceVertex = corner;
  }
  quality.startTargetMaxDivergenceGrade = GradeOf(most);
}

}  // namespace

int ZavfynAPSweepableBodyQualityCheckerImpl::RunPersistentOperator() {
  output.reset();
  if (!given) return 0;
  auto graded = std::make_unique<ZavfynAPSweepableBody>(*given);
  graded->AppendConstraintSuperEdges(ComputeConstraintSuperEdges(*given));
  ZavfynAPSuperEdge smallest;
  const double length = FindSmallestConstraintSuperEdge(graded->GetConstraintSuperEdges(), ignored, smallest);
  const double nothing = 50 * GetTolerance().GetResolution();
  for (ZavfynAPSweepDirection* direction : graded->GetSweepDirections()) {
    Quality& quality = direction->CreateQualityData();
    ComputeLimitingSuperEdges(*direction, quality);
    ComputeRibbonQuality(quality);
    ComputeStartTargetQuality(quality);
    quality.smallestConstraintSuperEdge = smallest;
    quality.smallestConstraintSuperEdgeLength = length;
    quality.qualityGrade =
        length <= nothing
            ? 0
            : std::min({quality.ribbonMinCrossingEdgesLengthRatio, quality.ribbonMinLimitingEdgesLengthRatio,
                        quality.ribbonMaxDivergenceGrade, quality.startTargetMaxDivergenceGrade});
  }
  output = std::move(graded);
  return 0;
}

// --- Records ----------------------------------------------------------------------------------------------------

namespace {
struct CheckerInputs {
  static constexpr short Newest = 2;
  std::vector<std::shared_ptr<ZavfynAPSweepableBody>> bodies;  // the one to grade, then its neighbours
  ZavListPtrZavEdge ignored;
  void Exchange(ZavOperatorRecord& record) {
    ExchangeObjects(record, bodies);
    record.Objects(ignored);
  }
};
}  // namespace

void ZavfynAPSweepableBodyQualityCheckerImpl::WriteInput(ZavMathStream& stream) {
  ZavfynAnalysisImpl::WriteInput(stream);
  CheckerInputs inputs;
  if (given) {
    inputs.bodies.push_back(Lent(const_cast<ZavfynAPSweepableBody*>(given)));
    for (ZavfynAPSweepableBody* neighbour : given->GetNeighbourSweepableBodies())
      inputs.bodies.push_back(Lent(neighbour));
  }
  inputs.ignored = ignored.GetList();
  ZavWriteInputs(stream, inputs);
}

std::unique_ptr<ZavfynAPSweepableBodyQualityCheckerOpe> ZavLoadfynAPSweepableBodyQualityChecker(ZavMathStream& stream) {
  return ZavLoadOperator<ZavfynAPSweepableBodyQualityCheckerOpe, CheckerInputs>(
      stream, 1, [&](auto& recorded, CheckerInputs& inputs) {
        ZavListPtrZavfynAPSweepableBody bodies;
        for (const auto& body : inputs.bodies) bodies.Append(body.get());
        ZavfynAPSweepableBody::ComputeInterfaces(bodies);
        KeepForReplay(stream, inputs);
        auto checker = ZavCreatefynAPSweepableBodyQualityCheckerOpe(
            recorded.factory, recorded.data, *recorded.GetBody(), bodies.IsEmpty() ? nullptr : bodies[1]);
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
void Front::SetSweepableBody(const ZavfynAPSweepableBody* body) {
  Implementation().given = body;
}
void Front::SetToIgnoreEdgeHT(const ZavEdgeHashTable& edges) {
  Implementation().ignored = edges;
}
const ZavfynAPSweepableBody* Front::GetOutputSweepableBody() const {
  return Implementation().output.get();
}
std::unique_ptr<ZavfynAPSweepableBody> Front::GetOutputSweepableBodyCopy() const {
  const ZavfynAPSweepableBody* output = GetOutputSweepableBody();
  return output ? std::make_unique<ZavfynAPSweepableBody>(*output) : nullptr;
}

std::unique_ptr<Front> ZavCreatefynAPSweepableBodyQualityCheckerOpe(ZavGeoFactory* factory, const ZavTopData& data,
                                                                    ZavBody& body,
                                                                    const ZavfynAPSweepableBody* sweepableBody) {
  auto checker = CreateAnalysis<Front, ZavfynAPSweepableBodyQualityCheckerImpl>(factory, data, body);
  checker->SetSweepableBody(sweepableBody);
  return checker;
}
