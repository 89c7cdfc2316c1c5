/*
 * Takes a solid apart into prisms stacked along a direction. HeightsOf tells where layers begin
 * and end, LayersIn cuts the solid halfway between two heights and makes a prism of each border,
 * and LayersBetween joins those that go on unchanged. LayersAlong returns this stack roughly,
 * while ExactLayersAlong keeps thin layers and also turns bevelled ends into prisms with leaning
 * sides. MainDirectionOf chooses a direction by how few faces it leaves unexplained.
 */
#include "LayersKernel.h"

#include <BRepBuilderAPI_Transform.hxx>

#include "Cells.h"
#include "OrNoneKernel.h"
#include "PrismKernel.h"
#include "ProfilesKernel.h"
#include "Same.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

constexpr std::size_t MostLayers = 16;  // thinner ones join those below

std::vector<double> FlatHeights(const std::vector<SurfaceForm>& forms, const gp_Dir& direction) {
  std::vector<double> heights;
  for (const SurfaceForm& form : forms)
    if (IsAcross(form, direction)) heights.push_back(Along(form.frame.Location(), direction));
  return heights;
}

// Heights from bottom to top, with those too close to the one below dropped. Both ends of the
// solid are added, since it need not end in flat faces.
std::vector<double> HeightsOf(const TopoDS_Shape& solid, const FaceGraph& graph, const gp_Dir& direction,
                              bool isRough) {
  const auto [low, high] = ReachAlong(solid, direction);
  std::vector<double> heights = FlatHeights(FormsOf(graph), direction);
  heights.push_back(low), heights.push_back(high);
  std::ranges::sort(heights);
  std::vector<double> apart;
  // When rough, the least distance grows by half until at most 16 layers are left: for a solid 100
  // high it is 0.5, then 0.75, then 1.125. Otherwise one pass is enough.
  for (double least = std::max(2 * LengthTolerance, isRough ? 0.005 * (heights.back() - heights.front()) : 0);
       apart.empty() || (isRough && apart.size() > MostLayers + 1); least *= 1.5) {
    apart.clear();
    for (const double height : heights)
      if (apart.empty() || height - apart.back() > least) apart.push_back(height);
    // The top must survive the thinning. Of 0, 99.8 and 100 with a distance of 0.5, the last is
    // dropped, and here 99.8 becomes 100.
    apart.back() = heights.back();
  }
  return apart;
}

struct Layer {
  Prism prism;
  int depth = 0;     // within how many others it lies: holes in the first ones, what stands in these
  double draft = 0;  // by which its sides lean inwards
  bool Adds() const { return depth % 2 == 0; }
};

// What a plane across the direction cuts out of the solid, brought to the start of the layer around it.
std::vector<Layer> LayersIn(const FaceGraph& graph, const gp_Dir& direction, double from, double to) {
  const double middle = (from + to) / 2;
  // The section is taken in the middle, away from the flat faces at both heights, but a prism
  // starts at its profile, so the border moves down to the start.
  const gp_Trsf down = ShiftBy(gp_Vec(direction) * (from - middle));
  std::vector<Layer> layers;
  // Each border becomes a full face without holes. An opening is a layer of its own, to be taken
  // away later.
  for (const TopoDS_Wire& border : BordersAcross(graph, gp_Pln(gp_Pnt(direction.XYZ() * middle), direction)))
    if (const TopoDS_Face face = FlatFaceIn(TopoDS::Wire(BRepBuilderAPI_Transform(border, down, true).Shape()));
        !face.IsNull())
      layers.push_back({{face, direction, to - from}});
  for (Layer& layer : layers) {  // in the first one is a hole, in the next one there is material again
    const gp_Pnt place = MiddlePoint(TopoDS::Edge(TopExp_Explorer(layer.prism.profile, TopAbs_EDGE).Current()));
    // The place lies on the layer's own border, so a layer does not count itself. For a plate with
    // a hole and a pin in it, the depths are 0, 1 and 2: add, cut, add.
    for (const Layer& other : layers)
      if (other.prism.Region().Locate(place) < 0) ++layer.depth;
  }
  return layers;
}

// Equal areas alone could belong to different shapes, so the middle of each edge, moved into the
// plane of the other profile, must also lie on its border.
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

// Works upwards, so that a layer finds the one it continues, which then just grows. The outer
// depth is how deeply a layer is nested, that of the prism is its length.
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
  // By nesting, so that pads come before the openings in them, and these before what stands
  // inside. Applied in another order, a pad would fill its own openings.
  std::ranges::stable_sort(layers, {}, &Layer::depth);
  return layers;
}

// A bevel as faces across its slope tell it, whatever stands on them or was cut into them.
struct Slope {
  double lean;      // by which its normal rises along the direction
  double from, to;  // heights
};
std::vector<Slope> SlopesOf(const FaceGraph& graph, const gp_Dir& direction) {
  std::vector<Slope> slopes;
  for (int face = 0; face < graph.NbFaces(); ++face) {
    const auto lean = SlopeAlong(graph.Face(face), direction);
    // Leaves out upright walls, whose normals do not rise, and flat faces across the direction.
    if (!lean || std::abs(*lean) <= SmoothAngle || std::abs(*lean) >= ZavMathPI / 2 - SmoothAngle) continue;
    const auto [from, to] = ExtentOf({graph.Face(face)}, gp::Origin(), direction);
    const auto isSame = [&, low = from, high = to](const Slope& other) {
      return std::abs(*lean - other.lean) <= NearlySameDirection && std::abs(low - other.from) <= LengthTolerance &&
             std::abs(high - other.to) <= LengthTolerance;
    };
    if (std::ranges::none_of(slopes, isSame)) slopes.push_back({*lean, from, to});
  }
  return slopes;
}

// Whether a solid has the same bevel all around an end of a layer, but where something else is missing.
bool IsBevelled(const Layer& layer, double end, const gp_Vec& outwards, const Slope& slope, const TopoDS_Shape& solid) {
  // A normal that rises by 45 degrees gives an inset as large as the depth; at 30 degrees, a depth
  // of 2 gives about 1.15.
  const double depth = slope.to - slope.from, inset = depth * std::tan(std::abs(slope.lean));
  int all = 0, seen = 0;
  for (const TopoDS_Edge& edge : EachEdge(layer.prism.profile)) {
    for (const double fraction : {0.5, 0.2, 0.8}) {
      // Nearer to a corner than the inset, the bevel of the next edge may already have taken the
      // place away. The middle of an edge is tried in any case.
      if (fraction != 0.5 && 0.2 * MeasureLength(edge).amount < inset) continue;
      gp_Pnt place;
      gp_Vec along;
      BRepAdaptor_Curve(edge).D1(ParameterAt(edge, fraction), place, along);
      gp_Vec into = outwards.Crossed(along).Normalized();  // the material
      constexpr double Little = 0.01;
      // The material is inside the profile of a pad but outside that of an opening. A point a
      // little to one side tells which way the vector goes.
      if ((layer.prism.Region().Locate(place.Translated(into * Little)) < 0) != layer.Adds()) into.Reverse();
      // The middle of the expected slope: with depth and inset both 2, it lies 1 below the end and
      // 1 into the material.
      const gp_Pnt there =
          place.Translated(outwards * (end - Along(place, gp_Dir(outwards)) - depth / 2) + into * inset / 2);
      const int at = LocateInSolid(solid, there);
      // Material where the slope should be rules the bevel out. Empty space only counts as not
      // seen, since another step may have cut there, but more than half the places must lie on the
      // solid's border.
      if (at < 0) return false;
      ++all, seen += at == 0;
    }
  }
  return 2 * seen > all;
}

// Start is measured along the given direction, so for a prism that points down it is the negative
// height.
Prism PrismAt(const TopoDS_Face& profile, const gp_Dir& direction, double start, double depth) {
  const gp_Trsf move = ShiftBy(gp_Vec(direction) * (start - Along(FormOf(profile).frame.Location(), direction)));
  return {TopoDS::Face(BRepBuilderAPI_Transform(profile, move, true).Shape()), direction, depth};
}

// The end of a layer that is bevelled all around, as a layer of its own whose sides lean: bevels one by one would cut
// into each other's sides in inner corners. Of an opening that is its wider mouth.
std::optional<Layer> TakeBevelledEnd(Layer& layer, const gp_Dir& outwards, const std::vector<Slope>& slopes,
                                     const TopoDS_Shape& solid, const CanLean& canLean) {
  const Prism whole = layer.prism;
  const bool isTop = outwards.Dot(whole.direction) > 0;
  // The end is measured along outwards: a layer from 0 to 10 has its top end at 10 and its bottom
  // end at 0, one from 3 to 10 its bottom end at -3.
  const double start = whole.Start(), end = isTop ? start + whole.depth : -start;
  for (const Slope& slope : slopes) {
    const double depth = slope.to - slope.from, away = isTop ? slope.to - end : slope.from + end;
    // At the top a bevel must face up, at the bottom down. It must reach exactly to the end and
    // leave some of the layer over.
    if ((slope.lean > 0) != isTop || std::abs(away) > LengthTolerance || depth > whole.depth - LengthTolerance ||
        !IsBevelled(layer, end, outwards, slope, solid))
      continue;
    Layer leaning{{}, layer.depth, std::abs(slope.lean)};
    if (layer.Adds()) {
      leaning.prism = PrismAt(whole.profile, outwards, end - depth, depth);
      if (!canLean(leaning.prism, leaning.draft)) continue;  // short edges go on the way
      // A pad gives up the bevelled part: one from 0 to 10 with a bevel of 2 on top keeps 0 to 8,
      // and the leaning prism takes 8 to 10. It is shortened only once the sides are known to be
      // able to lean.
      layer.prism = PrismAt(whole.profile, whole.direction, isTop ? start : start + depth, whole.depth - depth);
      return leaning;
    }
    // An opening keeps its full length, as cutting the same place twice does no harm. Its mouth is
    // the outline widened by the inset, and the prism narrows from there inwards.
    const TopoDS_Wire mouth = MovedInwards(BRepTools::OuterWire(whole.profile), -depth * std::tan(leaning.draft));
    if (mouth.IsNull()) continue;
    leaning.prism = PrismAt(FlatFaceIn(mouth), outwards.Reversed(), -end, depth);
    if (canLean(leaning.prism, leaning.draft)) return leaning;
  }
  return {};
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
  std::tuple<std::ptrdiff_t, std::size_t, std::size_t> least;  // of them no steps; heights of layers; all of them
  for (const WallDirection& one : WallDirections(graph)) {
    MainDirection main{one.direction, {}};
    for (int face = 0; face < graph.NbFaces(); ++face)
      if (!HasCell(one.walls, graph.Face(face)) && !IsAcross(forms[face], one.direction))
        main.others.push_back(graph.Face(face));
    const auto isStep = [&](const TopoDS_Face& face) { return HasCell(steps, face); };
    std::vector<double> heights = FlatHeights(forms, one.direction);
    std::ranges::sort(heights);
    const auto isSame = [](double a, double b) { return b - a <= LengthTolerance; };
    heights.erase(std::unique(heights.begin(), heights.end(), isSame), heights.end());
    constexpr std::size_t Few = 3;  // two layers are as good as one
    // Compared in this order, the smaller the better: faces left over that no step explains, then
    // the number of heights, then all faces left over. On a tie the earlier direction stays.
    const std::tuple count(std::ranges::count_if(main.others, std::not_fn(isStep)), std::max(Few, heights.size()),
                           main.others.size());
    if (!best || count < least) best = std::move(main), least = count;
  }
  return best;
}

std::vector<Extrusion> ExactLayersAlong(const TopoDS_Shape& before, const gp_Dir& direction, const TopoDS_Shape& solid,
                                        const FaceGraph& now, const CanLean& canLean) {
  constexpr std::size_t Many = 40;
  const FaceGraph graph(before);
  const std::vector<double> heights = HeightsOf(before, graph, direction, false);
  if (heights.size() > Many) return {};
  std::vector<Extrusion> found;
  std::vector<Layer> layers = LayersBetween(heights, graph, direction);
  // The layers come from the earlier solid, but the bevels are read from the present one, where
  // they still exist.
  const std::vector<Slope> slopes = SlopesOf(now, direction);
  const auto add = [&](const Layer& layer) {
    found.push_back(SmallExtrusionOf(layer.prism, layer.Adds(), now));
    found.back().draft = layer.draft;
  };
  for (Layer& layer : layers) {
    // Both calls may shorten the layer, so it is added only after them, and the bottom is tested
    // on what the top has left.
    const auto top = TakeBevelledEnd(layer, direction, slopes, solid, canLean),
               bottom = TakeBevelledEnd(layer, direction.Reversed(), slopes, solid, canLean);
    add(layer);
    for (const auto& end : {top, bottom})
      if (end) add(*end);
  }
  return found;
}

}  // namespace kernel
