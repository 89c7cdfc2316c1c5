#include "ZavFuzzyExtrapolOpe.h"

#include <TopoDS.hxx>
#include <TopoDS_Edge.hxx>
#include <set>

#include "ExtendKernel.h"
#include "OperatorKernel.h"
#include "ZavCellKernel.h"
#include "ZavMathBox.h"

static const TopoDS_Edge& EdgeOf(const ZavEdge& edge) {
  return TopoDS::Edge(edge.GetKernel().shape);
}

// From anywhere in a box around both this leads out of it.
double ZavFuzzyExtrapolOpe::GetLengthOutOf(const ZavBody* target) const {
  ZavMathBox box = _Skin->GetBoundingBox();
  if (target) box.AddInside(target->GetBoundingBox());
  return box.GetDiagonal();
}

// Neighbours with different lengths go on together as far as both do, and then the rest of one alone. Of an edge that
// is named twice the last length counts. All that goes up to one target goes there together.
std::vector<ZavFuzzyExtrapolOpe::Step> ZavFuzzyExtrapolOpe::GetStepsTogether() const {
  std::vector<std::pair<ZavEdge*, double>> lengths;
  std::vector<Step> steps, others;
  for (const Step& step : _Steps) {
    if (step.target || step.edges.IsEmpty()) {
      const auto same =
          std::ranges::find_if(others, [&](const Step& other) { return step.target && other.target == step.target; });
      same == others.end() ? others.push_back(step) : void(same->edges.AppendIfAbsent(step.edges));
    }
    for (ZavEdge* edge : step.target ? ZavListPtrZavEdge() : step.edges) {
      std::erase_if(lengths, [&](const auto& each) { return each.first == edge; });
      lengths.push_back({edge, step.length});
    }
  }
  std::set<double> stops;
  for (const auto& [edge, length] : lengths)
    if (length > 0) stops.insert(length);
  double reached = 0;
  for (const double stop : stops) {
    steps.push_back({{}, stop - reached, nullptr});
    for (const auto& [edge, length] : lengths)
      if (length >= stop) steps.back().edges.Append(edge);
    reached = stop;
  }
  // What gets shorter can come to a hole, which parts its border: it goes all the way at once.
  Step shorter{{}, 0, nullptr};
  for (const auto& [edge, length] : lengths) {
    if (length >= 0) continue;
    shorter.edges.Append(edge);
    shorter.lengths.push_back(length);
    shorter.length = std::min(shorter.length, length);
  }
  if (shorter.length < 0) steps.push_back(shorter);
  steps.insert(steps.end(), others.begin(), others.end());
  return steps;
}

// Right out of the target; where the sides run together before that, just through it.
static KernelResult ExtendBeyond(const ZavBody& target, const TopoDS_Shape& skin,
                                 const std::vector<TopoDS_Edge>& border, const SkinGrowth& growth) {
  try {
    return ExtendSkin(skin, border, growth);
  } catch (const KernelFailure&) {
    return ExtendSkinThrough(skin, border, ZavShapeOf(target), growth);
  }
}

ZavBody* ZavFuzzyExtrapolOpe::Compute() {
  return ZavRunAlgorithm(*this, {_Skin}, "Extrapolation", "TopOpIntBadTopology", [&] {
    KernelResult result{ZavShapeOf(*_Skin)};
    for (const Step& step : GetStepsTogether()) {
      ZavCheckCells(*_Skin, step.edges);
      std::vector<TopoDS_Edge> border;
      std::vector<double> lengths;
      for (int i = 1; i <= step.edges.Size(); ++i)
        for (const TopoDS_Edge& edge : ImagesOf(std::vector{EdgeOf(*step.edges[i])}, *result.history)) {
          border.push_back(edge);
          if (!step.lengths.empty()) lengths.push_back(step.lengths[i - 1]);
        }
      if (border.empty() && !step.edges.IsEmpty()) throw KernelFailure("the border is gone", {result.shape});
      const bool isTrimmed = step.target && _TrimAtTargets;
      const SkinGrowth growth{!step.target || isTrimmed ? step.length : GetLengthOutOf(step.target),
                              lengths,
                              _Continuity,
                              _Propagates,
                              _EndsSquare,
                              _RemovesHoles};
      result.Then(isTrimmed     ? ExtendSkinUpTo(result.shape, border, ZavShapeOf(*step.target), growth)
                  : step.target ? ExtendBeyond(*step.target, result.shape, border, growth)
                                : ExtendSkin(result.shape, border, growth));
    }
    return result;
  });
}
