/*
 * Makes rounds separately and puts them together in one of two ways. Where outer edges only meet
 * in pairs at mitred corners, each round is built on the untouched solid and the results are
 * intersected. Otherwise the rounds are built one after another, first in the given order and then
 * with those on inner edges in front. A result made in turn does not count when it has rounded
 * edges that nobody named.
 */
#include "SingleRoundsKernel.h"

#include <TopTools_MapOfShape.hxx>

#include "Cells.h"
#include "CombineKernel.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "RefusedRoundsKernel.h"
#include "RibbonGroups.h"

inline namespace kernel {

namespace {

using Rounds = std::vector<FilletRibbon>;

// Splits only ribbons of one radius into chains; one with a list of radii stays whole, so that the
// list keeps the edges it came with.
Rounds ContourByContour(const FaceGraph& graph, const Rounds& ribbons) {
  Rounds each;
  for (const FilletRibbon& ribbon : ribbons) {
    if (ribbon.radii.empty()) {
      for (const std::vector<TopoDS_Edge>& chain : ChainsOf(graph, ribbon.edges))
        each.push_back({chain, ribbon.radius});
    } else {
      each.push_back(ribbon);
    }
  }
  return each;
}

// Whether edges are gone that nobody named: built alone, a round runs on over the end of another one and up the next
// sharp edge. Short ones have no room beside a round.
bool RoundsFurtherEdges(const FaceGraph& graph, const Rounds& ribbons, const KernelResult& result) {
  TopTools_MapOfShape named;
  double widest = 0;
  // With a widest radius of 3, an unnamed edge of length 5 may vanish, but one of length 7 may
  // not. One that generated something counts at any length.
  for (const FilletRibbon& ribbon : ribbons) widest = std::max(widest, ribbon.radius);
  for (const TopoDS_Edge& next : AllEdgesOf(graph, ribbons)) named.Add(next);
  return std::ranges::any_of(graph.Links(), [&](const FaceGraph::Link& link) {
    return !named.Contains(link.edge) &&
           (!result.history->Generated(link.edge).IsEmpty() ||
            (result.history->IsRemoved(link.edge) && MeasureLength(link.edge).amount > 2 * widest));
  });
}

// Whether rounds meet, and only as two in corners from which a sharp outer edge leads on: each just ends at the other
// one there.
bool OnlyMeetInMitres(const FaceGraph& graph, const Rounds& each) {
  // Each edge counts at both of its ends, so a closed one counts twice at its only corner.
  std::map<int, int> ends;  // of their edges, by corner
  for (const TopoDS_Edge& edge : AllEdgesOf(graph, each)) {
    const int link = graph.FindLink(edge);
    if (KindOfEdge(graph, link) != EdgeKind::Convex) return false;
    ends[graph.Links()[link].start]++, ends[graph.Links()[link].end]++;
  }
  bool any = false;
  for (const auto& [corner, count] : ends) {
    const std::vector<int> links = graph.LinksAt(TopoDS::Vertex(graph.Vertices()(corner + 1)));
    const bool isOuter =
        std::ranges::all_of(links, [&](int link) { return KindOfEdge(graph, link) == EdgeKind::Convex; });
    // Two named edges and no others are a contour that passes through, which is no mitre. At the
    // corner of a box, two named edges out of three convex ones are a mitre, and three named ones
    // end the check.
    const bool runsOn = count == 2 && links.size() == 2;
    if (count > 2 || (count == 2 && !runsOn && !isOuter)) return false;
    any |= count == 2 && !runsOn;
  }
  return any;
}

std::optional<KernelResult> WhatBothLeave(const TopoDS_Shape& solid, const KernelResult& one,
                                          const KernelResult& other) {
  const KernelResult both = CommonPart(one.shape, other.shape);
  const TopoDS_Shape shape = OnlySolidOf(both.shape);
  if (shape.IsNull() || !ChangeIsSound(solid, shape)) return {};
  // Follows a cell through the history of either round and then through that of the intersection.
  // Doubles are left out, since a face that neither round has changed arrives both ways.
  const auto follow = [&](const TopoDS_Shape& cell, const auto& step) {
    TopTools_ListOfShape images;
    for (const KernelResult* way : {&one, &other})
      for (const TopoDS_Shape& image : ImagesOf(step(*way), *both.history))
        if (!image.IsSame(cell) && !HasCell(images, image)) images.Append(image);
    return images;
  };
  const auto modified = [&](const TopoDS_Shape& cell) {
    return follow(cell, [&](const KernelResult& way) { return ImagesOf(std::vector{cell}, *way.history); });
  };
  const auto generated = [&](const TopoDS_Shape& cell) {
    return follow(cell, [&](const KernelResult& way) {
      const TopTools_ListOfShape& made = way.history->Generated(cell);
      return std::vector<TopoDS_Shape>(made.begin(), made.end());
    });
  };
  return OutcomeOf({solid}, shape, {modified, generated});
}

// Each round starts from the original solid. Rounds on outer edges only take material away, so the
// common part has them all.
std::optional<KernelResult> FilletWithMitres(const TopoDS_Shape& solid, const Rounds& each) {
  std::optional<KernelResult> all = Fillet(solid, {each[0]});
  for (size_t i = 1; all && i < each.size(); i++) all = WhatBothLeave(solid, *all, Fillet(solid, {each[i]}));
  const auto hasGone = [&](const TopoDS_Face& side) { return all->history->IsRemoved(side); };
  return all && std::ranges::none_of(EachFace(solid), hasGone) ? all : std::nullopt;
}

}  // namespace

std::optional<KernelResult> FilletOneByOne(const TopoDS_Shape& solid, const FaceGraph& graph, const Rounds& ribbons) {
  Rounds each = ContourByContour(graph, ribbons);
  if (each.size() < 2) return {};
  if (OnlyMeetInMitres(graph, each))
    if (const auto result = OrNone([&] { return FilletWithMitres(solid, each); })) return result;
  // Reads `each` by reference, so the second call works in the changed order.
  const auto inTurn = [&]() -> std::optional<KernelResult> {
    std::vector<Rounds> groups;
    for (const FilletRibbon& one : each) groups.push_back({one});
    const KernelResult result = FilletInOrder(solid, groups);
    return RoundsFurtherEdges(graph, ribbons, result) ? std::nullopt : std::optional(result);
  };
  if (const auto result = OrNone(inTurn)) return result;
  const auto isInner = [&](const FilletRibbon& one) {
    return KindOfEdge(graph, graph.FindLink(one.edges[0])) == EdgeKind::Concave;
  };
  // With the inner ones in front already, a second attempt would repeat the first.
  if (std::ranges::is_partitioned(each, isInner)) return {};
  std::ranges::stable_partition(each, isInner);  // what ends at an inner edge runs into its round then
  return OrNone(inTurn);
}

}  // namespace kernel
