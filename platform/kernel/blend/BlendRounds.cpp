#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepTools_ReShape.hxx>
#include <Standard_ErrorHandler.hxx>

#include "BevelSectionsKernel.h"
#include "BlendKernel.h"
#include "BordersOnPlanes.h"
#include "BuiltRibbons.h"
#include "Cells.h"
#include "CrashGuard.h"
#include "EndBordersKernel.h"
#include "FaceGraph.h"
#include "FileFaultsKernel.h"
#include "FullRoundsKernel.h"
#include "GainKernel.h"
#include "GuardedKernel.h"
#include "InputGuard.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "PartKernel.h"
#include "PocketsAsideKernel.h"
#include "RadiiKernel.h"
#include "RefusedRoundsKernel.h"
#include "RibbonChainsKernel.h"
#include "RibbonGroups.h"
#include "Same.h"
#include "SeamsAsideKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SimpleFormsKernel.h"
#include "SimpleRoundsKernel.h"
#include "SimplifyKernel.h"
#include "SingleRoundsKernel.h"
#include "SkinAsSolidKernel.h"
#include "SurfaceFormKernel.h"
#include "WedgeKernel.h"
#include "WorkTask.h"

inline namespace kernel {

namespace {

constexpr char CannotRound[] = "the edges cannot be rounded with this radius";

void Load(BRepFilletAPI_MakeFillet& maker, const std::vector<FilletRibbon>& ribbons) {
  for (const FilletRibbon& ribbon : ribbons)
    AddContours(maker, ribbon.edges, [&](const TopoDS_Edge& edge) {
      maker.Add(edge);
      const int contour = maker.Contour(edge);
      if (contour == 0) throw KernelFailure("the edge cannot be rounded", {edge});
      if (ribbon.radii.empty()) {
        maker.SetRadius(ribbon.radius, contour, 1);
      } else {
        SetRadii(maker, contour, ribbon);
      }
    });
}

// As far as the builder can tell: after a failure it may have lost the contours that it complains of.
std::vector<TopoDS_Shape> FaultyEdges(const BRepFilletAPI_MakeFillet& maker) {
  std::vector<TopoDS_Shape> edges;
  for (int i = 1; i <= maker.NbFaultyContours(); i++) {
    const int contour = maker.FaultyContour(i);
    if (contour < 1 || contour > maker.NbContours()) continue;
    for (int k = 1; k <= maker.NbEdges(contour); k++) edges.push_back(maker.Edge(contour, k));
  }
  return edges;
}

double ReachOf(const std::vector<FilletRibbon>& ribbons) {
  double reach = 0;
  for (const FilletRibbon& ribbon : ribbons) {
    reach = std::max(reach, ribbon.radius);
    for (const auto& [share, radius] : ribbon.radii) reach = std::max(reach, radius);
  }
  return reach;
}

// Why the builder refused rounds.
struct Refusal {
  std::vector<TopoDS_Shape> faulty;  // edges that it complains of
  bool runsThroughOthers = false;    // the rounds as such, however they are built
  bool isWrong = false;              // what it built
};

std::optional<KernelResult> TryOnce(const TopoDS_Shape& solid, const std::vector<FilletRibbon>& ribbons,
                                    Refusal& refusal) {
  refusal.isWrong = false;
  try {
    OCC_CATCH_SIGNALS
    const std::lock_guard alone(BlendBuilders());
    const BordersOnPlanes stored({solid});
    BRepFilletAPI_MakeFillet maker(solid);
    Load(maker, ribbons);
    if (auto result = Built(maker, solid, &refusal.runsThroughOthers, &refusal.isWrong)) return result;
    // Where copies try it first, the builder that knows is theirs.
    if (refusal.faulty.empty() && !AreCopiesOfProcessAllowed()) refusal.faulty = FaultyEdges(maker);
  } catch (const Standard_Failure&) {  // faults of the builder among them
  }
  return {};
}

// Where a round ends on faces that run on smoothly, the builder takes the first one that it finds. It is the right one
// when the sides along most of the edges come first.
TopoDS_Shape WithSidesFirst(const TopoDS_Shape& shape, const TopTools_MapOfShape& edges) {
  std::vector<std::pair<TopoDS_Shape, int>> parts;
  for (TopoDS_Iterator it(shape); it.More(); it.Next()) {  // as they are used: a shell may be reversed in its solid
    const bool isFace = it.Value().ShapeType() == TopAbs_FACE;
    parts.emplace_back(isFace ? it.Value() : WithSidesFirst(it.Value(), edges), 0);
    for (const TopoDS_Edge& edge : EachEdge(it.Value())) parts.back().second += isFace && edges.Contains(edge);
  }
  std::ranges::stable_sort(parts, std::greater(), &std::pair<TopoDS_Shape, int>::second);
  TopoDS_Shape sorted = shape.EmptyCopied();
  for (const auto& [part, count] : parts) BRep_Builder().Add(sorted, part);
  return sorted;
}

// With some lengths and radii the builder loses its way along an edge between flat sides, but not from its other end.
std::optional<KernelResult> TryFromOtherEnds(const TopoDS_Shape& solid, const FaceGraph& graph,
                                             std::vector<FilletRibbon> ribbons, Refusal& refusal) {
  const auto isFlat = [&](int side) {  // a flat free form would need images of the new edges
    return side >= 0 && BRepAdaptor_Surface(graph.Face(side), false).GetType() == GeomAbs_Plane;
  };
  BRepTools_ReShape exchange;
  for (FilletRibbon& ribbon : ribbons) {
    if (!ribbon.radii.empty()) return {};
    for (TopoDS_Edge& edge : ribbon.edges) {
      const FaceGraph::Link& link = graph.Links()[graph.FindLink(edge)];
      if (FormOf(edge).kind != CurveKind::Line || !isFlat(link.first) || !isFlat(link.second)) return {};
      const TopoDS_Edge forward = TopoDS::Edge(edge.Oriented(TopAbs_FORWARD));
      const TopoDS_Shape turned =
          BRepBuilderAPI_MakeEdge(TopExp::LastVertex(forward), TopExp::FirstVertex(forward)).Edge().Reversed();
      exchange.Replace(forward, turned);
      edge = TopoDS::Edge(turned);
    }
  }
  KernelResult result = StepOf(solid, exchange);
  const auto rounded = TryOnce(result.shape, ribbons, refusal);
  if (!rounded) return {};
  result.Then(*rounded);
  return result;
}

// The builder begins with the first: at the end of a chain there may be no room for a whole round.
std::vector<FilletRibbon> WithLongestFirst(std::vector<FilletRibbon> ribbons) {
  for (FilletRibbon& ribbon : ribbons)
    if (ribbon.radii.empty()) std::ranges::stable_sort(ribbon.edges, std::greater(), LengthOf);
  return ribbons;
}

std::optional<KernelResult> TryFillet(const TopoDS_Shape& solid, const FaceGraph& graph,
                                      const std::vector<FilletRibbon>& ribbons, Refusal& refusal,
                                      bool mayLengthen = true) {
  const double reach = ReachOf(ribbons);
  refusal.runsThroughOthers = false;
  if (std::ranges::any_of(ribbons, [&](const FilletRibbon& ribbon) { return EndsInCorner(graph, ribbon); })) return {};
  const auto work = [&](const SolidPart& part) -> std::optional<KernelResult> {
    if (refusal.runsThroughOthers) return {};  // those are there on the whole solid, too
    InputGuard guard(part.solid);
    const std::vector<int> borders = BordersBeside(graph, AllEdgesOf(graph, ribbons), 2 * reach);
    TurnArcs(graph, borders);
    auto result = TryOnce(part.solid, ribbons, refusal);
    if (!result && refusal.isWrong) {
      refusal.runsThroughOthers = false;
      TopTools_MapOfShape edges;
      for (const TopoDS_Edge& edge : AllEdgesOf(graph, ribbons)) edges.Add(edge);
      result = TryOnce(WithSidesFirst(part.solid, edges), WithLongestFirst(ribbons), refusal);
    }
    if (!result && !refusal.runsThroughOthers) result = TryFromOtherEnds(part.solid, graph, ribbons, refusal);
    if (!result && mayLengthen && !refusal.runsThroughOthers && LengthenSplines(graph, borders, 2 * reach))
      result = TryOnce(part.solid, ribbons, refusal);
    if (!result) return {};
    result = guard.Separated(*result);
    result->Then(WithoutNeedleFaces(result->shape));  // as is left of a wall that is just as high as the round
    return result;
  };
  return NearOrWhole<FilletRibbon>(solid, graph, ribbons, reach, work);
}

// Whether two of the edges meet beside one face. Once one of them is round, the other one runs on along it.
bool TwoMeet(const FaceGraph& graph, const std::vector<FilletRibbon>& ribbons) {
  std::vector<int> links;
  for (const TopoDS_Shape& edge : EdgesOf(ribbons)) links.push_back(graph.FindLink(edge));
  const auto meet = [&](int one, int other) {
    const FaceGraph::Link &a = graph.Links()[one], &b = graph.Links()[other];
    const bool haveCorner = a.start == b.start || a.start == b.end || a.end == b.start || a.end == b.end;
    const bool haveFace = a.first == b.first || a.first == b.second || a.second == b.first || a.second == b.second;
    return one != other && haveCorner && haveFace && KindOfEdge(graph, one) == KindOfEdge(graph, other);
  };
  return std::ranges::any_of(
      links, [&](int one) { return std::ranges::any_of(links, [&](int other) { return meet(one, other); }); });
}

// Rounds of straight edges, one after the other. Two that meet in the middle of the face between them make one round
// end.
std::optional<KernelResult> TryFilletByWedges(const TopoDS_Shape& solid, const std::vector<FilletRibbon>& ribbons) {
  if (TwoMeet(FaceGraph(solid), ribbons)) return {};
  KernelResult steps{solid};
  for (const FilletRibbon& ribbon : ribbons) {
    if (!ribbon.radii.empty()) return {};
    for (const TopoDS_Edge& edge : ribbon.edges) {
      const FaceGraph graph(steps.shape);
      const std::vector<TopoDS_Edge> now = ImagesOf(std::vector<TopoDS_Edge>{edge}, *steps.history);
      if (now.size() != 1 || SmoothChain(graph, now[0]).size() != 1) return {};
      const auto rounded = FilletByWedge(steps.shape, graph, now[0], ribbon.radius);
      if (!rounded) return {};
      steps.Then(*rounded);
    }
  }
  return steps;
}

// The builder runs on along the whole chain, whichever of its edges it is given.
bool AreOneContour(const FaceGraph& graph, const std::vector<FilletRibbon>& ribbons) {
  const std::vector<TopoDS_Edge> chain = SmoothChain(graph, ribbons[0].edges[0]);
  const std::vector<TopoDS_Shape> edges = EdgesOf(ribbons);
  return std::ranges::all_of(edges, [&](const TopoDS_Shape& edge) { return HasCell(chain, edge); });
}

std::vector<StripBeside> StripsOf(const FaceGraph& graph, const std::vector<FilletRibbon>& ribbons) {
  std::vector<StripBeside> strips;
  for (const FilletRibbon& ribbon : ribbons)
    for (const TopoDS_Edge& edge : AllEdgesOf<FilletRibbon>(graph, {ribbon}))
      strips.push_back({edge, ribbon.radius * std::abs(std::tan(BendAt(graph, graph.FindLink(edge)) / 2))});
  return strips;
}

// Where the borders of ribbons of one size would coincide, the builder accepts one that is the least bit smaller. With
// several at once it may then search for seconds.
std::optional<KernelResult> TryFilletOtherwise(const TopoDS_Shape& solid, const FaceGraph& graph,
                                               const std::vector<FilletRibbon>& ribbons) {
  if (auto result = TryFilletByWedges(solid, ribbons)) return result;
  Refusal ignored;
  const auto build = [&](const std::vector<FilletRibbon>& smaller) {
    return TryFillet(solid, graph, smaller, ignored, false);
  };
  if (const std::vector<TopoDS_Face> filled = SidesFilledByOne(graph, StripsOf(graph, ribbons)); !filled.empty())
    if (auto result = FilletWholeRims(solid, graph, ribbons, filled, build)) return result;
  if (!AreOneContour(graph, ribbons)) return {};
  std::vector<FilletRibbon> smaller = ribbons;
  for (FilletRibbon& ribbon : smaller) {
    ribbon.radius *= ALittleLess;
    for (auto& [share, radius] : ribbon.radii) radius *= ALittleLess;
  }
  return build(smaller);
}

// What the builder complained of comes first, with what lies close to it: when that cannot be built, none of the others
// need to be.
void BringForward(const FaceGraph& graph, const std::vector<TopoDS_Shape>& faulty,
                  std::vector<std::vector<FilletRibbon>>& groups) {
  const auto isFaulty = [&](const std::vector<FilletRibbon>& group) {
    const std::vector<TopoDS_Shape> own = EdgesOf(group);
    return std::ranges::any_of(own, [&](const TopoDS_Shape& edge) { return HasCell(faulty, edge); });
  };
  const auto boxOf = [&](const std::vector<FilletRibbon>& group) { return BoxAround(graph, group, ReachOf(group)); };
  const auto bad = std::find_if(groups.begin(), groups.end(), isFaulty);
  if (bad == groups.end()) return;
  const Bnd_Box around = boxOf(*bad);
  const std::vector<FilletRibbon> faultyGroup = *bad;
  groups.erase(bad);
  const auto rest = std::stable_partition(groups.begin(), groups.end(),
                                          [&](const auto& group) { return !boxOf(group).IsOut(around); });
  groups.insert(rest, faultyGroup);
}

// Edges that only divide a plane, and begin where a round will end. Corners that only divide a straight edge, next to
// such an end.
std::vector<TopoDS_Shape> SeamsAtEnds(const FaceGraph& graph, const std::vector<FilletRibbon>& ribbons) {
  const double reach = ReachOf(ribbons);
  const auto isAtEnd = [&](const TopoDS_Edge& seam) {
    const gp_Pnt ends[] = {BRep_Tool::Pnt(TopExp::FirstVertex(seam)), BRep_Tool::Pnt(TopExp::LastVertex(seam))};
    return std::ranges::any_of(ribbons, [&](const FilletRibbon& ribbon) {
      return std::ranges::any_of(ribbon.edges, [&](const TopoDS_Edge& edge) {
        return std::ranges::any_of(ends, [&](const gp_Pnt& end) {
          return end.Distance(BRep_Tool::Pnt(TopExp::FirstVertex(edge))) <= reach ||
                 end.Distance(BRep_Tool::Pnt(TopExp::LastVertex(edge))) <= reach;
        });
      });
    });
  };
  const auto isInPlane = [&](const FaceGraph::Link& link) {
    return link.second >= 0 && BRepAdaptor_Surface(graph.Face(link.first), false).GetType() == GeomAbs_Plane &&
           OnSameSurface(graph.Face(link.first), graph.Face(link.second), 1e-6);
  };
  std::set<std::pair<int, int>> divided;
  for (const FaceGraph::Link& link : graph.Links())
    if (isAtEnd(link.edge) && isInPlane(link)) divided.insert(std::minmax(link.first, link.second));
  std::vector<TopoDS_Shape> seams;
  for (const FaceGraph::Link& link : graph.Links())
    if (divided.contains(std::minmax(link.first, link.second))) seams.push_back(link.edge);
  const auto isStraight = [&](int link) { return FormOf(graph.Edge(link)).kind == CurveKind::Line; };
  for (const TopoDS_Edge& edge : AllEdgesOf(graph, ribbons))
    for (const TopoDS_Vertex& end : EachVertex(edge))
      for (const int next : graph.LinksAt(end))
        for (const TopoDS_Vertex& corner : EachVertex(graph.Edge(next)))
          if (const std::vector<int> links = graph.LinksAt(corner);
              links.size() == 2 && std::ranges::all_of(links, isStraight))
            seams.push_back(corner);
  return seams;
}

// Planes and edges in pieces where a round ends confuse the builder. Nothing when there are none, or when it refuses
// the rounds all the same: built one by one, each gets a solid of its own.
std::optional<KernelResult> FilletWithoutSeams(const TopoDS_Shape& solid, const FaceGraph& graph,
                                               std::vector<FilletRibbon> ribbons) {
  const std::vector<TopoDS_Shape> seams = SeamsAtEnds(graph, ribbons);
  if (seams.empty()) return {};
  KernelResult easier = Simplify(solid, SameSurfaceGap, seams);
  if (easier.shape.IsSame(solid)) return {};
  for (FilletRibbon& ribbon : ribbons) ribbon.edges = ImagesOf(ribbon.edges, *easier.history);
  return OrNone([&] {
    easier.Then(Fillet(easier.shape, ribbons, false));
    return std::optional(easier);
  });
}

// On an easier solid that differs from the given one by rounding errors at most.
std::optional<KernelResult> FilletWithExactEnds(const TopoDS_Shape& solid, const FaceGraph& graph,
                                                std::vector<FilletRibbon> ribbons) {
  const std::vector<SurfaceChange> ends = ExactEnds(graph, AllEdgesOf(graph, ribbons));
  if (ends.empty()) return {};
  return OrNone([&]() -> std::optional<KernelResult> {
    KernelResult steps = PutUnder(solid, ends, LengthTolerance);
    for (FilletRibbon& ribbon : ribbons) ribbon.edges = ImagesOf(ribbon.edges, *steps.history);
    Refusal ignored;
    const auto rounded = TryFillet(steps.shape, FaceGraph(steps.shape), ribbons, ignored, false);
    if (!rounded) return {};
    steps.Then(*rounded);
    return steps;
  });
}

// Nor does it find its way where a chain of edges ends at the seam of a round surface, or close beside it.
std::optional<KernelResult> FilletBesideSeams(const TopoDS_Shape& solid, const FaceGraph& graph,
                                              std::vector<FilletRibbon> ribbons) {
  const double reach = 2 * ReachOf(ribbons);
  std::vector<TopoDS_Vertex> corners;
  for (const FilletRibbon& ribbon : ribbons)
    for (const std::vector<TopoDS_Edge>& chain : ChainsOf(graph, ribbon.edges)) {
      if (IsRing(chain)) continue;
      for (const TopoDS_Vertex& end :
           {TopExp::FirstVertex(chain.front(), true), TopExp::LastVertex(chain.back(), true)})
        for (const int link : graph.LinksAt(end))
          for (const TopoDS_Vertex& corner : EachVertex(graph.Edge(link)))
            if (BRep_Tool::Pnt(corner).Distance(BRep_Tool::Pnt(end)) < reach) corners.push_back(corner);
    }
  return OrNone([&] {
    std::optional<KernelResult> easier = WithSeamsAwayFrom(solid, graph, corners);
    if (!easier) return easier;
    for (FilletRibbon& ribbon : ribbons) ribbon.edges = ImagesOf(ribbon.edges, *easier->history);
    easier->Then(Fillet(easier->shape, ribbons, false));
    return easier;
  });
}

// Corners that bend where a parting line crosses them.
std::optional<KernelResult> FilletOverBends(const TopoDS_Shape& solid, const FaceGraph& graph,
                                            std::vector<FilletRibbon> ribbons) {
  std::optional<KernelResult> steps = WithFreeSides(solid, graph, ribbons);
  if (!steps) return {};
  for (FilletRibbon& ribbon : ribbons) ribbon.edges = ImagesOf(ribbon.edges, *steps->history);
  Refusal ignored;
  const auto rounded = TryFillet(steps->shape, FaceGraph(steps->shape), ribbons, ignored, false);
  if (!rounded) return {};
  steps->Then(*rounded);
  const KernelResult result = WithSimpleRounds(solid, *steps, ribbons);
  if (std::ranges::any_of(FacesExchanged(solid, result.shape).come, IsFlatSpline)) return {};
  return result;
}

// Whether edges form one chain, or none of them touches the first. Of two rims, each is a chain of its own.
bool AreOneChainOrApart(std::vector<TopoDS_Edge> edges) {
  std::vector<TopoDS_Edge> found{edges.back()};
  edges.pop_back();
  for (size_t i = 0; i < found.size(); i++) {
    const auto isBeside = [&](const TopoDS_Edge& edge) {
      TopoDS_Vertex common;
      return TopExp::CommonVertex(edge, found[i], common);
    };
    const auto beside = std::ranges::partition(edges, std::not_fn(isBeside));
    found.insert(found.end(), beside.begin(), beside.end());
    edges.erase(beside.begin(), beside.end());
  }
  return edges.empty() || found.size() == 1;
}

// A cylinder for each edge of a chain that bends, where the builder gives up.
std::optional<KernelResult> CylindersOverBends(const TopoDS_Shape& solid, const FaceGraph& graph,
                                               const std::vector<FilletRibbon>& ribbons) {
  const std::vector<TopoDS_Edge>& named = ribbons[0].edges;
  if (ribbons.size() > 1 || !ribbons[0].radii.empty() || !AreOneChainOrApart(named)) return {};
  const std::vector<TopoDS_Edge> bent = named.size() > 1 ? named : BentChain(graph, named[0]);
  if (bent.size() <= SmoothChain(graph, named[0]).size()) return {};
  return RoundOverBends(solid, graph, bent, ribbons[0].radius);
}

// The builder takes open skins as they are.
KernelResult FilletSkin(const TopoDS_Shape& skin, const std::vector<FilletRibbon>& ribbons) {
  const TopoDS_Shape shell = AsShell(skin);
  InputGuard guard(shell);
  Refusal refusal;
  if (const auto result = TryOnce(shell, ribbons, refusal)) return guard.Separated(*result);
  throw KernelFailure(CannotRound, refusal.faulty.empty() ? EdgesOf(ribbons) : refusal.faulty);
}

bool HasNewFreeForms(const TopoDS_Shape& before, const TopoDS_Shape& after) {
  return std::ranges::any_of(FacesExchanged(before, after).come, [](const TopoDS_Face& face) {
    return BRepAdaptor_Surface(face, false).GetType() >= GeomAbs_BezierSurface;
  });
}

void CheckRibbon(const FaceGraph& graph, const FilletRibbon& ribbon) {
  CheckEdges(graph, ribbon.edges);
  const auto isBad = [](const auto& at) { return !(at.second >= 0); };
  if (ribbon.radii.empty() ? !(ribbon.radius > 0) : std::ranges::any_of(ribbon.radii, isBad))
    throw KernelFailure("a radius must be positive", EdgesOf<FilletRibbon>({ribbon}));
}

// Where three rounds meet, the corner ends beside its edges if a narrow one comes between two wide ones. The builder
// makes another corner, or none, when it gets inner and outer edges the other way round.
std::vector<FilletRibbon> WithInnerAndNarrowFirst(const FaceGraph& graph, std::vector<FilletRibbon> ribbons) {
  std::ranges::stable_sort(ribbons, {}, &FilletRibbon::radius);
  std::stable_partition(ribbons.begin(), ribbons.end(), [&](const FilletRibbon& ribbon) {
    return KindOfEdge(graph, graph.FindLink(ribbon.edges[0])) == EdgeKind::Concave;
  });
  return ribbons;
}

std::optional<KernelResult> FilletOverPockets(const TopoDS_Shape& solid, const FaceGraph& graph,
                                              const std::vector<FilletRibbon>& ribbons, bool safe) {
  return BlendOverPockets(solid, graph, StripsOf(graph, ribbons), [&](const KernelResult& filled) {
    std::vector<FilletRibbon> now = ribbons;
    for (FilletRibbon& ribbon : now) ribbon.edges = ImagesOf(ribbon.edges, *filled.history);
    return Fillet(filled.shape, now, safe);
  });
}

// What the builder has made in one go, or the same rounds in another way where these come out neater.
KernelResult Neatest(const TopoDS_Shape& solid, const FaceGraph& graph, const KernelResult& built,
                     const std::vector<FilletRibbon>& ribbons, bool safe) {
  const auto runsOn = [&](const FilletRibbon& ribbon) {
    return ribbon.radii.empty() && RunsOnBesideItsEdge(graph, built, ribbon.edges, 4 * ribbon.radius);
  };
  if (std::ranges::any_of(ribbons, runsOn))
    if (const auto cut = TryFilletByWedges(solid, ribbons)) return *cut;
  if (HasNewFreeForms(solid, built.shape))
    if (const auto over = FilletOverPockets(solid, graph, ribbons, safe); over && !HasNewFreeForms(solid, over->shape))
      return *over;
  return WithSimpleRounds(solid, built, ribbons);
}

// On a solid that is easier for the builder, or without it.
std::optional<KernelResult> FilletInOtherWays(const TopoDS_Shape& solid, const FaceGraph& graph,
                                              const std::vector<FilletRibbon>& ribbons) {
  if (auto result = FilletWithExactEnds(solid, graph, ribbons)) return result;
  if (auto result = TryFilletOtherwise(solid, graph, ribbons)) return result;
  if (auto result = FilletWithoutSeams(solid, graph, ribbons)) return result;
  if (auto result = FilletBesideSeams(solid, graph, ribbons)) return result;
  if (auto result = CylindersOverBends(solid, graph, ribbons)) return result;
  return FilletOverBends(solid, graph, ribbons);
}

// Rounds that meet, or lie close to each other.
KernelResult FilletTogether(const TopoDS_Shape& solid, const FaceGraph& graph, const std::vector<FilletRibbon>& ribbons,
                            bool safe) {
  std::vector<FilletRibbon> sorted = WithInnerAndNarrowFirst(graph, ribbons);
  for (FilletRibbon& ribbon : sorted)
    if (ribbon.radii.empty()) ribbon.radius = RadiusBesideRounds(graph, ribbon);
  auto groups = GroupsThatMeet(graph, ribbons, ReachOf(ribbons));
  Refusal refusal;
  if (const std::vector<TopoDS_Face> filled = SidesFilledBy(graph, StripsOf(graph, sorted)); !filled.empty()) {
    const auto build = [&](const std::vector<FilletRibbon>& smaller) {
      return TryFillet(solid, graph, smaller, refusal, false);
    };
    if (const auto whole = FilletWholeRims(solid, graph, sorted, filled, build)) return *whole;
  } else if (const auto built = TryFillet(solid, graph, sorted, refusal, groups.size() == 1)) {
    return Neatest(solid, graph, *built, sorted, safe);
  }
  if (const auto over = FilletOverPockets(solid, graph, sorted, safe)) return *over;
  if (groups.size() > 1) {
    BringForward(graph, refusal.faulty, groups);
    return FilletInOrder(solid, groups, safe);
  }
  // What runs through others does so on an easier solid as well.
  if (const auto result =
          refusal.runsThroughOthers ? TryFilletByWedges(solid, sorted) : FilletInOtherWays(solid, graph, sorted))
    return *result;
  if (safe)
    if (const auto result = FilletOneByOne(solid, graph, ribbons)) return *result;
  throw KernelFailure(CannotRound, refusal.faulty.empty() ? EdgesOf(ribbons) : refusal.faulty);
}

KernelResult BuildFillets(const TopoDS_Shape& solid, const std::vector<FilletRibbon>& ribbons, bool safe) {
  const RehearsedStage stage;
  const FaceGraph graph(solid);
  for (const FilletRibbon& ribbon : ribbons) CheckRibbon(graph, ribbon);
  if (IsSkin(solid)) return FilletSkin(solid, ribbons);
  if (const std::vector<TopoDS_Shape> parts = PartsOf(solid); parts.size() > 1)
    return BlendParts<FilletRibbon>(parts, ribbons, [&](auto& one, auto& now) { return Fillet(one, now, safe); });
  if (const auto groups = GroupsApart(graph, ribbons, ReachOf(ribbons)); groups.size() > 1)
    return FilletInOrder(solid, groups, safe);
  if (const auto groups = GroupsOverGrooves(solid, graph, ribbons); groups.size() > 1)
    return FilletInOrder(solid, groups, safe);
  for (const FilletRibbon& ribbon : ribbons)
    if (ribbon.radii.empty()) {
      RefuseTooLarge(graph, ribbon);
      RefuseEndless(graph, ribbon);
      RefuseLostAtJoint(graph, ribbon);
    }
  return FilletTogether(solid, graph, ribbons, safe);
}

}  // namespace

// Found by lists of ribbons, so not in the unnamed namespace.
static WorkTask& operator<<(WorkTask& task, const FilletRibbon& ribbon) {
  task << ribbon.edges << ribbon.radius << ribbon.radii.size();
  for (const auto& [place, radius] : ribbon.radii) task << place << radius;
  return task;
}

KernelResult FilletInOrder(const TopoDS_Shape& solid, const std::vector<std::vector<FilletRibbon>>& groups, bool safe) {
  const RehearsedStage stage;
  return InOrder<FilletRibbon>(solid, groups, [&](auto& body, auto& now) { return Fillet(body, now, safe); });
}

KernelResult Fillet(const TopoDS_Shape& solid, const std::vector<FilletRibbon>& ribbons, bool safe) {
  std::vector<FilletRibbon> inAnyOrder = ribbons;  // the ways of an edit name the same ones in another
  std::ranges::sort(inAnyOrder, {}, [](const FilletRibbon& ribbon) {
    return ribbon.edges.empty() ? nullptr : ribbon.edges.front().TShape().get();
  });
  const auto build = [&] { return BuildFillets(solid, ribbons, safe); };
  return (WorkTask("Fillet") << solid << inAnyOrder << safe).Answer(build);
}

}  // namespace kernel
