/*
 * Rounds edges in up to three stages. Ribbons are first translated for the kernel and given a step
 * from the vertex orders; those without stop faces are built step by step. Ribbons with stop faces
 * follow one at a time on the solid so far, and conic sections are put in at the end. The tracker
 * gets the ribbons with their original edges.
 */
#include "ZavIPJexDynAdvancedFillet.h"

#include <algorithm>

#include "BlendKernel.h"
#include "ConicKernel.h"
#include "LimitedChangeKernel.h"
#include "OperatorKernel.h"
#include "RadiiKernel.h"
#include "RibbonTrackerKernel.h"
#include "ZavTopOpIntError.h"

namespace {

FilletRibbon KernelRibbon(const ZavDynEdgeFilletRibbon& ribbon) {
  // A copy, so the ribbon keeps its null entries.
  ZavListPtrZavDynFilletRadius radii = ribbon.GetRadii();
  radii.RemoveNulls();
  const bool isConic = ribbon.GetFilletSectionType() != ZavFilletSectionType_Circle;
  const bool hasSection = !isConic || (ribbon.GetConicParameter() > 0 && ribbon.GetConicParameter() < 1);
  if (ribbon.GetSupport().IsEmpty() || ribbon.GetSupport().Contains(nullptr) || radii.IsEmpty() || !hasSection)
    throw ZavTopOpIntError(ZavTopOpIntError::InvalidInput, __FILE__, __LINE__);
  FilletRibbon result;
  for (const ZavEdge* edge : ribbon.GetSupport()) result.edges.push_back(ZavEdgeOf(*edge));
  for (const ZavDynFilletRadius* radius : radii) result.radius = std::max(result.radius, radius->GetRadius());
  // A single radius holds for the whole ribbon, so its position is not asked for and it needs no
  // location.
  if (radii.Size() == 1) return result;
  for (const ZavDynFilletRadius* radius : radii)
    result.radii.emplace_back(ribbon.GetPosition(*radius), radius->GetRadius());
  // Radii 5 at 0, 8 at 1 and 6 at 0.5 become (0, 5), (0.5, 6), (1, 8), with 8 as the overall
  // radius. Those at the same place keep their given order.
  std::stable_sort(result.radii.begin(), result.radii.end(),
                   [](const auto& a, const auto& b) { return a.first < b.first; });
  return result;
}

// In which step each ribbon is built, counted from 0.
std::vector<size_t> GetSteps(const std::vector<ZavDynEdgeFilletRibbon>& ribbons,
                             const ZavListPtrZavDynFilletVertexRibbonOrder& orders) {
  std::vector<size_t> steps(ribbons.size(), 0);
  // The ribbons on `after` follow those on `before`. A contradiction ends at the last step.
  const auto follow = [&](const ZavListPtrZavEdge& before, const ZavListPtrZavEdge& after) {
    const auto isOn = [&](size_t i, const ZavListPtrZavEdge& edges) {
      return !ribbons[i].GetSupport().Intersection(edges).IsEmpty();
    };
    // A ribbon that is also on an edge of the earlier group is not moved, or it would have to
    // follow itself.
    for (size_t i = 0; i < ribbons.size(); ++i)
      for (size_t k = 0; k < ribbons.size(); ++k)
        if (isOn(i, before) && isOn(k, after) && !isOn(k, before))
          steps[k] = std::min(std::max(steps[k], steps[i] + 1), ribbons.size() - 1);
  };
  // One pass is not enough when orders build on each other. With "C after B" listed ahead of "B
  // after A", the first pass puts B and C both at step 1, and only the second moves C to 2. The
  // cap in follow keeps contradictory orders within the existing steps.
  for (size_t pass = 0; pass < ribbons.size(); ++pass)
    for (const ZavVertexRibbonOrder* order : orders) {
      const std::vector<ZavListPtrZavEdge>& groups = order->GetListsOfEdges();
      for (size_t i = 1; i < groups.size(); ++i) follow(groups[i - 1], groups[i]);
      if (!order->GetLastEdge()) continue;
      // All other ribbon edges that start or end at the vertex go before the last edge, including
      // those that the groups do not name.
      ZavListPtrZavEdge others;
      for (const ZavDynEdgeFilletRibbon& ribbon : ribbons)
        for (ZavEdge* edge : ribbon.GetSupport())
          if (edge != order->GetLastEdge() &&
              (edge->GetStartVertex() == order->GetVertex() || edge->GetEndVertex() == order->GetVertex()))
            others.AppendIfAbsent(edge);
      follow(others, {order->GetLastEdge()});
    }
  return steps;
}

// At which a ribbon ends.
std::vector<TopoDS_Face> GetStops(const ZavBody& body, const ZavDynEdgeFilletRibbon& ribbon,
                                  const ZavListPtrZavDynFilletVertexRibbonOrder& orders) {
  // An order without such an edge matches no ribbon, since KernelRibbon has already refused
  // supports with null entries.
  ZavListPtrZavFace stops;
  for (const ZavVertexRibbonOrder* order : orders)
    if (ribbon.GetSupport().Contains(order->GetEdgeForStopFaces())) stops.AppendIfAbsent(order->GetListOfStopFaces());
  return ZavFacesOf(body, stops);
}

}  // namespace

ZavBody* ZavIPJexDynAdvancedFillet::Compute() {
  std::vector<FilletRibbon> ribbons;
  for (const ZavDynEdgeFilletRibbon& ribbon : _Ribbons) ribbons.push_back(KernelRibbon(ribbon));
  const std::vector<size_t> steps = GetSteps(_Ribbons, _Orders);
  KernelResult made;
  ZavBody* result = ZavRunAlgorithm(*this, {_Body}, "Fillet", "TopOpIntBadTopology", [&] {
    for (const ZavDynEdgeFilletRibbon& ribbon : _Ribbons) ZavCheckCells(*_Body, ribbon.GetSupport());
    std::vector<std::vector<FilletRibbon>> groups(ribbons.size());
    std::vector<std::pair<FilletRibbon, std::vector<TopoDS_Face>>> stopped;
    for (size_t i = 0; i < ribbons.size(); ++i) {
      const bool isChord = _Ribbons[i].GetRadiusType() == ZavFilletRadiusType_Chord;
      // Has to come before the grouping, which copies the ribbon with its radii.
      if (isChord) ribbons[i] = WithRadiiOfChords(FaceGraph(ZavShapeOf(*_Body)), ribbons[i]);
      const std::vector<TopoDS_Face> stops = GetStops(*_Body, _Ribbons[i], _Orders);
      // Stop faces outweigh the step: such a ribbon waits until all steps are done.
      stops.empty() ? groups[steps[i]].push_back(ribbons[i]) : stopped.push_back({ribbons[i], stops});
    }
    std::vector<ConicRibbon> conics;
    for (size_t i = 0; i < ribbons.size(); ++i)
      if (_Ribbons[i].GetFilletSectionType() != ZavFilletSectionType_Circle)
        conics.push_back({ribbons[i].edges, _Ribbons[i].GetConicParameter()});
    KernelResult rounded = FilletInOrder(ZavShapeOf(*_Body), groups, _Safe);
    for (auto& [ribbon, stops] : stopped) {
      // The earlier fillets have changed the solid, so edges and stop faces are looked up in its
      // history. A ribbon whose edges are all gone is skipped. Only the copy changes here.
      ribbon.edges = ImagesOf(ribbon.edges, *rounded.history);
      if (!ribbon.edges.empty())
        rounded.Then(FilletUpTo(rounded.shape, ribbon, ImagesOf(stops, *rounded.history), _Safe));
    }
    // Kept outside the lambda as well, because the tracker needs the history after the run.
    return made = WithConicSections(rounded, conics);
  });
  if (result) ZavTellTracker(_Tracker, *this, *result, made, ribbons);
  return result;
}
