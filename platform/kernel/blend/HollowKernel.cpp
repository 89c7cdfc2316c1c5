#include "HollowKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepOffsetAPI_MakePipe.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRep_Tool.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <cmath>
#include <functional>
#include <gp_Circ.hxx>
#include <optional>

#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "CrashGuard.h"
#include "EditEffort.h"
#include "FormFeaturesKernel.h"
#include "NormalFormKernel.h"
#include "RefilletKernel.h"
#include "ReintersectKernel.h"
#include "RemoveFacesKernel.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "ZavHostProcess.h"

inline namespace kernel {

namespace {

std::vector<TopoDS_Face> AllBut(const std::vector<TopoDS_Face>& openings, const TopoDS_Shape& solid) {
  TopTools_MapOfShape open;
  for (const TopoDS_Face& face : openings) open.Add(face);
  std::vector<TopoDS_Face> others;
  for (TopExp_Explorer face(solid, TopAbs_FACE); face.More(); face.Next())
    if (!open.Contains(face.Current())) others.push_back(TopoDS::Face(face.Current()));
  return others;
}

bool Shrinks(const TopoDS_Face& face, double inwards) {
  try {
    GrownSurface(BRep_Tool::Surface(face), face.Orientation() == TopAbs_REVERSED ? inwards : -inwards);
    return false;
  } catch (const KernelFailure&) {
    return true;
  }
}

std::vector<TopoDS_Face> FacesIn(const TopoDS_Shape& solid) {
  return AllBut({}, solid);
}

// Round faces that are smaller than the wall.
std::vector<TopoDS_Face> Tight(const TopoDS_Shape& solid, double thickness) {
  std::vector<TopoDS_Face> tight;
  for (const TopoDS_Face& face : FacesIn(solid))
    if (Shrinks(face, thickness)) tight.push_back(face);
  return tight;
}

bool IsSmoothAround(const FaceGraph& graph, int face) {
  return std::ranges::any_of(graph.LinksOf(face),
                             [&](int link) { return KindOfEdge(graph, link) == EdgeKind::Smooth; });
}

// Lets a flat opening end so much farther out, straight off its place.
KernelResult Reach(const TopoDS_Shape& core, const TopoDS_Face& opening, double way) {
  const FaceGraph graph(core);
  const int index = graph.FindFace(opening);
  const TopoDS_Face& face = graph.Face(index);
  if (FormOf(face).kind != SurfaceKind::Plane) throw KernelFailure("A smooth opening is not flat.", {face});
  const gp_Vec along = gp_Vec(OutwardNormal(face, InnerParameter(face))) * way;
  BRepPrimAPI_MakePrism passage(face, along);
  KernelResult open = Boolean(way < 0 ? BooleanKind::Difference : BooleanKind::Union, core, passage.Shape(), way < 0);
  for (const TopoDS_Shape& end : ImagesOf(std::vector<TopoDS_Shape>{passage.LastShape()}, *open.history))
    open.history->AddModified(face, end);
  if (way < 0) return open;
  std::vector<TopoDS_Shape> seams;  // between flat walls and what continues them
  for (int link : graph.LinksOf(index))
    if (KindOfEdge(graph, link) != EdgeKind::Smooth &&
        FormOf(graph.Face(graph.Across(link, index))).kind == SurfaceKind::Plane)
      seams.push_back(graph.Links()[link].edge);
  seams = ImagesOf(seams, *open.history);
  if (!seams.empty()) open.Then(Simplify(open.shape, 1e-5, seams));
  return open;
}

void ReachAll(KernelResult& core, std::vector<TopoDS_Face> openings, double way) {
  if (std::abs(way) < LengthTolerance) return;  // they are there already
  while (!openings.empty()) {
    const TopoDS_Face opening = openings.back();
    openings.pop_back();
    const KernelResult open = Reach(core.shape, opening, way);
    openings = ImagesOf(openings, *open.history);
    core.Then(open);
  }
}

// What lies so much deeper than all walls; openings end `beyond` their old place. Smooth neighbours would go along with
// an opening: there it goes inwards with them first. Outer rounds smaller than the depth leave sharp corners.
KernelResult Core(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings, double depth, double beyond,
                  bool onlyOrderly = true) {
  KernelResult core;
  core.shape = solid;
  const std::vector<TopoDS_Face> tight = Tight(solid, depth);
  if (!tight.empty()) core.Then(RemoveFaces(solid, tight));
  const FaceGraph graph(core.shape);
  std::vector<TopoDS_Face> smooth, sharp;
  for (const TopoDS_Face& opening : ImagesOf(openings, *core.history))
    (IsSmoothAround(graph, graph.FindFace(opening)) ? smooth : sharp).push_back(opening);
  std::vector<FacesToOffset> offsets{{AllBut(sharp, core.shape), -depth}};
  if (!sharp.empty() && beyond != 0) offsets.push_back({sharp, beyond});
  const KernelResult inset = OffsetFaces(core.shape, offsets, true, onlyOrderly);
  core.Then(inset);
  ReachAll(core, ImagesOf(smooth, *inset.history), depth + beyond);
  return core;
}

// The same, with all fillets taken off and put back on the core.
KernelResult RoundedCore(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings, double depth,
                         double beyond, bool onlyOrderly) {
  LiftedFillets fillets(solid, FacesIn(solid));
  if (fillets.IsEmpty()) throw KernelFailure("There is no fillet.");
  fillets.SetDepth(depth);
  KernelResult core = fillets.PutBack(Core(fillets.Bare().shape, {}, depth, 0, onlyOrderly));
  ReachAll(core, ImagesOf(openings, *core.history), depth + beyond);
  return core;
}

// The same, with holes and pockets closed for the time being: their walls are put around them afterwards.
KernelResult CoreAroundHoles(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings, double depth,
                             double beyond) {
  std::vector<TopoDS_Face> holes, left;
  for (const FormFeature& form : RecogniseForms(FaceGraph(solid))) {
    const auto isOpening = [&](const TopoDS_Face& face) {
      return std::ranges::any_of(openings, [&](const TopoDS_Face& opening) { return opening.IsSame(face); });
    };
    if ((form.kind == FormKind::Hole || form.kind == FormKind::Pocket) && std::ranges::none_of(form.faces, isOpening))
      holes.insert(holes.end(), form.faces.begin(), form.faces.end());
  }
  if (holes.empty()) throw KernelFailure("There is no hole.");
  KernelResult core = RemoveFaces(solid, holes, &left);
  const TopoDS_Shape fillings = Boolean(BooleanKind::Difference, core.shape, solid).shape;
  core.Then(Core(core.shape, ImagesOf(openings, *core.history), depth, beyond));
  for (TopExp_Explorer filling(fillings, TopAbs_SOLID); filling.More(); filling.Next()) {
    const TopoDS_Shape grown = OffsetFaces(filling.Current(), FacesIn(filling.Current()), depth).shape;
    core.Then(Boolean(BooleanKind::Difference, core.shape, grown));
  }
  return core;
}

// What lies within a distance of a face, on its inner side.
TopoDS_Shape Slab(const TopoDS_Face& face, double depth) {
  if (FormOf(face).kind != SurfaceKind::Plane) return Thicken(face, -depth, 0).shape;
  const TopoDS_Shape slab =
      BRepPrimAPI_MakePrism(face, gp_Vec(OutwardNormal(face, InnerParameter(face))) * -depth).Shape();
  return MeasureVolume(slab).amount < 0 ? slab.Reversed() : slab;
}

// What lies within a distance of an edge: at inner corners the slabs beside it leave a gap.
TopoDS_Shape Rod(const TopoDS_Edge& edge, double radius) {
  const gp_Pnt start = BRep_Tool::Pnt(TopExp::FirstVertex(edge)), end = BRep_Tool::Pnt(TopExp::LastVertex(edge));
  if (FormOf(edge).kind == CurveKind::Line)
    return ToNormalForm(
               BRepPrimAPI_MakeCylinder(gp_Ax2(start, gp_Vec(start, end)), radius, start.Distance(end)).Solid())
        .shape;
  const BRepAdaptor_Curve curve(edge);
  gp_Pnt at;
  gp_Vec along;
  curve.D1(curve.FirstParameter(), at, along);
  const TopoDS_Edge ring = BRepBuilderAPI_MakeEdge(gp_Circ(gp_Ax2(at, along), radius));
  BRepOffsetAPI_MakePipe pipe(BRepBuilderAPI_MakeWire(edge).Wire(),
                              BRepBuilderAPI_MakeFace(BRepBuilderAPI_MakeWire(ring).Wire()).Face());
  return ToSolid(pipe.Shape()).shape;
}

// The same, with everything taken away that lies within the depth of a wall, one after the other. Slow, but faces and
// whole parts of the solid may vanish; rooms get round corners where the solid has inner ones.
KernelResult WornCore(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings, double depth) {
  constexpr int MOST_FACES = 120;
  const FaceGraph graph(solid);
  if (depth <= 0 || graph.NbFaces() > MOST_FACES) throw KernelFailure("The walls run into each other.", {solid});
  std::vector<TopoDS_Shape> worn;
  TopTools_MapOfShape walls;
  for (const TopoDS_Face& wall : AllBut(openings, solid)) {
    walls.Add(wall);
    worn.push_back(Slab(wall, depth));
  }
  for (int link = 0; link < int(graph.Links().size()); link++) {
    const FaceGraph::Link& edge = graph.Links()[link];
    if (edge.second >= 0 && walls.Contains(graph.Face(edge.first)) && walls.Contains(graph.Face(edge.second)) &&
        KindOfEdge(graph, link) != EdgeKind::Convex && KindOfEdge(graph, link) != EdgeKind::Smooth)
      worn.push_back(Rod(edge.edge, depth));
  }
  KernelResult core;
  core.shape = solid;
  for (const TopoDS_Shape& each : worn) {
    core.Then(Boolean(BooleanKind::Difference, core.shape, each, false));
    if (!TopExp_Explorer(core.shape, TopAbs_SOLID).More())
      throw KernelFailure("The walls run into each other.", {solid});
  }
  return core;
}

// Takes a room away from a solid. The faces that both grew out of know the walls of the room, too.
KernelResult CutOut(const std::vector<TopoDS_Face>& faces, const KernelResult& outside, const KernelResult& room) {
  const KernelResult hollow = Boolean(BooleanKind::Difference, outside.shape, room.shape);
  KernelResult result;
  result.Then(outside);
  result.Then(hollow);
  for (const TopoDS_Face& face : faces)
    for (const TopoDS_Face& within : ImagesOf(ImagesOf(std::vector<TopoDS_Face>{face}, *room.history), *hollow.history))
      result.history->AddGenerated(face, within);
  return result;
}

// Part of the digits of a number behind the point, in reverse: they fill a room evenly, in the same order every time.
double Scattered(int number, int base) {
  double place = 0, share = 1;
  for (; number > 0; number /= base) place += (share /= base) * (number % base);
  return place;
}

// Places all over a solid, in the same order every time.
std::vector<gp_Pnt> PlacesIn(const TopoDS_Shape& solid) {
  constexpr int PLACES = 120;
  const Bnd_Box box = BoxOf(solid);
  const gp_XYZ from = box.CornerMin().XYZ(), size = box.CornerMax().XYZ() - from;
  std::vector<gp_Pnt> places;
  for (int i = 1; i <= PLACES; i++) {
    const gp_Pnt place(from + size.Multiplied(gp_XYZ(Scattered(i, 2), Scattered(i, 3), Scattered(i, 5))));
    if (LocateInSolid(solid, place) < 0) places.push_back(place);
  }
  return places;
}

double DistanceTo(const TopoDS_Shape& faces, const gp_Pnt& place) {
  return NearestPoints(BRepBuilderAPI_MakeVertex(place).Shape(), faces).distance;
}

// Whether the walls are as thick as they should be, but where the solid is thinner than that itself: behind the middle
// of each, and at places all over the solid. The kernel's own hollowing can forget the wall of a hole that reaches into
// the room, or all of a room, and says nothing.
bool IsHollow(const TopoDS_Shape& outcome, const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& walls,
              const std::vector<TopoDS_Face>& openings, double thickness) {
  constexpr double LEAST = 0.9, MOST = 4;  // of the thickness; sharp inner corners hold more
  if (MeasureVolume(solid).amount <= MeasureVolume(outcome).amount) return false;
  const auto isWithin = [](const TopoDS_Shape& shape, const gp_Pnt& point) { return LocateInSolid(shape, point) < 0; };
  for (const TopoDS_Face& wall : walls) {
    const gp_Pnt2d middle = InnerParameter(wall);
    const gp_Pnt behind = PointAt(wall, middle).Translated(gp_Vec(OutwardNormal(wall, middle)) * (-thickness / 2));
    if (!isWithin(outcome, behind) && isWithin(solid, behind)) return false;
  }
  const TopoDS_Shape closed = CompoundOf(walls), open = CompoundOf(openings);
  int filled = 0, empty = 0;  // places where there should be room
  for (const gp_Pnt& place : PlacesIn(solid)) {
    const double depth = DistanceTo(closed, place);
    const bool isFilled = isWithin(outcome, place);
    if (isFilled && depth > MOST * thickness) return false;
    // The room goes out beside walls that end at an opening.
    if (!isFilled && depth < LEAST * thickness && (openings.empty() || DistanceTo(open, place) > 2 * thickness))
      return false;
    if (depth > 1.5 * thickness) ++(isFilled ? filled : empty);
  }
  return filled <= empty;
}

// Whether a solid is so thin that its walls fill it.
bool IsAllWall(const TopoDS_Shape& solid, double thickness) {
  const TopoDS_Shape walls = CompoundOf(FacesIn(solid));
  return std::ranges::all_of(PlacesIn(solid),
                             [&](const gp_Pnt& place) { return DistanceTo(walls, place) <= thickness; });
}

KernelResult HollowOne(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings, double from, double to) {
  const double thickness = to - from;
  std::optional<KernelFailure> refusal;
  const auto isDone = [&](const KernelResult& hollow, const KernelResult& outside) {
    const auto now = [&](const std::vector<TopoDS_Face>& faces) { return ImagesOf(faces, *outside.history); };
    return !hollow.shape.IsNull() &&
           IsHollow(hollow.shape, outside.shape, now(AllBut(openings, solid)), now(openings), thickness);
  };
  const FaceGraph graph(solid);
  const bool areSharp = std::ranges::none_of(
      openings, [&](const TopoDS_Face& opening) { return IsSmoothAround(graph, graph.FindFace(opening)); });
  KernelResult outside;
  outside.shape = solid;
  if (from == 0 || areSharp) try {
      if (from != 0) outside.Then(OffsetFaces(solid, AllBut(openings, solid), -from));
      if (Tight(outside.shape, thickness).empty()) {
        const KernelResult hollow = Hollow(outside.shape, ImagesOf(openings, *outside.history), thickness);
        if (isDone(hollow, outside)) {
          outside.Then(hollow);
          return outside;
        }
      }
    } catch (const KernelFailure& failure) {
      refusal = failure;
    }

  // Free forms that run through others can keep the kernel busy without end: then only where that is survived.
  const auto isFree = [](const TopoDS_Face& face) { return FormOf(face).kind == SurfaceKind::Free; };
  const bool isRisky = !ZavMaySurviveKernelCrashes() && std::ranges::any_of(FacesIn(solid), isFree);
  const std::function<KernelResult(double, double)> cores[] = {
      [&](double depth, double beyond) { return Core(solid, openings, depth, beyond); },
      [&](double depth, double beyond) { return RoundedCore(solid, openings, depth, beyond, isRisky); },
      [&](double depth, double beyond) { return CoreAroundHoles(solid, openings, depth, beyond); },
      [&](double depth, double beyond) { return Core(solid, openings, depth, beyond, isRisky); },
      [&](double depth, double) { return WornCore(solid, openings, depth); }};
  for (const auto& core : cores) {
    constexpr double PATIENCE = 10;  // seconds
    KernelResult hollow;
    const auto cut = [&] {
      try {
        outside = KernelResult();
        outside.shape = solid;
        if (from != 0) outside = core(from, 0);
        hollow = CutOut(FacesIn(solid), outside, core(to, thickness));
      } catch (const KernelFailure& failure) {
        if (!refusal) refusal = failure;
      } catch (const Standard_Failure&) {  // another way may do better
      }
    };
    try {
      if (SurvivesCrash(cut, PATIENCE, [&] { return !hollow.shape.IsNull(); }) && isDone(hollow, outside))
        return hollow;
    } catch (const KernelFailure&) {  // it takes too long
    }
  }
  EditEffort::RefuseWhenSpent();
  throw refusal.value_or(KernelFailure("The walls run into each other.", {solid}));
}

}  // namespace

KernelResult HollowBetween(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& openings, double from,
                           double to) {
  std::vector<TopoDS_Shape> solids;
  for (TopExp_Explorer it(solid, TopAbs_SOLID); it.More(); it.Next()) solids.push_back(it.Current());
  if (solids.size() < 2) return HollowOne(solid, openings, from, to);
  KernelResult all;
  std::vector<TopoDS_Shape> hollows;
  size_t massive = 0;
  for (const TopoDS_Shape& each : solids) {
    if (from == 0 && IsAllWall(each, to)) {
      hollows.push_back(each);
      massive++;
      continue;
    }
    std::vector<TopoDS_Face> own;
    for (const TopoDS_Face& face : FacesIn(each))
      if (std::ranges::any_of(openings, [&](const TopoDS_Face& opening) { return opening.IsSame(face); }))
        own.push_back(face);
    const KernelResult hollow = HollowOne(each, own, from, to);
    hollows.push_back(hollow.shape);
    all.history->Merge(hollow.history);
  }
  if (massive == solids.size()) throw KernelFailure("The walls run into each other.", {solid});
  all.shape = CompoundOf(hollows);
  return all;
}

}  // namespace kernel
