/*
 * Chamfers edges of a solid, first with the library's own builder and, where that gives nothing or
 * a doubtful result, in a series of other ways. Chamfer wraps each request in a WorkTask, and
 * BuildChamfers sorts it: ribbons that end on the way, skins, several parts, groups apart and
 * mixed corners take their own paths, and the rest goes to BevelBuilder. Several of these paths
 * call Chamfer again, so a request has to become smaller or change its form each time, or the
 * calls would not end. Between steps, histories lead edges over to the new shape.
 */
#include <BRepFilletAPI_MakeChamfer.hxx>
#include <Standard_ErrorHandler.hxx>

#include "BevelAlongKernel.h"
#include "BevelSectionsKernel.h"
#include "BlendKernel.h"
#include "BordersOnPlanes.h"
#include "BuiltRibbons.h"
#include "Cells.h"
#include "CrashGuard.h"
#include "EndBordersKernel.h"
#include "FaceGraph.h"
#include "FullRoundsKernel.h"
#include "GainKernel.h"
#include "GuardedKernel.h"
#include "InputGuard.h"
#include "LimitedChangeKernel.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "PartKernel.h"
#include "PocketsAsideKernel.h"
#include "RefusedRoundsKernel.h"
#include "RibbonChainsKernel.h"
#include "RibbonGroups.h"
#include "Same.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SkinAsSolidKernel.h"
#include "WedgeKernel.h"
#include "WorkTask.h"

inline namespace kernel {

namespace {

constexpr char CannotChamfer[] = "the edges cannot be chamfered with these lengths";

// Seams between faces that run on smoothly have no corner. A sharp edge may go on from one, but not the other way
// round.
void LeaveOutSeams(const FaceGraph& graph, ChamferRibbon& ribbon) {
  const auto isSeam = [&](const TopoDS_Edge& edge) {
    return KindOfEdge(graph, graph.FindLink(edge)) == EdgeKind::Smooth;
  };
  // Keeps the list as it came, since the next line takes the seams out of the ribbon. A seam may
  // be dropped in silence only if a sharp edge that was asked for lies in its smooth chain.
  // Otherwise nothing would be bevelled on its account, and that is told as a failure.
  const std::vector<TopoDS_Edge> asked = ribbon.edges;
  std::erase_if(ribbon.edges, isSeam);
  for (const TopoDS_Edge& edge : asked)
    if (isSeam(edge) && std::ranges::none_of(SmoothChain(graph, edge),
                                             [&](const TopoDS_Edge& next) { return HasCell(ribbon.edges, next); }))
      throw KernelFailure("the faces beside the edge run on smoothly", {edge});
}

void Load(BRepFilletAPI_MakeChamfer& maker, const std::vector<ChamferRibbon>& ribbons, const FaceGraph& graph,
          const SolidPart& part) {
  for (const ChamferRibbon& ribbon : ribbons) {
    AddContours(maker, ribbon.edges, [&](const TopoDS_Edge& edge) {
      // The graph belongs to the whole solid while the builder works on the part, so the face has
      // to be looked up there.
      const TopoDS_Face face = part.faceOf(graph.Face(MeasuredFace(graph, ribbon, graph.FindLink(edge))));
      // The second length goes before the angle if both are given. Without either, the bevel is
      // the same on both sides and needs no face to measure on.
      if (ribbon.otherLength > 0) {
        maker.Add(ribbon.length, ribbon.otherLength, edge, face);
      } else if (ribbon.angle > 0) {
        maker.AddDA(ribbon.length, ribbon.angle, edge, face);
      } else {
        maker.Add(ribbon.length, edge);
      }
    });
  }
}

// Whether nothing that needs a bevel continues an edge. The mitre between two rounds fades out.
bool RunsOnAlone(const FaceGraph& graph, const TopoDS_Edge& edge) {
  // A neighbour counts as fading out if its bend vanishes at one end at least; one that is sharp
  // at both ends makes the answer no.
  const std::vector<TopoDS_Edge> chain = SmoothChain(graph, edge);
  return std::ranges::all_of(chain, [&](const TopoDS_Edge& next) {
    const int link = graph.FindLink(next);
    return next.IsSame(edge) ||
           std::min(std::abs(BendAt(graph, link, 0)), std::abs(BendAt(graph, link, 1))) < SmoothAngle;
  });
}

std::optional<KernelResult> TryChamfer(const TopoDS_Shape& solid, const FaceGraph& graph,
                                       const std::vector<ChamferRibbon>& ribbons, double reach,
                                       bool evenWithLedge = false) {
  if (std::ranges::any_of(ribbons, [&](const ChamferRibbon& ribbon) { return EndsInCorner(graph, ribbon); })) return {};
  const auto work = [&](const SolidPart& part) -> std::optional<KernelResult> {
    try {
      OCC_CATCH_SIGNALS
      InputGuard guard(part.solid);
      // Taken before the borders are prepared and held until the result is ready, so that one
      // thread at a time works with the builders.
      const std::lock_guard alone(BlendBuilders());
      TurnArcs(graph, BordersBeside(graph, AllEdgesOf(graph, ribbons), 2 * reach));
      const BordersOnPlanes stored({part.solid});
      for (const ChamferRibbon& ribbon : ribbons)
        for (const TopoDS_Edge& edge : ribbon.edges) MakeGuideSmooth(SmoothChain(graph, edge));
      // Borders and guides have to be prepared before this, because the maker takes up the part as
      // it finds it.
      BRepFilletAPI_MakeChamfer maker(part.solid);
      Load(maker, ribbons, graph, part);
      const auto result = Built(maker, part.solid);
      // A finished shape is not enough: one that takes off too much, leaves a ledge or brings new
      // threads counts as none, so that the caller goes on to its other ways. Only the check for
      // ledges can be switched off, which BuildOne does in its later tries.
      if (!result || TakesTooMuch(part.solid, *result, reach)) return {};
      if (!evenWithLedge && LeavesLedge(part.solid, *result, ribbons)) return {};
      if (HasNewThreads(FacesExchanged(part.solid, result->shape))) return {};
      return guard.Separated(*result);
    } catch (const Standard_Failure& failure) {
      Heed(failure);
      return {};
    }
  };
  return NearOrWhole<ChamferRibbon>(solid, graph, ribbons, reach, work);
}

// A length that was rounded misses the corner which it should reach. The builder may then follow an edge that is not
// there.
double UpToCorner(double length, const std::vector<TopoDS_Edge>& edges, const FaceGraph& graph) {
  // Asked for 4.9999995 with a corner 5 away, the length becomes 5. A difference of a millionth or
  // more leaves it as it is.
  constexpr double ROUNDED = 1e-6;
  for (const TopoDS_Edge& edge : edges)
    for (const TopoDS_Edge& next : SmoothChain(graph, edge)) {
      const FaceGraph::Link& link = graph.Links()[graph.FindLink(next)];
      Bnd_Box near = BoxOf(next);
      near.Enlarge(length + ROUNDED);
      for (int side : {link.first, link.second})
        for (const TopoDS_Vertex& corner : EachVertex(graph.Face(side))) {
          const gp_Pnt at = BRep_Tool::Pnt(corner);
          if (near.IsOut(at)) continue;
          const double away = ProjectOnEdge(next, at).distance;
          if (std::abs(away - length) < ROUNDED) return away;
        }
    }
  return length;
}

// Edges that follow on smoothly get one bevel, whichever of them are asked for. Told in full, and always from the same
// edge on, it is known again when it was refused. One whose widths change along them is told edge by edge.
std::vector<ChamferRibbon> ContourByContour(const FaceGraph& graph, const std::vector<ChamferRibbon>& ribbons) {
  std::vector<ChamferRibbon> each;
  // Widths by link, told for the graph's own edge and not for the one asked for, so that left and
  // right mean the same when two of them are compared.
  std::map<int, Widths> taken;
  for (const ChamferRibbon& ribbon : ribbons)
    for (const TopoDS_Edge& edge : ribbon.edges) {
      int first = graph.FindLink(edge);
      if (const auto found = taken.find(first); found != taken.end()) {
        const std::optional<Widths> widths = WidthsBeside(graph, ribbon, graph.Edge(first));
        if (widths && widths->IsSame(found->second)) continue;
        throw KernelFailure("a chamfer with other lengths runs over the edge", {edge});
      }
      each.push_back(ribbon);
      each.back().edges = {edge};
      const std::vector<TopoDS_Edge> chain = SmoothChain(graph, edge);
      // The edge then stays alone and is not noted as taken, so the others of its chain come in
      // only if they are asked for themselves.
      if (!WidthsAlong(graph, ribbon, chain)) continue;
      for (const TopoDS_Edge& next : chain) {
        const int link = graph.FindLink(next);
        // WidthsAlong has found widths for each edge of the chain, so there is a value to take
        // here. The lowest link becomes the start: a chain of links 7, 3 and 9 is told from 3 on,
        // whichever of them was asked for.
        taken.emplace(link, *WidthsBeside(graph, ribbon, graph.Edge(link))), first = std::min(first, link);
      }
      each.back().edges = SmoothChain(graph, graph.Edge(first));
    }
  return each;
}

// Bevels of outer and inner edges that meet: together the builder puts a free form between them, one kind after the
// other they stay flat. Nothing for others.
std::optional<KernelResult> ChamferMixedCorners(const TopoDS_Shape& solid, const FaceGraph& graph,
                                                const std::vector<ChamferRibbon>& ribbons) {
  std::vector<ChamferRibbon> kinds[2];  // inner edges first
  std::set<int> corners[2];
  for (const ChamferRibbon& ribbon : ribbons) {
    ChamferRibbon parts[2] = {ribbon, ribbon};
    for (ChamferRibbon& part : parts) part.edges.clear();
    for (const TopoDS_Edge& edge : ribbon.edges) {
      const int link = graph.FindLink(edge), kind = BendAt(graph, link) > 0 ? 1 : 0;
      parts[kind].edges.push_back(edge);
      corners[kind].insert({graph.Links()[link].start, graph.Links()[link].end});
    }
    for (int kind : {0, 1})
      if (!parts[kind].edges.empty()) kinds[kind].push_back(parts[kind]);
  }
  if (std::none_of(corners[0].begin(), corners[0].end(), [&](int corner) { return corners[1].contains(corner); }))
    return {};
  return OrNone([&] {
    KernelResult steps = Chamfer(solid, kinds[0]);
    for (ChamferRibbon& ribbon : kinds[1]) {
      // The outer edges are those of the solid before the first step, so they and the rest of the
      // ribbon have to be led over to the new shape before the second one. Each step has edges of
      // one kind, so its own call does not split again.
      ribbon.edges = ImagesOf(ribbon.edges, *steps.history);
      Follow(ribbon, *steps.history);
    }
    steps.Then(Chamfer(steps.shape, kinds[1]));
    return std::optional(steps);
  });
}

// A chamfer is measured on one side of all its edges, which may consist of several faces, as the wall of a slot does:
// those that lie across the same faces as the given ones, or go on beside them.
void CompleteSupports(const FaceGraph& graph, ChamferRibbon& ribbon) {
  std::vector<FaceGraph::Link> links;
  for (const std::vector<TopoDS_Edge>& chain : ChainsOf(graph, ribbon.edges))
    for (const TopoDS_Edge& edge : chain) links.push_back(graph.Links()[graph.FindLink(edge)]);
  std::set<int> measured, across;
  const auto add = [&](std::set<int>& side, int face) {
    for (const TopoDS_Face& piece : ContinuedFace(graph, graph.Face(face))) side.insert(graph.FindFace(piece));
  };
  // Faces that the graph does not know are dropped. With none left, both sets stay empty, and so
  // does the ribbon's list of faces.
  for (const TopoDS_Face& face : ribbon.faces)
    if (const int given = graph.FindFace(face); given >= 0) add(measured, given);
  // Goes over the links until neither set grows. If A is the given face and one edge lies between
  // A and B, another between C and B, then A puts B across, and B makes C a measured face. A link
  // that contradicts what is known already, with a face on the wrong side, is passed over.
  for (bool grows = true; grows;) {
    const size_t known = measured.size() + across.size();
    for (const FaceGraph::Link& link : links)
      for (const auto& [one, other] : {std::pair(link.first, link.second), {link.second, link.first}})
        if ((measured.contains(one) || across.contains(other)) && !measured.contains(other) && !across.contains(one))
          add(measured, one), add(across, other);
    grows = measured.size() + across.size() > known;
  }
  ribbon.faces.clear();
  for (const int face : measured) ribbon.faces.push_back(graph.Face(face));
}

KernelResult ChamferSkin(const TopoDS_Shape& skin, const FaceGraph& graph, const std::vector<ChamferRibbon>& ribbons) {
  try {
    OCC_CATCH_SIGNALS
    const TopoDS_Shape shell = AsShell(skin);
    InputGuard guard(shell);
    const std::lock_guard alone(BlendBuilders());
    const BordersOnPlanes stored({shell});
    BRepFilletAPI_MakeChamfer maker(shell);
    Load(maker, ribbons, graph, {shell, [](const TopoDS_Face& face) { return face; }});
    if (const auto result = Built(maker, shell)) return guard.Separated(*result);
  } catch (const Standard_Failure& failure) {
    Heed(failure);
  }
  // No other way is tried for a skin: a builder without a result and a failure of the library both
  // end here.
  throw KernelFailure(CannotChamfer, EdgesOf(ribbons));
}

// Where notches have parted an edge, the builder fills them, or bevels just the pieces and not what lies behind.
std::optional<KernelResult> ChamferOverNotches(const TopoDS_Shape& solid, const FaceGraph& graph,
                                               const std::vector<ChamferRibbon>& each) {
  const auto isAsFirst = [&](const ChamferRibbon& one) {
    return one.edges.size() == 1 && one.length == each[0].length && one.otherLength == each[0].otherLength &&
           one.angle == each[0].angle;
  };
  if (each.size() < 2 || !std::ranges::all_of(each, isAsFirst)) return {};
  std::vector<TopoDS_Edge> pieces;
  for (const ChamferRibbon& one : each) pieces.push_back(one.edges[0]);
  return ChamferByWedge(solid, graph, pieces, each[0]);
}

// The pieces of each such edge together, and before them all other bevels. One group where no edge is parted.
std::vector<std::vector<ChamferRibbon>> NotchedEdgesLast(const FaceGraph& graph,
                                                         const std::vector<ChamferRibbon>& each) {
  // Pieces of a parted edge lie between the same two faces. With contours between faces 2 and 5, 2
  // and 5 again, and 3 and 5, the first group holds the last of them and the second group the two
  // pieces.
  std::map<std::pair<int, int>, std::vector<ChamferRibbon>> between;  // two faces
  for (const ChamferRibbon& one : each) {
    const FaceGraph::Link& link = graph.Links()[graph.FindLink(one.edges[0])];
    between[std::minmax(link.first, link.second)].push_back(one);
  }
  std::vector<std::vector<ChamferRibbon>> groups(1);
  for (const auto& [faces, ribbons] : between)
    if (ribbons.size() > 1)
      groups.push_back(ribbons);
    else
      groups[0].push_back(ribbons[0]);
  if (groups[0].empty()) groups.erase(groups.begin());
  return groups;
}

// Whether the builder has missed a corner by more than anybody would overlook, as where a bevel fades out in the mitre
// between two rounds.
bool MissesCorner(const TopoDS_Shape& before, const KernelResult& result) {
  constexpr double Seen = 10 * LengthTolerance;
  // Corners that the solid had before are left out, as their tolerance says nothing about how well
  // the bevel was built.
  const TopTools_IndexedMapOfShape known = CellsIn(before, TopAbs_VERTEX);
  return std::ranges::any_of(EachVertex(result.shape), [&](const TopoDS_Vertex& corner) {
    return BRep_Tool::Tolerance(corner) > Seen && !known.Contains(corner);
  });
}

// Bevels that meet, on one solid.
class BevelBuilder {
 public:
  BevelBuilder(const TopoDS_Shape& solid, const FaceGraph& graph, const std::vector<ChamferRibbon>& ribbons,
               double reach)
      : _Solid(solid), _Graph(graph), _Ribbons(ribbons), _Reach(reach), _Each(ContourByContour(graph, ribbons)) {
    for (const ChamferRibbon& contour : _Each) _HasTips |= HasTip(graph, contour);
  }

  const std::vector<ChamferRibbon>& EachContour() const { return _Each; }

  // Tries the library's builder first, unless a bevel has a tip, and asks three things of its
  // result: whether a bevel runs on beside its edge, whether a corner is missed, and whether the
  // widths are kept. A doubtful result is not thrown away, but kept for the case that nothing
  // better comes.
  KernelResult Run() const {
    const std::optional<KernelResult> built = _HasTips ? std::nullopt : TryChamfer(_Solid, _Graph, _Ribbons, _Reach);
    const auto runsOnBeside = [&](const ChamferRibbon& one) {
      return RunsOnBesideItsEdge(_Graph, *built, one.edges, RealLast());  // but for forms, it is judged by its widths
    };
    const bool isOne = _Each.size() == 1, runsOn = built && std::ranges::any_of(_Each, runsOnBeside);
    const bool missesCorner = built && MissesCorner(_Solid, *built);
    // A single contour gets a wedge where the builder ran on or missed a corner. For a missed
    // corner its neighbours must fade out, too, since just the longest edge is handed over.
    if (isOne && (runsOn || (missesCorner && RunsOnAlone(_Graph, LongestEdge()))))
      if (const auto result = ChamferByWedge(_Solid, _Graph, {LongestEdge()}, _Ribbons[0])) return *result;
    if (built && (isOne || !runsOn) && KeepsWidths(_Solid, _Graph, _Ribbons, *built, SameMeasuredSize) && !missesCorner)
      return *built;
    if (!built && !_HasTips)
      if (const auto result = OverNotches()) return *result;
    // The groups go through Chamfer one after the other. If that fails, the doubtful result is
    // taken if there is one, then the way over filled pockets is tried, and only after that does
    // the failure go on to the caller.
    if (const auto groups = InGroups(); groups.size() > 1) try {
        return InOrder<ChamferRibbon>(_Solid, groups, Chamfer);
      } catch (const KernelFailure&) {
        if (built) return *built;
        if (const auto result = OverPockets()) return *result;
        throw;
      }
    // Just one contour can come here: with more of them, InGroups would have made more than one
    // group.
    return built ? Neater(*built) : BuildOne();
  }

 private:
  std::optional<KernelResult> OverNotches() const {
    if (auto result = ChamferOverNotches(_Solid, _Graph, _Each)) return result;
    const auto groups = NotchedEdgesLast(_Graph, _Each);
    if (groups.size() < 2) return {};
    return OrNone([&] { return std::optional(InOrder<ChamferRibbon>(_Solid, groups, Chamfer)); });
  }

  std::vector<std::vector<ChamferRibbon>> InGroups() const {
    // A single group would be the same request again and lead back here without end, so it is
    // split into its contours instead.
    auto groups = GroupsThatMeet(_Graph, _Ribbons, _Reach);
    if (groups.size() > 1) return groups;
    groups.clear();
    for (const ChamferRibbon& one : _Each) groups.push_back({one});
    return groups;
  }

  std::optional<KernelResult> OverPockets() const {
    std::vector<StripBeside> strips;
    for (const TopoDS_Edge& edge : AllEdgesOf(_Graph, _Ribbons)) strips.push_back({edge, _Reach});
    return BlendOverPockets(_Solid, _Graph, strips, [&](const KernelResult& filled) {
      std::vector<ChamferRibbon> now = _Ribbons;
      for (ChamferRibbon& ribbon : now) {
        ribbon.edges = ImagesOf(ribbon.edges, *filled.history);
        ribbon.faces = ImagesOf(ribbon.faces, *filled.history);
      }
      return Chamfer(filled.shape, now);
    });
  }

  // --- A single contour ---

  // Not the mitre between two rounds, in which it may fade out.
  const TopoDS_Edge& LongestEdge() const { return *std::ranges::max_element(_Each[0].edges, {}, LengthOf); }

  std::optional<KernelResult> Along(bool upToGround = false) const {
    ChamferRibbon along = _Ribbons[0];
    along.edges = {LongestEdge()};
    return BevelAlong(_Solid, _Graph, along, upToGround);
  }

  // What the builder has made is a little uneven in round corners that lean, but in one face each. Where the bevel ends
  // at its own start, nothing makes a neater mitre.
  KernelResult Neater(const KernelResult& built) const {
    constexpr double Uneven = 0.03;  // a share of the width
    if (const auto chain = SmoothChain(_Graph, LongestEdge()); EndsAtItsStart(chain) && !IsRing(chain)) return built;
    const std::optional<KernelResult> own = Along();
    // The builder's result is kept only if it has fewer new faces and its widths pass with the
    // share above: with 3 new faces against 5, a width of 10 may be off by about 0.3.
    const bool isBuiltNeater = own && NewFacesOf(_Solid, built).size() < NewFacesOf(_Solid, *own).size() &&
                               KeepsWidths(_Solid, _Graph, _Ribbons, built, Uneven);
    return own && !isBuiltNeater ? *own : built;
  }

  // Comes when the builder has given nothing or was not asked because of a tip. Ways that keep the
  // lengths go first, then one with slightly smaller lengths, and last those that allow a ledge or
  // go up to the ground. The first result is returned, so the order decides which shape a caller
  // gets.
  KernelResult BuildOne() const {
    const TopoDS_Edge& edge = LongestEdge();
    const ChamferRibbon& ribbon = _Ribbons[0];
    if (const std::vector<TopoDS_Edge> bent = BentChain(_Graph, edge);
        IsSymmetric(ribbon) && bent.size() > SmoothChain(_Graph, edge).size())
      if (const auto result = ChamferOverBends(_Solid, _Graph, bent, ribbon.length)) return *result;
    if (RunsOnAlone(_Graph, edge))
      if (const auto result = ChamferByWedge(_Solid, _Graph, {edge}, ribbon)) return *result;
    if (const auto result = OverPockets()) return *result;
    if (const auto result = Along()) return *result;
    ChamferRibbon smaller = ribbon;
    for (double* length : {&smaller.length, &smaller.otherLength}) *length *= ALittleLess;
    if (const auto result = TryChamfer(_Solid, _Graph, {smaller}, _Reach)) return *result;
    const auto build = [&](const ChamferRibbon& one) { return TryChamfer(_Solid, _Graph, {one}, _Reach, true); };
    if (const auto result = ChamferWholeSide(_Solid, _Graph, ribbon, build)) return *result;
    if (const auto result = TryChamfer(_Solid, _Graph, _Ribbons, _Reach, true)) return *result;
    if (const auto result = Along(true)) return *result;
    throw KernelFailure(CannotChamfer, {edge});
  }

  // Solid and graph are held by reference and must outlive the builder, while the ribbons are
  // copied.
  const TopoDS_Shape& _Solid;
  const FaceGraph& _Graph;
  const std::vector<ChamferRibbon> _Ribbons;
  const double _Reach;
  const std::vector<ChamferRibbon> _Each;
  bool _HasTips = false;
};

// Checks what is asked for and tells it in full. Answers with how far the widest bevel reaches.
double Complete(const FaceGraph& graph, std::vector<ChamferRibbon>& ribbons) {
  double reach = 0;
  for (ChamferRibbon& ribbon : ribbons) {
    CheckEdges(graph, ribbon.edges);
    CompleteSupports(graph, ribbon);
    // Written as not greater than 0, this also refuses a length that is not a number. A second
    // length or an angle of 0 means that none is given, so those may pass.
    if (!(ribbon.length > 0) || ribbon.otherLength < 0 || ribbon.angle < 0)
      throw KernelFailure("lengths and angles must be positive", EdgesOf<ChamferRibbon>({ribbon}));
    for (double* length : {&ribbon.length, &ribbon.otherLength})
      if (*length > 0) *length = UpToCorner(*length, ribbon.edges, graph);
    reach = std::max({reach, ribbon.length, ribbon.otherLength});
    // Seams go last, so that the supports and the corners above are still found with all the edges
    // that were asked for.
    LeaveOutSeams(graph, ribbon);
  }
  return reach;
}

// Those that end on the way come last, each for itself. Nothing where there are none.
std::optional<KernelResult> ChamferUpToTheirEnds(const TopoDS_Shape& solid, const FaceGraph& graph,
                                                 const std::vector<ChamferRibbon>& ribbons) {
  const auto ends = [&](const ChamferRibbon& ribbon) { return EndsOnTheWay(graph, ribbon); };
  if (std::ranges::none_of(ribbons, ends)) return {};
  // A ribbon on its own goes straight to its end. Those that are put in groups of one below come
  // back through Chamfer to this line, which keeps the calls from going on forever.
  if (ribbons.size() == 1) return ChamferUpToEnds(solid, graph, ribbons[0]);
  std::vector<std::vector<ChamferRibbon>> groups(1);
  for (const ChamferRibbon& ribbon : ribbons)
    if (ends(ribbon))
      groups.push_back({ribbon});
    else
      groups[0].push_back(ribbon);
  if (groups[0].empty()) groups.erase(groups.begin());
  return InOrder<ChamferRibbon>(solid, groups, Chamfer);
}

KernelResult BuildChamfers(const TopoDS_Shape& solid, const std::vector<ChamferRibbon>& asked) {
  const RehearsedStage stage;
  const FaceGraph graph(solid);
  if (const auto result = ChamferUpToTheirEnds(solid, graph, asked)) return *result;
  std::vector<ChamferRibbon> ribbons = asked;
  const double reach = Complete(graph, ribbons);
  if (IsSkin(solid)) return ChamferSkin(solid, graph, ribbons);
  if (const std::vector<TopoDS_Shape> parts = PartsOf(solid); parts.size() > 1)
    return BlendParts<ChamferRibbon>(parts, ribbons, Chamfer);
  const BevelBuilder builder(solid, graph, ribbons, reach);
  const std::vector<ChamferRibbon>& each = builder.EachContour();
  // A contour told in full is asked for once more in that form. There the edges agree with those
  // asked for, so the second call gets past this line.
  if (each.size() == 1 && EdgesOf(each) != EdgesOf(asked)) return Chamfer(solid, each);
  if (const auto groups = GroupsApart(graph, each, reach); groups.size() > 1)
    return InOrder<ChamferRibbon>(solid, groups, Chamfer);
  if (const auto result = ChamferMixedCorners(solid, graph, ribbons)) return *result;
  return builder.Run();
}

}  // namespace

// Found by lists of ribbons, so not in the unnamed namespace.
static WorkTask& operator<<(WorkTask& task, const ChamferRibbon& ribbon) {
  // What changes the bevel belongs in here, the faces and runsOn as much as the lengths: requests
  // that write the same into the task cannot be told apart by it.
  return task << ribbon.edges << ribbon.faces << ribbon.length << ribbon.otherLength << ribbon.angle << ribbon.runsOn;
}

KernelResult Chamfer(const TopoDS_Shape& solid, const std::vector<ChamferRibbon>& asked) {
  return (WorkTask("Chamfer") << solid << asked).Answer([&] { return BuildChamfers(solid, asked); });
}

}  // namespace kernel
