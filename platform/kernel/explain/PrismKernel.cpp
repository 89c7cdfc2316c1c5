/*
 * Gives prisms their solid, their tests for points and the faces of a body that belong to them,
 * and does the boolean work around them. To compare two bodies, faces that both have are paired
 * off first and volumes are built from the rest alone; only where this gives nothing are the whole
 * bodies subtracted from each other, with growing tolerance. For an Extrusion, Prism::Locate sorts
 * the faces of a body into walls and ends by one inner point each. Booleans are given a time
 * limit, and the comparison also charges its costly steps to EditEffort.
 */
#include "PrismKernel.h"

#include <BOPAlgo_BOP.hxx>
#include <BOPAlgo_MakerVolume.hxx>
#include <BOPAlgo_PaveFiller.hxx>
#include <BRepAlgoAPI_BooleanOperation.hxx>
#include <BRepBuilderAPI_Copy.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <Bnd_Box.hxx>

#include "BordersOnPlanes.h"
#include "Cells.h"
#include "CompoundKernel.h"
#include "CrossingSearchKernel.h"
#include "FaceGraph.h"
#include "GroupsKernel.h"
#include "OrNoneKernel.h"
#include "Patience.h"
#include "RaysKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SimplifyKernel.h"
#include "SurfaceFormKernel.h"
#include "WorkTask.h"

inline namespace kernel {

// Of free forms that takes long, and several ask for the same.
std::pair<double, double> ReachAlong(const TopoDS_Shape& solid, const gp_Dir& direction) {
  using Reach = std::pair<double, double>;
  constexpr std::size_t Most = 32;
  // The key is made of the solid and the exact direction; whatever else the result comes to depend
  // on must join it.
  const WorkTask task = WorkTask("ReachAlong") << solid << direction.X() << direction.Y() << direction.Z();
  if (const auto known = std::static_pointer_cast<Reach>(task.Kept())) return *known;
  // With the direction turned into Z, the reach is the Z range of the box. A block from 2 to 7
  // along a direction gives -7 and -2 along the opposite one.
  gp_Trsf into;
  into.SetTransformation(gp_Ax3(gp::Origin(), direction));
  const Bnd_Box box = BoxOf(solid.Moved(into));
  const Reach reach(box.CornerMin().Z(), box.CornerMax().Z());
  task.Keep(std::make_shared<Reach>(reach), Most);
  return reach;
}

// The volume up to which a rest of the piece counts as nothing. A thin plate has much surface for
// its volume, so a layer of a hair over its area counts as well: 100 x 100 x 1 mm has 20400 mm2,
// which makes 0.00204 mm3.
double NoVolumeOf(const TopoDS_Shape& piece) {
  constexpr double Hair = 1e-7;  // mm
  return std::max(ExactVolume * MeasureVolume(piece).amount, Hair * MeasureArea(piece).amount);
}

namespace {

constexpr double MostSeconds = 5;  // for one boolean

// The kernel widens tolerances of what it is given, unless it is told not to.
TopoDS_Shape Combine(BOPAlgo_Operation operation, const TopoDS_Shape& a, const std::vector<TopoDS_Shape>& others) {
  BRepAlgoAPI_BooleanOperation boolean;
  boolean.SetArguments(ListOf({a}));
  boolean.SetTools(ListOf(others));
  boolean.SetOperation(operation);
  boolean.SetNonDestructive(true);
  const BordersOnPlanes stored({a});
  BuildInTime(boolean, MostSeconds);
  // Callers get a finished shape or an exception, not a half-built result.
  if (!boolean.IsDone()) throw KernelFailure("the bodies cannot be combined", {a});
  return boolean.Shape();
}

}  // namespace

TopoDS_Shape Minus(const TopoDS_Shape& a, const std::vector<TopoDS_Shape>& others) {
  return Combine(BOPAlgo_CUT, a, others);
}

// What lies in the first body and in at least one of the others.
TopoDS_Shape Overlap(const TopoDS_Shape& a, const std::vector<TopoDS_Shape>& others) {
  return Combine(BOPAlgo_COMMON, a, others);
}

// Where the two bodies cross is worked out once and serves both subtractions, which differ only in
// the operation. The first of the pair is what only one has, the second what only the other has.
// Any error in the crossings or in a subtraction throws.
static std::pair<TopoDS_Shape, TopoDS_Shape> BothDifferences(const TopoDS_Shape& one, const TopoDS_Shape& other,
                                                             double tolerance) {
  EditEffort::RefuseWhenSpent();
  const TopTools_ListOfShape both = ListOf({one, other});
  BOPAlgo_PaveFiller crossings;
  crossings.SetArguments(both);
  crossings.SetNonDestructive(true);
  crossings.SetFuzzyValue(tolerance);
  const BordersOnPlanes stored({one, other});
  const Handle(Patience) patience = new Patience(MostSeconds, both);
  crossings.Perform(patience->Start());
  SpendForCurves(&crossings);
  const auto lessThan = [&](BOPAlgo_Operation operation) {
    BOPAlgo_BOP less;
    less.AddArgument(one), less.AddTool(other);
    less.SetOperation(operation);
    if (!crossings.HasErrors()) less.PerformWithFiller(crossings, (new Patience(MostSeconds, both))->Start());
    if (crossings.HasErrors() || less.HasErrors()) throw KernelFailure("the bodies cannot be combined", {one, other});
    return less.Shape();
  };
  const TopoDS_Shape first = lessThan(BOPAlgo_CUT);
  return {first, lessThan(BOPAlgo_CUT21)};
}

// Charges for B-spline edges by their number: ten with 15 poles or more cost 0.12, those with
// fewer poles nothing.
void SpendForLongEdges(const TopoDS_Shape& solid) {
  constexpr int Many = 15;  // poles
  constexpr double OfOne = 0.012;
  for (const TopoDS_Shape& edge : CellListOf(solid, TopAbs_EDGE))
    if (const BRepAdaptor_Curve curve(TopoDS::Edge(edge));
        curve.GetType() == GeomAbs_BSplineCurve && curve.NbPoles() >= Many)
      EditEffort::Spend(OfOne);
}

// Those that lie on each other take longest: the kernel looks for where they cross all over.
static void SpendForFreeFaces(const std::vector<TopoDS_Face>& some, const std::vector<TopoDS_Face>& others,
                              double ofPair, double ofFreePair) {
  struct Face {
    Bnd_Box box;
    bool isFree;
  };
  const auto boxesOf = [](const std::vector<TopoDS_Face>& faces) {
    std::vector<Face> all;
    for (const TopoDS_Face& face : faces) all.push_back({WideBoxOf(face), FormOf(face).kind == SurfaceKind::Free});
    return all;
  };
  // Boxes and kinds of the second list are made once, as each face of the first is held against
  // all of them. Pairs whose boxes lie apart, or where neither face is free, cost nothing.
  const std::vector<Face> theirs = boxesOf(others);
  for (const Face& face : boxesOf(some))
    for (const Face& other : theirs)
      if ((face.isFree || other.isFree) && !face.box.IsOut(other.box))
        EditEffort::Spend(face.isFree && other.isFree ? ofFreePair : ofPair);
}

namespace {

// Neighbours on one surface, however they are parted.
struct Side {
  Side(const FaceGraph& graph, const TopoDS_Face& face)
      : faces(ContinuedFace(graph, face)), form(FormOf(face)), measure(MeasureArea(CompoundOf(faces))) {}
  // Must stay the first member, as the measure is taken of all these faces together and members
  // are initialised in this order.
  std::vector<TopoDS_Face> faces;
  SurfaceForm form;
  Measure measure;

  bool Holds(const gp_Pnt& place) const {
    return std::ranges::any_of(faces, [&](const TopoDS_Face& face) { return LocateInFace(face, place) <= 0; });
  }
  // Whether the border of the other side, taken at the middle of each edge, lies on the border of
  // this one. Edges between two of its own faces are passed over, since the two bodies may part
  // the same surface differently.
  bool HasBorderOf(const Side& other) const {
    return std::ranges::all_of(other.faces, [&](const TopoDS_Face& theirs) {
      return std::ranges::all_of(CellListOf(theirs, TopAbs_EDGE), [&](const TopoDS_Shape& edge) {
        const auto has = [&](const TopoDS_Face& face) { return HasCell(CellListOf(face, TopAbs_EDGE), edge); };
        if (std::ranges::count_if(other.faces, has) > 1) return true;  // between two of them
        const gp_Pnt place = MiddlePoint(TopoDS::Edge(edge));
        return std::ranges::any_of(faces, [&](const TopoDS_Face& face) { return LocateInFace(face, place) == 0; });
      });
    });
  }
  // Tells a face from one in the same place that looks the other way, as where one body ends and
  // the other begins.
  bool LooksAlike(const Side& other) const {  // the same way
    const gp_Pnt place = InnerPoint(other.faces[0]);
    return OutwardNormal(faces[0], place) * OutwardNormal(other.faces[0], place) > 0;
  }
  // The area may differ by the gap times the square root of the area, as if a border had moved:
  // 400 mm2 allow 20 times the gap. Borders are compared both ways, because a further hole in one
  // side shows only when its own edges are looked up in the other.
  bool IsLike(const Side& other, double gap) const {
    return std::abs(measure.amount - other.measure.amount) <= gap * std::max(1., std::sqrt(measure.amount)) &&
           measure.centre.Distance(other.measure.centre) <= gap &&
           (form.kind == SurfaceKind::Free ? form.kind == other.form.kind && Holds(InnerPoint(other.faces[0]))
                                           : SameSurface(form, other.form, gap)) &&
           LooksAlike(other) && HasBorderOf(other) && other.HasBorderOf(*this);
  }
};
std::vector<Side> SidesOf(const TopoDS_Shape& solid) {
  const FaceGraph graph(solid);
  std::vector<Side> sides;
  std::vector<bool> isKnown(graph.NbFaces());
  // Faces taken into an earlier side are skipped, so a surface parted into three neighbours makes
  // one side, not three.
  for (int face = 0; face < graph.NbFaces(); ++face) {
    if (isKnown[face]) continue;
    sides.emplace_back(graph, graph.Face(face));
    for (const TopoDS_Face& own : sides.back().faces) isKnown[graph.FindFace(own)] = true;
  }
  return sides;
}

// A point well inside the solid, for telling which body it belongs to. It goes inwards from the
// widest face, half way to the next border: 5 mm deep in a block 10 mm thick. The least distance
// keeps the ray from meeting the face where it starts. The solid must have a face.
gp_Pnt PlaceWithin(const TopoDS_Shape& solid) {
  TopoDS_Face widest;
  for (const TopoDS_Face& face : FacesIn(solid))
    if (widest.IsNull() || MeasureArea(face).amount > MeasureArea(widest).amount) widest = face;
  const gp_Pnt start = InnerPoint(widest);
  const gp_Vec inwards = -gp_Vec(OutwardNormal(widest, start));
  constexpr double Least = 1e-7, Far = 1e6;  // mm
  const std::vector<double> ends = Rays(solid).Cross(gp_Lin(start, inwards), Least, Far);
  return start.Translated(inwards * (ends.empty() ? LengthTolerance : ends.front() / 2));
}

// Faces that both have bound nothing of what only one has: the others alone take a tenth of the time. Nothing where
// they are too many, or leave gaps.
std::optional<std::pair<TopoDS_Shape, TopoDS_Shape>> DifferencesBesideSameFaces(const TopoDS_Shape& one,
                                                                                const TopoDS_Shape& other, double gap) {
  const std::vector<Side> sides[2] = {SidesOf(one), SidesOf(other)};
  std::vector<bool> isSame[2] = {std::vector<bool>(sides[0].size()), std::vector<bool>(sides[1].size())};
  // Pairs are one to one: a side of the other body that is taken is not offered again.
  for (std::size_t i = 0; i < sides[0].size(); ++i)
    for (std::size_t k = 0; k < sides[1].size() && !isSame[0][i]; ++k)
      if (!isSame[1][k] && sides[0][i].IsLike(sides[1][k], gap)) isSame[0][i] = isSame[1][k] = true;
  std::vector<TopoDS_Face> left, ofOne;
  std::size_t all = 0;
  for (const int i : {0, 1}) {
    for (std::size_t k = 0; k < sides[i].size(); ++k) {
      all += sides[i][k].faces.size();
      for (const TopoDS_Face& face : sides[i][k].faces)
        if (!isSame[i][k]) left.push_back(face);
    }
    // The faces left of the first body come first in the list; the charge below relies on this to
    // split it again.
    if (i == 0) ofOne = left;
  }
  // All faces are paired, so the bodies are the same and both differences are empty.
  if (left.empty()) return std::pair(CompoundOf({}), CompoundOf({}));
  constexpr double Many = 0.7, OfPair = 0.02;
  // With 8 of 10 faces left there is little to save and the caller compares whole bodies; with 6
  // of 10 it goes on here.
  if (double(left.size()) > Many * double(all)) return {};
  SpendForFreeFaces(ofOne, {left.begin() + static_cast<std::ptrdiff_t>(ofOne.size()), left.end()}, OfPair, OfPair);
  EditEffort::RefuseWhenSpent();
  BOPAlgo_MakerVolume maker;
  for (const TopoDS_Face& face : left) maker.AddArgument(face);
  // The faces come from two bodies and share no edges where they cross, so they must be
  // intersected before they can close volumes.
  maker.SetIntersect(true);
  maker.SetAvoidInternalShapes(true);
  if (gap > SameSurfaceGap) maker.SetFuzzyValue(gap);
  maker.SetNonDestructive(true);
  const BordersOnPlanes stored({maker.Arguments().begin(), maker.Arguments().end()});
  maker.Perform((new Patience(MostSeconds, maker.Arguments()))->Start());
  if (maker.HasErrors()) return {};
  std::vector<TopoDS_Shape> missing, excess;
  // What the volumes of the bodies leave to explain; the cells found should bring it to zero. From
  // 1000 to 990 with 15 missing and 5 in excess, it goes -10 + 15 - 5 = 0.
  double gain = MeasureVolume(other).amount - MeasureVolume(one).amount, found = 0;
  for (const TopoDS_Shape& cell : EachSolid(maker.Shape())) {
    const gp_Pnt place = PlaceWithin(cell);
    const bool isInOne = LocateInSolid(one, place, 0) < 0, isInOther = LocateInSolid(other, place, 0) < 0;
    // A cell in both bodies or in neither is no difference, only a space that the faces left
    // happen to enclose.
    if (isInOne == isInOther) continue;
    (isInOne ? missing : excess).push_back(cell);
    const double volume = MeasureVolume(cell).amount;
    gain += volume * (isInOne ? 1 : -1), found += volume;
  }
  // Of the volume, as borders of free faces are less exact, and of what was found: the next look may find the rest.
  constexpr double Enough = 1e-4, Most = 0.1;
  // Had the excess of 5 in that example not been found, 5 would remain against an allowed 1.5, a
  // tenth of the 15 found, and the result would be dropped.
  if (std::abs(gain) > std::max(Enough * MeasureVolume(one).amount, Most * found)) return {};
  return std::pair(CompoundOf(missing), CompoundOf(excess));
}

}  // namespace

// Of bodies that nearly coincide, the kernel may find that they lie apart; then their surfaces count as one where they
// are the same up to some last digits.
std::pair<TopoDS_Shape, TopoDS_Shape> BothDifferences(const TopoDS_Shape& one, const TopoDS_Shape& other) {
  // The strict gap goes first; the wider one also pairs faces that differ slightly.
  for (const double gap : {SameSurfaceGap, LengthTolerance})
    if (const auto found = OrNone([&] { return DifferencesBesideSameFaces(one, other, gap); })) return *found;
  EditEffort::RefuseWhenSpent();
  SpendForFreeFaces(FacesIn(one), FacesIn(other), 0.1, 1);
  const double half = MeasureVolume(one).amount / 2;
  for (const double tolerance : {0., 1e-5, 1e-3}) {
    const auto found = BothDifferences(one, other, tolerance);
    // Bodies taken to lie apart give the whole first body as a difference, which is over half of
    // it, so the next tolerance is tried. Bodies that really differ that much end in the exception
    // below.
    if (std::max(MeasureVolume(found.first).amount, MeasureVolume(found.second).amount) < half) return found;
  }
  throw KernelFailure("the bodies cannot be compared", {one, other});
}

// The profile is copied, so the solid shares no faces or edges with it, nor with the solid of
// another call.
TopoDS_Shape Prism::Solid() const {
  return BRepPrimAPI_MakePrism(BRepBuilderAPI_Copy(profile).Shape(), gp_Vec(direction) * depth).Shape();
}

// The height of the profile along the direction. One point of its plane is enough only because the
// profile is flat and lies across the direction.
double Prism::Start() const {
  return Along(FormOf(profile).frame.Location(), direction);
}

// Built at the first call and kept, since many points are asked of one prism. A profile changed
// after that would still be answered for by the old region.
const FlatRegion& Prism::Region() const {
  if (!region) region = std::make_shared<const FlatRegion>(profile);
  return *region;
}

// Ends and borders count as inside. With a start of 2 and a depth of 5, points from 2 to 7 along
// the direction are held, give or take the tolerance.
bool Prism::Holds(const gp_Pnt& point) const {
  const double height = Along(point, direction) - Start();
  return height >= -LengthTolerance && height <= depth + LengthTolerance && Region().Locate(point) <= 0;
}

// Sorts the faces of the body by where their inner point lies on the prism. What adds keeps the
// face it stands on apart from the one where it stops, while a cut has both as ends. A face whose
// inner point lies beside the prism is left out, even if part of it touches.
Extrusion ExtrusionOf(const Prism& prism, bool adds, const FaceGraph& graph) {
  Extrusion swept;
  swept.direction = prism.direction, swept.depth = prism.depth, swept.adds = adds;
  swept.profile = BRepTools::OuterWire(prism.profile);
  for (TopoDS_Iterator border(prism.profile); border.More(); border.Next())
    if (!border.Value().IsSame(swept.profile)) swept.windows.push_back(TopoDS::Wire(border.Value()));
  for (int face = 0; face < graph.NbFaces(); ++face) switch (prism.Locate(InnerPoint(graph.Face(face)))) {
      case Prism::Wall:
        swept.walls.push_back(graph.Face(face));
        break;
      case Prism::Begin:
        (adds ? swept.supports : swept.ends).push_back(graph.Face(face));
        break;
      case Prism::End:
        (adds ? swept.exits : swept.ends).push_back(graph.Face(face));
        break;
      case Prism::Apart:
        break;
    }
  if (adds) swept.sides = swept.walls;
  return swept;
}

// The least distance carries over from place to place, so the result is nearest to any of them. It
// is null without places or faces.
static TopoDS_Face NearestFace(const FaceGraph& graph, const std::vector<gp_Pnt>& places) {
  TopoDS_Face nearest;
  double least = 1e100;
  for (const gp_Pnt& place : places) {
    const TopoDS_Vertex vertex = BRepBuilderAPI_MakeVertex(place);
    const Bnd_Box there = BoxOf(vertex);
    for (int face = 0; face < graph.NbFaces(); ++face) {
      // No face is nearer than its box, so the costly distance is spared where the box is already
      // too far.
      if (WideBoxOf(graph.Face(face)).Distance(there) >= least) continue;
      if (const double distance = NearestPoints(vertex, graph.Face(face)).distance; distance < least)
        least = distance, nearest = graph.Face(face);
    }
  }
  return nearest;
}

// For prisms that cover only a bit of the faces they touch, whose inner points then lie elsewhere.
// Here the inner points of the prism's own faces are looked up on the body instead, and what they
// hit joins the walls.
Extrusion SmallExtrusionOf(const Prism& prism, bool adds, const FaceGraph& graph) {
  Extrusion swept = ExtrusionOf(prism, adds, graph);
  const std::vector<TopoDS_Face> sides = FacesIn(prism.Solid());
  std::vector<gp_Pnt> places;
  for (const TopoDS_Face& side : sides) places.push_back(InnerPoint(side));
  for (int face = 0; face < graph.NbFaces(); ++face) {
    Bnd_Box box = WideBoxOf(graph.Face(face));
    box.Enlarge(LengthTolerance);
    for (const gp_Pnt& place : places)
      if (!box.IsOut(place) && LocateInFace(graph.Face(face), place) <= 0) AddOnce(swept.walls, graph.Face(face));
  }
  // Still without walls and ends, faces on the same surface will do, even if they lie apart from
  // the prism; after that the nearest face, so that the extrusion has some face to refer to.
  if (swept.walls.empty() && swept.ends.empty())
    for (const TopoDS_Face& side : sides)
      for (int face = 0; face < graph.NbFaces(); ++face)
        if (OnSameSurface(side, graph.Face(face))) AddOnce(swept.walls, graph.Face(face));
  if (swept.walls.empty() && swept.ends.empty()) swept.walls = {NearestFace(graph, places)};
  return swept;
}

// Only points on the surface of the prism get a place; one inside is Apart, like one beyond. With
// a depth of 5, a point of the profile's border is Wall at height 2 but End at height 5, as the
// ends are asked first.
Prism::Place Prism::Locate(const gp_Pnt& point) const {
  const double height = Along(point, direction) - Start();
  if (height < -LengthTolerance || height > depth + LengthTolerance) return Apart;
  const int place = Region().Locate(point);
  if (place > 0) return Apart;
  if (std::abs(height) <= LengthTolerance) return Begin;
  if (std::abs(height - depth) <= LengthTolerance) return End;
  return place == 0 ? Wall : Apart;
}

}  // namespace kernel
