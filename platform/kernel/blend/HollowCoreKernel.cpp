#include "HollowCoreKernel.h"

#include <BRepPrimAPI_MakePrism.hxx>

#include "Cells.h"
#include "CombineKernel.h"
#include "CrashGuard.h"
#include "FaceGraph.h"
#include "FaceRange.h"
#include "KernelBasics.h"
#include "NormalFormKernel.h"
#include "OrNoneKernel.h"
#include "ParallelRoomKernel.h"
#include "RefilletKernel.h"
#include "ReintersectKernel.h"
#include "RemoveFacesKernel.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SimplifyKernel.h"
#include "SurfaceFormKernel.h"
#include "UprightKernel.h"

inline namespace kernel {

namespace {

// Whether nothing is left of a round face so far inwards.
bool Shrinks(const TopoDS_Face& face, double inwards) {
  const double growth = face.Orientation() == TopAbs_REVERSED ? inwards : -inwards;
  return OrNone([&] { return GrownSurface(BRep_Tool::Surface(face), growth, FaceRange(face).At(0.5, 0.5)); }).IsNull();
}

// Round faces that are smaller than the wall.
std::vector<TopoDS_Face> Tight(const TopoDS_Shape& solid, double thickness) {
  std::vector<TopoDS_Face> tight;
  for (const TopoDS_Face& face : FacesIn(solid))
    if (Shrinks(face, thickness)) tight.push_back(face);
  return tight;
}

int FindOpening(const FaceGraph& graph, const TopoDS_Face& opening) {
  const int face = graph.FindFace(opening);
  if (face < 0) throw KernelFailure("The walls run into each other.", {opening});  // nothing is left of it
  return face;
}

bool HasEdge(const FaceGraph& graph, int face, EdgeKind kind) {
  return std::ranges::any_of(graph.LinksOf(face), [&](int link) { return KindOfEdge(graph, link) == kind; });
}

// Bevels and other narrow strips of which nothing is left so far inside, or next to nothing. Beside an opening they
// reach farther inside than outside.
std::vector<TopoDS_Face> Narrow(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings, double depth) {
  constexpr double NEXT_TO_NOTHING = 0.15;  // of the depth
  const FaceGraph graph(solid);
  std::vector<TopoDS_Face> narrow;
  for (const TopoDS_Face& face : AllBut(openings, solid)) {
    const SurfaceKind kind = FormOf(face).kind;
    if (kind != SurfaceKind::Plane && kind != SurfaceKind::Cone) continue;
    std::vector<std::pair<double, int>> edges;  // the longest first
    const int index = graph.FindFace(face);
    for (int link : graph.LinksOf(index))
      if (!OnSameSurface(graph.Face(graph.Across(link, index)), face))
        edges.push_back({-MeasureLength(graph.Edge(link)).amount, link});
    const auto isAtOpening = [&](const auto& edge) {
      return HasCell(openings, graph.Face(graph.Across(edge.second, index)));
    };
    if (edges.size() < 2 || std::ranges::any_of(edges, isAtOpening)) continue;
    std::ranges::sort(edges);
    double lost = 0, turn = 0;  // of its width; from one side to the other
    for (const auto& [length, link] : {edges[0], edges[1]}) {
      const EdgeKind kind = KindOfEdge(graph, link);
      const double bend = std::abs(BendAt(graph, link)), reach = depth * std::tan(bend / 2);
      if (kind == EdgeKind::Concave) lost -= reach;  // the side of a low pad gets as much below its foot
      if (kind != EdgeKind::Convex) continue;
      turn += bend, lost += reach;
    }
    const double width = MeasureArea(face).amount / -edges[0].first;
    const bool doSidesMeet = turn < M_PI - SmoothAngle;  // without the face
    if (lost > 0 && doSidesMeet && width < lost + NEXT_TO_NOTHING * depth) narrow.push_back(face);
  }
  return narrow;
}

// What cannot go may still find its place.
void TakeNarrowOff(KernelResult& core, const std::vector<TopoDS_Face>& openings, double depth) {
  const std::vector<TopoDS_Face> narrow = Narrow(core.shape, ImagesOf(openings, *core.history), depth);
  if (narrow.empty()) return;
  std::vector<TopoDS_Face> left;
  const auto without = OrNone([&] { return std::optional(RemoveFaces(core.shape, narrow, &left)); });
  if (without) core.Then(*without);
}

// Whether walls stand on it: farther out it would run into them.
bool IsBelowWalls(const FaceGraph& graph, int face) {
  return HasEdge(graph, face, EdgeKind::Concave);
}

// What lies between a flat face and its place farther along. Neighbours that it meets at an edge go on there; beside
// smooth ones it goes straight on.
struct Passage {
  TopoDS_Shape shape;
  TopoDS_Face end;
};
Passage PassageFrom(const FaceGraph& graph, int index, const gp_Vec& along) {
  const TopoDS_Face& face = graph.Face(index);
  BRepPrimAPI_MakePrism prism(face, along);
  const Passage straight{prism.Shape(), TopoDS::Face(prism.LastShape())};
  std::vector<SurfaceChange> leaning;
  for (int link : graph.LinksOf(index)) {
    const TopoDS_Face& neighbour = graph.Face(graph.Across(link, index));
    const TopoDS_Face side = TopoDS::Face(prism.Generated(graph.Edge(link)).First());
    if (KindOfEdge(graph, link) != EdgeKind::Smooth && !OnSameSurface(side, neighbour))
      leaning.push_back({side, BRep_Tool::Surface(neighbour)});
  }
  if (leaning.empty()) return straight;
  const KernelResult leant = ReplaceSurfaces(straight.shape, leaning);
  const std::vector<TopoDS_Face> ends = ImagesOf(std::vector<TopoDS_Face>{straight.end}, *leant.history);
  if (ends.size() != 1) throw KernelFailure("There is no way out to the opening.", {face});
  return {leant.shape, ends[0]};
}

// Lets a flat opening end so much farther out, off its place.
KernelResult Reach(const TopoDS_Shape& core, const TopoDS_Face& opening, double way) {
  const FaceGraph graph(core);
  const int index = FindOpening(graph, opening);
  const TopoDS_Face& face = graph.Face(index);
  if (FormOf(face).kind != SurfaceKind::Plane) throw KernelFailure("A smooth opening is not flat.", {face});
  const Passage passage = PassageFrom(graph, index, gp_Vec(OutwardNormal(face, InnerParameter(face))) * way);
  KernelResult open = Boolean(way < 0 ? BooleanKind::Difference : BooleanKind::Union, core, passage.shape, way < 0);
  for (const TopoDS_Face& end : ImagesOf(std::vector<TopoDS_Face>{passage.end}, *open.history))
    open.history->AddModified(face, end);
  if (way < 0) return open;
  std::vector<TopoDS_Shape> seams, flat;  // between walls and what continues them
  for (int link : graph.LinksOf(index)) {
    if (KindOfEdge(graph, link) == EdgeKind::Smooth) continue;
    seams.push_back(graph.Edge(link));
    if (FormOf(graph.Face(graph.Across(link, index))).kind == SurfaceKind::Plane) flat.push_back(graph.Edge(link));
  }
  for (const auto& some : {seams, flat}) {  // round ones may not merge
    const std::vector<TopoDS_Shape> now = ImagesOf(some, *open.history);
    if (now.empty()) continue;
    const auto joined = OrNone([&] { return std::optional(Simplify(open.shape, SameSurfaceGap, now)); });
    if (!joined) continue;
    open.Then(*joined);
    break;
  }
  return open;
}

// Lets openings that lie so deep end `beyond` their old place, or right there where walls stand on them.
void ReachAll(KernelResult& core, const std::vector<TopoDS_Face>& openings, double depth, double beyond) {
  std::vector<std::pair<TopoDS_Face, double>> ways;
  const FaceGraph graph(core.shape);
  for (const TopoDS_Face& opening : openings)
    ways.push_back({opening, depth + (IsBelowWalls(graph, FindOpening(graph, opening)) ? 0 : beyond)});
  while (!ways.empty()) {
    const auto [opening, way] = ways.back();
    ways.pop_back();
    if (std::abs(way) < LengthTolerance) continue;  // it is there already
    const KernelResult open = Reach(core.shape, opening, way);
    std::vector<std::pair<TopoDS_Face, double>> left;
    for (const auto& [face, its] : ways)
      for (const TopoDS_Face& now : ImagesOf(std::vector<TopoDS_Face>{face}, *open.history)) left.push_back({now, its});
    ways = left;
    core.Then(open);
  }
}

// What lies so much deeper than all walls; openings end `beyond` their old place, or right there where walls stand on
// them. Smooth neighbours would go along with an opening: there it goes inwards with them first. Outer rounds smaller
// than the depth leave sharp corners.
KernelResult Core(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings, double depth, double beyond,
                  bool onlyOrderly = true) {
  KernelResult core{solid};
  if (const auto tight = Tight(solid, depth); !tight.empty()) core.Then(RemoveFaces(solid, tight));
  TakeNarrowOff(core, openings, depth);
  const FaceGraph graph(core.shape);
  std::vector<TopoDS_Face> smooth, sharp, free;
  for (const TopoDS_Face& opening : ImagesOf(openings, *core.history)) {
    const int face = FindOpening(graph, opening);
    const bool isSmooth = HasEdge(graph, face, EdgeKind::Smooth);
    (isSmooth ? smooth : sharp).push_back(opening);
    if (!isSmooth && !IsBelowWalls(graph, face)) free.push_back(opening);
  }
  std::vector<FacesToOffset> offsets{{AllBut(sharp, core.shape), -depth}};
  if (!free.empty() && beyond != 0) offsets.push_back({free, beyond});
  const KernelResult inset = OffsetFaces(core.shape, offsets, true, onlyOrderly);
  core.Then(inset);
  ReachAll(core, ImagesOf(smooth, *inset.history), depth, beyond);
  return core;
}

// The same, closed at first: then its ends go on to the openings. Walls that are free forms may not find both at once.
KernelResult OpenedCore(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings, double depth,
                        double beyond, bool onlyOrderly) {
  if (openings.empty()) throw KernelFailure("There is no opening.");
  KernelResult core = Core(solid, {}, depth, 0, onlyOrderly);
  core.Then(OffsetFaces(core.shape, {{ImagesOf(openings, *core.history), depth + beyond}}, true, onlyOrderly));
  return core;
}

// The same, with all fillets taken off and put back on the core.
KernelResult RoundedCore(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings, double depth,
                         double beyond, bool onlyOrderly) {
  LiftedFillets fillets(solid, FacesIn(solid));
  if (fillets.IsEmpty()) throw KernelFailure("There is no fillet.");
  fillets.SetDepth(depth);
  KernelResult core = fillets.PutBack(Core(fillets.Bare().shape, {}, depth, 0, onlyOrderly));
  ReachAll(core, ImagesOf(openings, *core.history), depth, beyond);
  return core;
}

// All that lies deeper than the walls, also where these vanish or pass each other.
KernelResult ParallelCore(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings, double depth) {
  if (depth < 0) return GrownBetweenParallels(solid, openings, -depth);
  if (depth == 0) return {solid};
  if (const std::vector<TopoDS_Face> narrow = Narrow(solid, openings, depth); !narrow.empty()) try {
      return RoomBetweenParallels(solid, openings, depth, narrow);
    } catch (const KernelFailure&) {  // what cannot go may still find its place
    }
  return RoomBetweenParallels(solid, openings, depth);
}

}  // namespace

std::vector<TopoDS_Face> AllBut(const std::vector<TopoDS_Face>& openings, const TopoDS_Shape& solid) {
  std::vector<TopoDS_Face> others = FacesIn(solid);
  std::erase_if(others, [&](const TopoDS_Face& face) { return HasCell(openings, face); });
  return others;
}

std::vector<CoreMaker> WaysToCore(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings) {
  // Free forms that run through others can keep the kernel busy without end: then only where that is survived.
  const auto isFree = [](const TopoDS_Face& face) { return FormOf(face).kind == SurfaceKind::Free; };
  const bool isRisky = !AreCopiesOfProcessAllowed() && std::ranges::any_of(FacesIn(solid), isFree);
  const auto way = [&](double share, const auto& core) {
    const auto make = [=](double depth, double beyond) {
      return WorkUpright(solid, [&](const KernelResult& upright) {
        return core(upright.shape, ImagesOf(openings, *upright.history), depth, beyond);
      });
    };
    return CoreMaker{make, share};
  };
  return {way(3, [=](const auto&... given) { return Core(given..., isRisky); }),
          way(2.5, [](const auto& shape, const auto& open, double depth,
                      double) { return ParallelCore(shape, open, depth); }),
          way(2, [=](const auto&... given) { return RoundedCore(given..., isRisky); }),
          way(2, [=](const auto&... given) { return OpenedCore(given..., isRisky); })};
}

}  // namespace kernel
