#include "BlendKernel.h"

#include <BRepFilletAPI_MakeChamfer.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <Standard_ErrorHandler.hxx>

#include "BevelAlongKernel.h"
#include "BordersOnPlanes.h"
#include "BuiltRibbons.h"
#include "Cells.h"
#include "CrashGuard.h"
#include "CrossingKernel.h"
#include "EndBordersKernel.h"
#include "FaceGraph.h"
#include "FileFaultsKernel.h"
#include "FullRoundsKernel.h"
#include "GainKernel.h"
#include "GuardedKernel.h"
#include "InputGuard.h"
#include "NormalFormKernel.h"
#include "OneSurface.h"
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
#include "SimplifyKernel.h"
#include "SingleRoundsKernel.h"
#include "SkinAsSolidKernel.h"
#include "SurfaceFormKernel.h"
#include "WedgeKernel.h"
#include "WorkTask.h"

inline namespace kernel {

// The sides that a round runs into, each surface once.
static std::vector<TopoDS_Face> SidesOf(const FaceGraph& graph, const TopoDS_Face& round) {
  std::vector<TopoDS_Face> sides;
  const int index = graph.FindFace(round);
  for (const auto [link, other] : graph.Around(index)) {
    if (other < 0 || KindOfEdge(graph, link) != EdgeKind::Smooth) continue;
    const TopoDS_Face& side = graph.Face(other);
    if (FormOf(side, Precision::Confusion()).kind != SurfaceKind::Free && !HasSurfaceOf(sides, side))
      sides.push_back(side);
  }
  return sides;
}

// Whether a side turns about an axis, or lies square to it.
static bool TurnsAbout(const gp_Ax3& axis, const SurfaceForm& side, double angle) {
  if (!side.frame.Direction().IsParallel(axis.Direction(), angle)) return false;
  const gp_Vec off(axis.Location(), side.frame.Location());
  return side.kind == SurfaceKind::Plane || off.Crossed(axis.Direction()).Magnitude() < LengthTolerance;
}

// The ring of a ball that touches both sides, from one that nearly does. `axis` is that of a side.
static std::optional<SurfaceForm> Rolled(SurfaceForm ring, const std::vector<TopoDS_Face>& sides, const gp_Ax3& axis) {
  constexpr int Steps = 8;
  const gp_Dir along = axis.Direction(), across = gp_Ax2(axis.Location(), along, ring.frame.XDirection()).XDirection();
  const double height = gp_Vec(axis.Location(), ring.frame.Location()).Dot(along);
  gp_Pnt middle = axis.Location().Translated(gp_Vec(along) * height);
  for (int step = 0; step < Steps; step++) {
    const gp_Pnt ball = middle.Translated(gp_Vec(across) * ring.radius);
    double rows[2][3];
    for (const int side : {0, 1}) {
      const gp_Vec off(Sheet(WholeSurfaceOf(sides[side])).FootOf(ball, {}).point, ball);
      if (off.Magnitude() < ring.minorRadius / 2) return {};
      const gp_Dir away(off);
      rows[side][0] = away.Dot(across), rows[side][1] = away.Dot(along);
      rows[side][2] = ring.minorRadius - off.Magnitude();
    }
    const double whole = rows[0][0] * rows[1][1] - rows[0][1] * rows[1][0];
    if (std::abs(whole) < SameDirection) return {};
    const double outwards = (rows[0][2] * rows[1][1] - rows[0][1] * rows[1][2]) / whole;
    const double upwards = (rows[0][0] * rows[1][2] - rows[0][2] * rows[1][0]) / whole;
    ring.radius += outwards;
    middle.Translate(gp_Vec(along) * upwards);
    if (std::hypot(outwards, upwards) > LengthTolerance) return {};
    if (std::hypot(outwards, upwards) > Precision::Confusion() / 100) continue;
    ring.frame = gp_Ax3(middle, along, across);
    return ring;
  }
  return {};
}

std::vector<SurfaceChange> RingsOf(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& rounds,
                                   const std::vector<double>& radii) {
  std::vector<SurfaceChange> changes;
  std::vector<std::pair<SurfaceForm, Handle(Geom_Surface)>> rings;  // halves lie on one
  const FaceGraph graph(solid);
  for (const TopoDS_Face& round : rounds) {
    SurfaceForm form = FormOf(round);
    const auto radius =
        std::ranges::find_if(radii, [&](double each) { return std::abs(each - form.minorRadius) < LengthTolerance; });
    if (form.kind != SurfaceKind::Torus || radius == radii.end()) continue;
    form.minorRadius = *radius;
    constexpr double Roughly = 1e-3;  // radians
    const std::vector<TopoDS_Face> sides = SidesOf(graph, round);
    std::vector<SurfaceForm> forms;
    for (const TopoDS_Face& side : sides) forms.push_back(FormOf(side, Precision::Confusion()));
    const auto turned = std::ranges::find_if(forms, [](const SurfaceForm& side) {
      return side.kind != SurfaceKind::Plane && side.kind != SurfaceKind::Sphere;
    });
    if (sides.size() != 2 || turned == forms.end() || !TurnsAbout(form.frame, *turned, Roughly) ||
        !std::ranges::all_of(forms, [&](auto& side) { return TurnsAbout(turned->frame, side, NearlySameDirection); }))
      continue;
    const std::optional<SurfaceForm> ring = Rolled(form, sides, turned->frame);
    if (!ring) continue;
    auto known = std::ranges::find_if(rings, [&](const auto& each) { return SameSurface(each.first, *ring); });
    if (known == rings.end()) known = rings.insert(known, {*ring, SurfaceOf(*ring, FrameBeside(*ring, round))});
    changes.push_back({round, known->second});
  }
  return changes;
}

namespace {

double LengthOf(const TopoDS_Edge& edge) {
  return MeasureLength(edge).amount;
}

// Where the borders of two pockets touch, the builder would follow them without end.
bool ComesByTwice(const FaceGraph& graph, const std::vector<TopoDS_Edge>& chain) {
  std::map<int, int> ends;  // by corner
  for (const TopoDS_Edge& next : chain) {
    const FaceGraph::Link& link = graph.Links()[graph.FindLink(next)];
    ends[link.start]++, ends[link.end]++;
  }
  return std::ranges::any_of(ends, [](const auto& corner) { return corner.second > 2; });
}

void CheckEdges(const FaceGraph& graph, const std::vector<TopoDS_Edge>& edges) {
  if (edges.empty()) throw KernelFailure("no edge to work on");
  for (const TopoDS_Edge& edge : edges) {
    const int link = edge.IsNull() ? -1 : graph.FindLink(edge);
    if (link < 0 || graph.Links()[link].second < 0 || graph.Links()[link].crowded)
      throw KernelFailure("the edge does not lie between two faces of the solid", {edge});
  }
  for (const std::vector<TopoDS_Edge>& chain : ChainsOf(graph, edges))
    if (ComesByTwice(graph, chain)) throw KernelFailure("the edge runs on through one corner twice", {chain.front()});
}

// Seams between faces that run on smoothly have no corner. A sharp edge may go on from one, but not the other way
// round.
void LeaveOutSeams(const FaceGraph& graph, std::vector<ChamferRibbon>& ribbons) {
  const auto isSeam = [&](const TopoDS_Edge& edge) {
    return KindOfEdge(graph, graph.FindLink(edge)) == EdgeKind::Smooth;
  };
  const TopoDS_Edge any = ribbons[0].edges[0];
  for (ChamferRibbon& ribbon : ribbons) std::erase_if(ribbon.edges, isSeam);
  std::erase_if(ribbons, [](const ChamferRibbon& ribbon) { return ribbon.edges.empty(); });
  if (ribbons.empty()) throw KernelFailure("the faces beside the edge run on smoothly", {any});
}

// Edges that an earlier edge of the same call reached by smooth continuation are on its contour already.
template <class Maker, class Add>
void AddContours(Maker& maker, const std::vector<TopoDS_Edge>& edges, const Add& add) {
  for (const TopoDS_Edge& edge : edges)
    if (maker.Contour(edge) == 0) add(edge);
}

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

void Load(BRepFilletAPI_MakeChamfer& maker, const std::vector<ChamferRibbon>& ribbons, const FaceGraph& graph,
          const SolidPart& part) {
  for (const ChamferRibbon& ribbon : ribbons) {
    AddContours(maker, ribbon.edges, [&](const TopoDS_Edge& edge) {
      const FaceGraph::Link& link = graph.Links()[graph.FindLink(edge)];
      const auto isMeasured = [&](int side) { return HasCell(ribbon.faces, graph.Face(side)); };
      const bool isSecond = isMeasured(link.second) && !isMeasured(link.first);
      const TopoDS_Face face = part.faceOf(graph.Face(isSecond ? link.second : link.first));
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

// Leaves out what lies far from the edges where that is enough, and else works on the whole solid. Radii and lengths
// reach `reach` at the most.
template <class Ribbon>
std::optional<KernelResult> NearOrWhole(const TopoDS_Shape& solid, const FaceGraph& graph,
                                        const std::vector<Ribbon>& ribbons, double reach,
                                        const std::function<std::optional<KernelResult>(const SolidPart&)>& work) {
  if (auto result = ChangeWithin(solid, graph, BoxAround(graph, ribbons, 4 * reach), work)) return result;
  return work({solid, [](const TopoDS_Face& face) { return face; }});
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
    if (auto result = Built(maker, solid, &refusal.runsThroughOthers)) return result;
    refusal.isWrong = maker.IsDone();
    if (refusal.faulty.empty()) refusal.faulty = FaultyEdges(maker);
  } catch (const Standard_Failure&) {  // faults of the builder among them
  }
  return {};
}

// Where a round ends on faces that run on smoothly, the builder takes the first one that it finds. It is the right one
// when the sides along most of the edges come first.
TopoDS_Shape WithSidesFirst(const TopoDS_Shape& shape, const TopTools_MapOfShape& edges) {
  std::vector<std::pair<TopoDS_Shape, int>> parts;
  for (TopoDS_Iterator it(shape, false, false); it.More(); it.Next()) {
    const bool isFace = it.Value().ShapeType() == TopAbs_FACE;
    parts.emplace_back(isFace ? it.Value() : WithSidesFirst(it.Value(), edges), 0);
    for (const TopoDS_Edge& edge : EachEdge(it.Value())) parts.back().second += isFace && edges.Contains(edge);
  }
  std::ranges::stable_sort(parts, std::greater(), &std::pair<TopoDS_Shape, int>::second);
  TopoDS_Shape sorted = shape.EmptyCopied();
  for (const auto& [part, count] : parts) BRep_Builder().Add(sorted, part);
  return sorted;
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
    if (!result && mayLengthen && !refusal.runsThroughOthers && LengthenSplines(graph, borders, 2 * reach))
      result = TryOnce(part.solid, ribbons, refusal);
    if (!result) return {};
    result = guard.Separated(*result);
    result->Then(WithoutNeedleFaces(result->shape));  // as is left of a wall that is just as high as the round
    return result;
  };
  return NearOrWhole<FilletRibbon>(solid, graph, ribbons, reach, work);
}

// The kernel makes some plain rounds free forms, as where a side is in pieces.
KernelResult AsSimpleForms(const TopoDS_Shape& solid, KernelResult result, const std::vector<FilletRibbon>& ribbons) {
  std::vector<TopoDS_Face> free;
  for (const TopoDS_Face& face : FacesExchanged(solid, result.shape).come)
    if (BRepAdaptor_Surface(face, false).GetType() >= GeomAbs_BezierSurface) free.push_back(face);
  if (free.empty()) return result;
  std::vector<double> radii;
  for (const FilletRibbon& ribbon : ribbons)
    if (ribbon.radii.empty()) radii.push_back(ribbon.radius);
  const std::vector<SurfaceChange> rings = RingsOf(result.shape, free, radii);
  result.Then(rings.empty() ? WithSimpleForms(result.shape, free, 0) : WithSurfaces(result.shape, rings));
  return result;
}

// Whether nothing that needs a bevel continues an edge. The mitre between two rounds fades out.
bool RunsOnAlone(const FaceGraph& graph, const TopoDS_Edge& edge) {
  const std::vector<TopoDS_Edge> chain = SmoothChain(graph, edge);
  return std::ranges::all_of(chain, [&](const TopoDS_Edge& next) {
    const int link = graph.FindLink(next);
    return next.IsSame(edge) ||
           std::min(std::abs(BendAt(graph, link, 0)), std::abs(BendAt(graph, link, 1))) < SmoothAngle;
  });
}

std::optional<KernelResult> TryChamfer(const TopoDS_Shape& solid, const FaceGraph& graph,
                                       const std::vector<ChamferRibbon>& ribbons, double reach, bool evenWithLedge) {
  if (std::ranges::any_of(ribbons, [&](const ChamferRibbon& ribbon) { return EndsInCorner(graph, ribbon); })) return {};
  const auto work = [&](const SolidPart& part) -> std::optional<KernelResult> {
    try {
      OCC_CATCH_SIGNALS
      InputGuard guard(part.solid);
      const std::lock_guard alone(BlendBuilders());
      TurnArcs(graph, BordersBeside(graph, AllEdgesOf(graph, ribbons), 2 * reach));
      const BordersOnPlanes stored({part.solid});
      for (const ChamferRibbon& ribbon : ribbons)
        for (const TopoDS_Edge& edge : ribbon.edges) MakeGuideSmooth(SmoothChain(graph, edge));
      BRepFilletAPI_MakeChamfer maker(part.solid);
      Load(maker, ribbons, graph, part);
      const auto result = Built(maker, part.solid);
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

constexpr double ALittleLess = 1 - 2e-6;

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

// A length that was rounded misses the corner which it should reach. The builder may then follow an edge that is not
// there.
double UpToCorner(double length, const std::vector<TopoDS_Edge>& edges, const FaceGraph& graph) {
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

constexpr char CannotRound[] = "the edges cannot be rounded with this radius";
constexpr char CannotChamfer[] = "the edges cannot be chamfered with these lengths";

// Edges that follow on smoothly get one bevel, whichever of them are asked for. Told in full, and always from the same
// edge on, it is known again when it was refused. One with two widths is told edge by edge, as its faces are.
std::vector<ChamferRibbon> ContourByContour(const FaceGraph& graph, const std::vector<ChamferRibbon>& ribbons) {
  std::vector<ChamferRibbon> each;
  TopTools_MapOfShape taken;
  for (const ChamferRibbon& ribbon : ribbons)
    for (const TopoDS_Edge& edge : ribbon.edges) {
      if (taken.Contains(edge)) continue;
      each.push_back(ribbon);
      each.back().edges = {edge};
      if (!IsSymmetric(ribbon)) continue;
      int first = graph.FindLink(edge);
      for (const TopoDS_Edge& next : SmoothChain(graph, edge))
        taken.Add(next), first = std::min(first, graph.FindLink(next));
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
      ribbon.edges = ImagesOf(ribbon.edges, *steps.history);
      Follow(ribbon, *steps.history);
    }
    steps.Then(Chamfer(steps.shape, kinds[1]));
    return std::optional(steps);
  });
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
  const KernelResult result = AsSimpleForms(solid, *steps, ribbons);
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

// Whether a round goes on far beyond the ends of its edge: where that stands out by less than the radius from a longer
// one beside it, the builder rounds all of that, too. Beyond a shallow groove it may go on along the same line.
bool RunsOnBesideItsEdge(const FaceGraph& graph, const KernelResult& result, const std::vector<FilletRibbon>& ribbons) {
  return std::ranges::any_of(ribbons, [&](const FilletRibbon& ribbon) {
    return ribbon.radii.empty() && std::ranges::any_of(ribbon.edges, [&](const TopoDS_Edge& edge) {
             if (FormOf(edge).kind != CurveKind::Line || SmoothChain(graph, edge).size() != 1) return false;
             const gp_Pnt start = PointAt(edge, 0.), end = PointAt(edge, 1.);
             const gp_Dir along(gp_Vec(start, end));
             const gp_Lin line(start, along);
             const auto goesOn = [&](const FaceGraph::Link& other) {
               return !other.edge.IsSame(edge) && line.Distance(PointAt(other.edge, 0.)) < LengthTolerance &&
                      line.Distance(PointAt(other.edge, 1.)) < LengthTolerance;
             };
             if (std::ranges::any_of(graph.Links(), goesOn)) return false;
             const double far = 4 * ribbon.radius, length = start.Distance(end);
             for (const TopoDS_Shape& round : result.history->Generated(edge))
               for (const TopoDS_Vertex& corner : EachVertex(round)) {
                 const double at = gp_Vec(start, BRep_Tool::Pnt(corner)) * gp_Vec(along);
                 if (at < -far || at > length + far) return true;
               }
             return false;
           });
  });
}

bool HasNewFreeForms(const TopoDS_Shape& before, const TopoDS_Shape& after) {
  return std::ranges::any_of(FacesExchanged(before, after).come, [](const TopoDS_Face& face) {
    return BRepAdaptor_Surface(face, false).GetType() >= GeomAbs_BezierSurface;
  });
}

KernelResult BuildFillets(const TopoDS_Shape& solid, const std::vector<FilletRibbon>& ribbons, bool safe) {
  const RehearsedStage stage;
  const FaceGraph graph(solid);
  for (const FilletRibbon& ribbon : ribbons) {
    CheckEdges(graph, ribbon.edges);
    const auto bad = [](const auto& at) { return !(at.second >= 0); };
    if (ribbon.radii.empty() ? !(ribbon.radius > 0) : std::ranges::any_of(ribbon.radii, bad))
      throw KernelFailure("a radius must be positive", EdgesOf<FilletRibbon>({ribbon}));
  }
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
  Refusal refusal;
  // Where three rounds meet, the corner ends beside its edges if a narrow one comes between two wide ones.
  std::vector<FilletRibbon> sorted = ribbons;
  std::ranges::stable_sort(sorted, {}, &FilletRibbon::radius);
  // The kernel builds another corner, or none, when it gets inner and outer edges the other way round.
  const auto isInner = [&](const FilletRibbon& ribbon) {
    return KindOfEdge(graph, graph.FindLink(ribbon.edges[0])) == EdgeKind::Concave;
  };
  std::stable_partition(sorted.begin(), sorted.end(), isInner);
  for (FilletRibbon& ribbon : sorted)
    if (ribbon.radii.empty()) ribbon.radius = RadiusBesideRounds(graph, ribbon);
  const auto overPockets = [&] {
    return BlendOverPockets(solid, graph, StripsOf(graph, sorted), [&](const KernelResult& filled) {
      std::vector<FilletRibbon> now = sorted;
      for (FilletRibbon& ribbon : now) ribbon.edges = ImagesOf(ribbon.edges, *filled.history);
      return Fillet(filled.shape, now, safe);
    });
  };
  const std::vector<TopoDS_Face> filled = SidesFilledBy(graph, StripsOf(graph, sorted));
  const auto buildAtOnce = [&](const std::vector<FilletRibbon>& smaller) {
    return TryFillet(solid, graph, smaller, refusal, false);
  };
  if (!filled.empty())
    if (const auto whole = FilletWholeRims(solid, graph, sorted, filled, buildAtOnce)) return *whole;
  auto groups = GroupsThatMeet(graph, ribbons, ReachOf(ribbons));
  const auto result =
      filled.empty() ? TryFillet(solid, graph, sorted, refusal, groups.size() == 1) : std::optional<KernelResult>();
  if (result) {
    const auto cut = RunsOnBesideItsEdge(graph, *result, sorted) ? TryFilletByWedges(solid, sorted) : std::nullopt;
    if (cut) return *cut;
    if (HasNewFreeForms(solid, result->shape))
      if (const auto over = overPockets(); over && !HasNewFreeForms(solid, over->shape)) return *over;
    return AsSimpleForms(solid, *result, sorted);
  }
  if (const auto over = overPockets()) return *over;
  if (groups.size() > 1) {
    BringForward(graph, refusal.faulty, groups);
    return FilletInOrder(solid, groups, safe);
  }
  if (refusal.runsThroughOthers) {  // on an easier solid as well
    if (const auto result = TryFilletByWedges(solid, sorted)) return *result;
  } else {
    if (auto result = FilletWithExactEnds(solid, graph, sorted)) return *result;
    if (auto result = TryFilletOtherwise(solid, graph, sorted)) return *result;
    if (auto result = FilletWithoutSeams(solid, graph, sorted)) return *result;
    if (auto result = FilletBesideSeams(solid, graph, sorted)) return *result;
    if (auto result = CylindersOverBends(solid, graph, sorted)) return *result;
    if (auto result = FilletOverBends(solid, graph, sorted)) return *result;
  }
  if (safe)
    if (auto result = FilletOneByOne(solid, graph, ribbons)) return *result;
  throw KernelFailure(CannotRound, refusal.faulty.empty() ? EdgesOf(ribbons) : refusal.faulty);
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

}  // namespace

// Found by lists of them, so not in the unnamed namespace.
static WorkTask& operator<<(WorkTask& task, const FilletRibbon& ribbon) {
  task << ribbon.edges << ribbon.radius << ribbon.radii.size();
  for (const auto& [place, radius] : ribbon.radii) task << place << radius;
  return task;
}

static WorkTask& operator<<(WorkTask& task, const ChamferRibbon& ribbon) {
  return task << ribbon.edges << ribbon.faces << ribbon.length << ribbon.otherLength << ribbon.angle;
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

// A chamfer is measured on one side of all its edges, which may consist of several faces, as the wall of a slot does:
// those that lie across the same faces as the given ones, or go on beside them.
static void CompleteSupports(const FaceGraph& graph, ChamferRibbon& ribbon) {
  std::vector<FaceGraph::Link> links;
  for (const std::vector<TopoDS_Edge>& chain : ChainsOf(graph, ribbon.edges))
    for (const TopoDS_Edge& edge : chain) links.push_back(graph.Links()[graph.FindLink(edge)]);
  std::set<int> measured, across;
  const auto add = [&](std::set<int>& side, int face) {
    for (const TopoDS_Face& piece : ContinuedFace(graph, graph.Face(face))) side.insert(graph.FindFace(piece));
  };
  for (const TopoDS_Face& face : ribbon.faces)
    if (const int given = graph.FindFace(face); given >= 0) add(measured, given);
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

static KernelResult BuildChamfers(const TopoDS_Shape& solid, const std::vector<ChamferRibbon>& asked) {
  const RehearsedStage stage;
  const FaceGraph graph(solid);
  std::vector<ChamferRibbon> ribbons = asked;
  double reach = 0;
  for (ChamferRibbon& ribbon : ribbons) {
    CheckEdges(graph, ribbon.edges);
    CompleteSupports(graph, ribbon);
    if (!(ribbon.length > 0) || ribbon.otherLength < 0 || ribbon.angle < 0)
      throw KernelFailure("lengths and angles must be positive", EdgesOf<ChamferRibbon>({ribbon}));
    for (double* length : {&ribbon.length, &ribbon.otherLength})
      if (*length > 0) *length = UpToCorner(*length, ribbon.edges, graph);
    reach = std::max({reach, ribbon.length, ribbon.otherLength});
  }
  LeaveOutSeams(graph, ribbons);
  if (IsSkin(solid)) return ChamferSkin(solid, graph, ribbons);
  if (const std::vector<TopoDS_Shape> parts = PartsOf(solid); parts.size() > 1)
    return BlendParts<ChamferRibbon>(parts, ribbons, Chamfer);
  const std::vector<ChamferRibbon> each = ContourByContour(graph, ribbons);
  bool hasTips = false;
  for (const ChamferRibbon& contour : each) hasTips |= HasTip(graph, contour);
  if (each.size() == 1 && EdgesOf(each) != EdgesOf(asked)) return Chamfer(solid, each);
  if (const auto groups = GroupsApart(graph, each, reach); groups.size() > 1)
    return InOrder<ChamferRibbon>(solid, groups, Chamfer);
  if (auto result = ChamferMixedCorners(solid, graph, ribbons)) return *result;
  const auto build = [&](bool evenWithLedge) { return TryChamfer(solid, graph, ribbons, reach, evenWithLedge); };
  // Not the mitre between two rounds, in which it may fade out.
  const TopoDS_Edge& edge = *std::ranges::max_element(each[0].edges, {}, LengthOf);
  const auto otherwise = [&]() -> std::optional<KernelResult> {
    if (each.size() != 1 || !IsSymmetric(ribbons[0])) return {};
    return BevelAlong(solid, graph, edge, ribbons[0].length);
  };
  // Round corners that lean come out a little uneven, but in one face each.
  const auto isNeater = [&](const KernelResult& one, const KernelResult& other) {
    constexpr double Uneven = 0.03;
    return NewFacesOf(solid, one).size() < NewFacesOf(solid, other).size() &&
           KeepsWidths(solid, graph, ribbons, one, Uneven);
  };
  const auto overPockets = [&] {
    std::vector<StripBeside> strips;
    for (const TopoDS_Edge& next : AllEdgesOf(graph, ribbons)) strips.push_back({next, reach});
    return BlendOverPockets(solid, graph, strips, [&](const KernelResult& filled) {
      std::vector<ChamferRibbon> now = ribbons;
      for (ChamferRibbon& ribbon : now) {
        ribbon.edges = ImagesOf(ribbon.edges, *filled.history);
        ribbon.faces = ImagesOf(ribbon.faces, *filled.history);
      }
      return Chamfer(filled.shape, now);
    });
  };
  const std::optional<KernelResult> built = hasTips ? std::nullopt : build(false);
  if (built && KeepsWidths(solid, graph, ribbons, *built, SameMeasuredSize)) return *built;
  if (!built && !hasTips)
    if (auto result = ChamferOverNotches(solid, graph, each)) return *result;
  if (const auto groups = NotchedEdgesLast(graph, each); !built && !hasTips && groups.size() > 1) try {
      return InOrder<ChamferRibbon>(solid, groups, Chamfer);
    } catch (const KernelFailure&) {  // perhaps they can be built in another order
    }
  auto groups = GroupsThatMeet(graph, ribbons, reach);
  if (groups.size() < 2) {
    groups.clear();
    for (const ChamferRibbon& one : each) groups.push_back({one});
  }
  if (groups.size() > 1) try {
      return InOrder<ChamferRibbon>(solid, groups, Chamfer);
    } catch (const KernelFailure&) {
      if (built) return *built;
      if (auto result = overPockets()) return *result;
      throw;
    }
  if (built) {
    const std::optional<KernelResult> own = otherwise();
    return own && !isNeater(*built, *own) ? *own : *built;
  }
  if (const std::vector<TopoDS_Edge> bent = BentChain(graph, edge);
      IsSymmetric(ribbons[0]) && bent.size() > SmoothChain(graph, edge).size())
    if (auto result = ChamferOverBends(solid, graph, bent, ribbons[0].length)) return *result;
  if (RunsOnAlone(graph, edge))
    if (auto result = ChamferByWedge(solid, graph, {edge}, ribbons[0])) return *result;
  if (auto result = overPockets()) return *result;
  if (auto result = otherwise()) return *result;
  if (each.size() == 1) {  // as with rounds, see TryFilletOtherwise
    ChamferRibbon smaller = ribbons[0];
    for (double* length : {&smaller.length, &smaller.otherLength}) *length *= ALittleLess;
    if (auto result = TryChamfer(solid, graph, {smaller}, reach, false)) return *result;
    const auto buildOne = [&](const ChamferRibbon& one) { return TryChamfer(solid, graph, {one}, reach, true); };
    if (auto result = ChamferWholeSide(solid, graph, ribbons[0], buildOne)) return *result;
  }
  if (auto result = build(true)) return *result;
  if (each.size() == 1 && IsSymmetric(ribbons[0]))
    if (auto result = BevelAlong(solid, graph, edge, ribbons[0].length, true)) return *result;
  throw KernelFailure(CannotChamfer, {edge});
}

KernelResult Chamfer(const TopoDS_Shape& solid, const std::vector<ChamferRibbon>& asked) {
  return (WorkTask("Chamfer") << solid << asked).Answer([&] { return BuildChamfers(solid, asked); });
}

}  // namespace kernel
