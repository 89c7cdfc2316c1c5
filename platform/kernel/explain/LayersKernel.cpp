#include "LayersKernel.h"

#include <BRepBuilderAPI_Transform.hxx>

#include "Cells.h"
#include "OrNoneKernel.h"
#include "PrismKernel.h"
#include "ProfilesKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

constexpr std::size_t MostLayers = 16;  // thinner ones join those below

std::vector<double> HeightsOf(const TopoDS_Shape& solid, const FaceGraph& graph, const gp_Dir& direction,
                              bool isRough) {
  const auto [low, high] = ReachAlong(solid, direction);
  std::vector<double> heights{low, high};
  for (int face = 0; face < graph.NbFaces(); ++face) {
    const SurfaceForm form = FormOf(graph.Face(face));
    if (form.kind == SurfaceKind::Plane && form.frame.Direction().IsParallel(direction, SmoothAngle))
      heights.push_back(Along(form.frame.Location(), direction));
  }
  std::ranges::sort(heights);
  std::vector<double> apart;
  for (double least = std::max(2 * LengthTolerance, isRough ? 0.005 * (heights.back() - heights.front()) : 0);
       apart.empty() || (isRough && apart.size() > MostLayers + 1); least *= 1.5) {
    apart.clear();
    for (const double height : heights)
      if (apart.empty() || height - apart.back() > least) apart.push_back(height);
    apart.back() = heights.back();
  }
  return apart;
}

struct Layer {
  Prism prism;
  int depth = 0;  // within how many others it lies: holes in the first ones, what stands in these
  bool Adds() const { return depth % 2 == 0; }
};

// What a plane across the direction cuts out of the solid, brought to the start of the layer around it.
std::vector<Layer> LayersIn(const FaceGraph& graph, const gp_Dir& direction, double from, double to) {
  const double middle = (from + to) / 2;
  const gp_Trsf down = ShiftBy(gp_Vec(direction) * (from - middle));
  std::vector<Layer> layers;
  for (const TopoDS_Wire& border : BordersAcross(graph, gp_Pln(gp_Pnt(direction.XYZ() * middle), direction)))
    if (const TopoDS_Face face = FlatFaceIn(TopoDS::Wire(BRepBuilderAPI_Transform(border, down, true).Shape()));
        !face.IsNull())
      layers.push_back({{face, direction, to - from}});
  for (Layer& layer : layers) {  // in the first one is a hole, in the next one there is material again
    const gp_Pnt place = MiddlePoint(TopoDS::Edge(TopExp_Explorer(layer.prism.profile, TopAbs_EDGE).Current()));
    for (const Layer& other : layers)
      if (other.prism.Region().Locate(place) < 0) ++layer.depth;
  }
  return layers;
}

bool IsSameOutline(const Prism& a, const Prism& b) {
  const double area = MeasureArea(a.profile).amount;
  if (std::abs(MeasureArea(b.profile).amount - area) > 1e-5 * area) return false;
  const gp_Vec across = gp_Vec(a.direction) * (b.Start() - a.Start());
  for (const TopoDS_Edge& each : EachEdge(a.profile)) {
    const BRepAdaptor_Curve edge(each);
    const gp_Pnt middle = edge.Value((edge.FirstParameter() + edge.LastParameter()) / 2);
    if (LocateInFace(b.profile, middle.Translated(across)) != 0) return false;
  }
  return true;
}

std::vector<Layer> LayersBetween(const std::vector<double>& heights, const FaceGraph& graph, const gp_Dir& direction) {
  std::vector<Layer> layers;
  for (std::size_t i = 0; i + 1 < heights.size(); ++i)
    for (Layer& layer : OrNone([&] { return LayersIn(graph, direction, heights[i], heights[i + 1]); })) {
      const auto below = std::ranges::find_if(layers, [&](const Layer& other) {
        return other.depth == layer.depth &&
               std::abs(other.prism.Start() + other.prism.depth - layer.prism.Start()) <= LengthTolerance &&
               IsSameOutline(layer.prism, other.prism);
      });
      if (below != layers.end())
        below->prism.depth += layer.prism.depth;
      else
        layers.push_back(std::move(layer));
    }
  std::ranges::stable_sort(layers, {}, &Layer::depth);
  return layers;
}

}  // namespace

std::vector<Extrusion> LayersAlong(const TopoDS_Shape& solid, const FaceGraph& graph, const gp_Dir& direction) {
  const std::vector<double> heights = HeightsOf(solid, graph, direction, true);
  if (heights.size() < 3) return {};
  std::vector<Extrusion> found;
  for (const Layer& layer : LayersBetween(heights, graph, direction))
    found.push_back(ExtrusionOf(layer.prism, layer.Adds(), graph));
  return found;
}

std::optional<MainDirection> MainDirectionOf(const FaceGraph& graph, const std::vector<TopoDS_Face>& steps) {
  const std::vector<SurfaceForm> forms = FormsOf(graph);
  std::optional<MainDirection> best;
  std::pair<std::ptrdiff_t, std::size_t> least;  // of them no steps, and all
  for (const WallDirection& one : WallDirections(graph)) {
    MainDirection main{one.direction, {}};
    for (int face = 0; face < graph.NbFaces(); ++face)
      if (!HasCell(one.walls, graph.Face(face)) && !IsAcross(forms[face], one.direction))
        main.others.push_back(graph.Face(face));
    const auto isStep = [&](const TopoDS_Face& face) { return HasCell(steps, face); };
    const std::pair count(std::ranges::count_if(main.others, std::not_fn(isStep)), main.others.size());
    if (!best || count < least) best = std::move(main), least = count;
  }
  return best;
}

std::vector<Extrusion> ExactLayersAlong(const TopoDS_Shape& before, const gp_Dir& direction, const FaceGraph& now) {
  constexpr std::size_t Many = 40;
  const FaceGraph graph(before);
  const std::vector<double> heights = HeightsOf(before, graph, direction, false);
  if (heights.size() > Many) return {};
  std::vector<Extrusion> found;
  for (const Layer& layer : LayersBetween(heights, graph, direction))
    found.push_back(SmallExtrusionOf(layer.prism, layer.Adds(), now));
  return found;
}

}  // namespace kernel
