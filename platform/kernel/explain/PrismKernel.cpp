#include "PrismKernel.h"

#include <BOPAlgo_BOP.hxx>
#include <BOPAlgo_PaveFiller.hxx>
#include <BRepAlgoAPI_BooleanOperation.hxx>
#include <BRepBuilderAPI_Copy.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <Bnd_Box.hxx>

#include "BordersOnPlanes.h"
#include "CompoundKernel.h"
#include "CrossingSearchKernel.h"
#include "GroupsKernel.h"
#include "Patience.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"
#include "WorkTask.h"

inline namespace kernel {

// Of free forms that takes long, and several ask for the same.
std::pair<double, double> ReachAlong(const TopoDS_Shape& solid, const gp_Dir& direction) {
  using Reach = std::pair<double, double>;
  constexpr std::size_t Most = 32;
  const WorkTask task = WorkTask("ReachAlong") << solid << direction.X() << direction.Y() << direction.Z();
  if (const auto known = std::static_pointer_cast<Reach>(task.Kept())) return *known;
  gp_Trsf into;
  into.SetTransformation(gp_Ax3(gp::Origin(), direction));
  const Bnd_Box box = BoxOf(solid.Moved(into));
  const Reach reach(box.CornerMin().Z(), box.CornerMax().Z());
  task.Keep(std::make_shared<Reach>(reach), Most);
  return reach;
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
  if (!boolean.IsDone()) throw KernelFailure("the bodies cannot be combined", {a});
  return boolean.Shape();
}

}  // namespace

TopoDS_Shape Minus(const TopoDS_Shape& a, const std::vector<TopoDS_Shape>& others) {
  return Combine(BOPAlgo_CUT, a, others);
}

TopoDS_Shape Overlap(const TopoDS_Shape& a, const std::vector<TopoDS_Shape>& others) {
  return Combine(BOPAlgo_COMMON, a, others);
}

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

// Those that lie on each other take longest: the kernel looks for where they cross all over.
static void SpendForFreeFaces(const TopoDS_Shape& one, const TopoDS_Shape& other) {
  constexpr double OfPair = 0.1, OfFreePair = 1;
  struct Face {
    Bnd_Box box;
    bool isFree;
  };
  const auto facesOf = [](const TopoDS_Shape& shape) {
    std::vector<Face> faces;
    for (const TopoDS_Face& face : FacesIn(shape))
      faces.push_back({WideBoxOf(face), FormOf(face).kind == SurfaceKind::Free});
    return faces;
  };
  const std::vector<Face> others = facesOf(other);
  for (const Face& face : facesOf(one))
    for (const Face& their : others)
      if ((face.isFree || their.isFree) && !face.box.IsOut(their.box))
        EditEffort::Spend(face.isFree && their.isFree ? OfFreePair : OfPair);
}

// Of bodies that nearly coincide, the kernel may find that they lie apart; then their surfaces count as one where they
// are the same up to some last digits.
std::pair<TopoDS_Shape, TopoDS_Shape> BothDifferences(const TopoDS_Shape& one, const TopoDS_Shape& other) {
  SpendForFreeFaces(one, other);
  const double half = MeasureVolume(one).amount / 2;
  for (const double tolerance : {0., 1e-5, 1e-3}) {
    const auto found = BothDifferences(one, other, tolerance);
    if (std::max(MeasureVolume(found.first).amount, MeasureVolume(found.second).amount) < half) return found;
  }
  throw KernelFailure("the bodies cannot be compared", {one, other});
}

TopoDS_Shape Prism::Solid() const {
  return BRepPrimAPI_MakePrism(BRepBuilderAPI_Copy(profile).Shape(), gp_Vec(direction) * depth).Shape();
}

double Prism::Start() const {
  return Along(FormOf(profile).frame.Location(), direction);
}

const FlatRegion& Prism::Region() const {
  if (!region) region = std::make_shared<const FlatRegion>(profile);
  return *region;
}

bool Prism::Holds(const gp_Pnt& point) const {
  const double height = Along(point, direction) - Start();
  return height >= -LengthTolerance && height <= depth + LengthTolerance && Region().Locate(point) <= 0;
}

Extrusion ExtrusionOf(const Prism& prism, bool adds, const FaceGraph& graph) {
  Extrusion swept;
  swept.direction = prism.direction, swept.depth = prism.depth, swept.adds = adds;
  swept.profile = BRepTools::OuterWire(prism.profile);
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
  if (swept.walls.empty() && swept.ends.empty())
    for (const TopoDS_Face& side : sides)
      for (int face = 0; face < graph.NbFaces(); ++face)
        if (OnSameSurface(side, graph.Face(face))) AddOnce(swept.walls, graph.Face(face));
  return swept;
}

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
