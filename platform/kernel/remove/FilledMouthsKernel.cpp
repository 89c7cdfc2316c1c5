#include "FilledMouthsKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <GC_MakeArcOfCircle.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <map>
#include <numeric>
#include <set>

#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "FaceGraph.h"
#include "GainKernel.h"
#include "OrNoneKernel.h"
#include "RemoveFacesKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"
#include "WaysTaken.h"

inline namespace kernel {

namespace {

// Where a hole opens that keeps its section from there to some way down. Heights count along it, out of the material.
struct Mouth {
  gp_Ax3 frame;
  TopoDS_Face section;  // at height 0
  double low = 0, high = 0;
  double room = 0;  // below its lowest point, until the hole changes
  std::set<int> walls;
  std::vector<TopoDS_Edge> border;
  std::vector<TopoDS_Face> around;  // what it opens in

  TopoDS_Shape Column(double from, double to) const {
    gp_Trsf lift;
    lift.SetTranslation(gp_Vec(frame.Direction()) * from);
    return BRepPrimAPI_MakePrism(section.Moved(lift), gp_Vec(frame.Direction()) * (to - from)).Shape();
  }
  // Fills a piece of the hole and leaves a pocket with a flat floor.
  double Floor() const { return low - room / 3; }
  TopoDS_Shape Plug() const { return Column(low - room * 2 / 3, Floor()); }
};

struct Range {
  double low = RealLast(), high = RealFirst();
  void Add(double value) { low = std::min(low, value), high = std::max(high, value); }
};

}  // namespace

static Range HeightsOf(const std::vector<TopoDS_Edge>& edges, const gp_Pnt& from, const gp_Vec& up) {
  constexpr int Pieces = 32;
  Range heights;
  for (const TopoDS_Edge& edge : edges) {
    const BRepAdaptor_Curve curve(edge);
    for (int i = 0; i <= Pieces; i++)
      heights.Add(gp_Vec(from, curve.Value(ParameterAt(edge, double(i) / Pieces))).Dot(up));
  }
  return heights;
}

// Along the walls of a hole, from an edge of its mouth.
static std::optional<gp_Dir> AxisAt(const FaceGraph& graph, int mouth, int wall) {
  if (const SurfaceForm form = FormOf(graph.Face(wall)); form.kind == SurfaceKind::Cylinder)
    return form.frame.Direction();
  const FaceGraph::Link& border = graph.Links()[mouth];
  for (const int link : graph.LinksOf(wall)) {
    const FaceGraph::Link& next = graph.Links()[link];
    const bool meet =
        next.start == border.start || next.start == border.end || next.end == border.start || next.end == border.end;
    if (link == mouth || !meet) continue;
    if (const CurveForm form = FormOf(next.edge); form.kind == CurveKind::Line) return form.frame.Direction();
  }
  return {};
}

// The border of a mouth, seen along the hole.
static TopoDS_Face SectionOf(const FaceGraph& graph, const std::vector<int>& mouth, const std::set<int>& walls,
                             const gp_Ax3& frame) {
  const auto level = [&](const gp_Pnt& point) {
    const gp_Vec up(frame.Direction());
    return point.Translated(up * -gp_Vec(frame.Location(), point).Dot(up));
  };
  std::map<int, TopoDS_Vertex> corners;
  const auto cornerAt = [&](int vertex) {
    TopoDS_Vertex& corner = corners[vertex];
    if (corner.IsNull()) corner = BRepBuilderAPI_MakeVertex(level(graph.PointOf(vertex)));
    return corner;
  };
  TopTools_ListOfShape sides;
  for (const int link : mouth) {
    const FaceGraph::Link& border = graph.Links()[link];
    const TopoDS_Vertex start = cornerAt(border.start), end = cornerAt(border.end);
    const gp_Pnt from = level(graph.PointOf(border.start)), to = level(graph.PointOf(border.end));
    const TopoDS_Face& wall = graph.Face(walls.contains(border.first) ? border.first : border.second);
    if (IsFlat(wall))
      sides.Append(BRepBuilderAPI_MakeEdge(start, end).Edge());
    else
      sides.Append(
          BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(from, level(MiddlePoint(border.edge)), to).Value(), start, end)
              .Edge());
  }
  BRepBuilderAPI_MakeWire outline;
  outline.Add(sides);
  return BRepBuilderAPI_MakeFace(gp_Pln(frame), outline.Wire());
}

// Nothing where an edge of a round leads into no hole, or into one that is open at its side.
static std::optional<Mouth> MouthAt(const FaceGraph& graph, int link, int wall, const std::set<int>& moving) {
  constexpr double Parallel = 1e-6;
  const std::optional<gp_Dir> axis = AxisAt(graph, link, wall);
  if (!axis || !IsUpright(graph.Face(wall), *axis, Parallel)) return {};
  std::set<int> walls{wall};
  std::vector<int> border;
  for (std::vector<int> open{wall}; !open.empty();) {
    const int face = open.back();
    open.pop_back();
    for (const int next : graph.LinksOf(face)) {
      const int beside = graph.Across(next, face);
      if (beside < 0 || moving.contains(beside)) return {};
      if (!IsUpright(graph.Face(beside), *axis, Parallel))
        border.push_back(next);
      else if (walls.insert(beside).second)
        open.push_back(beside);
    }
  }
  std::vector<int> mouth{link};
  std::erase(border, link);
  for (size_t i = 0; i < mouth.size(); i++) {
    const FaceGraph::Link own = graph.Links()[mouth[i]];
    const auto goesOn = [&](int other) {
      const FaceGraph::Link& next = graph.Links()[other];
      return next.start == own.start || next.start == own.end || next.end == own.start || next.end == own.end;
    };
    const auto rest = std::ranges::stable_partition(border, std::not_fn(goesOn));
    mouth.insert(mouth.end(), rest.begin(), rest.end());
    border.erase(rest.begin(), rest.end());
  }

  if (border.empty()) return {};
  std::vector<TopoDS_Edge> inner;
  for (const int each : border) inner.push_back(graph.Links()[each].edge);
  Mouth found;
  found.frame = gp_Ax3(graph.PointOf(graph.Links()[link].start), *axis);
  for (const int each : mouth) found.border.push_back(graph.Links()[each].edge);
  const auto heightsOf = [&](const std::vector<TopoDS_Edge>& edges) {
    return HeightsOf(edges, found.frame.Location(), found.frame.Direction());
  };
  if (heightsOf(inner).low > heightsOf(found.border).high) found.frame.ZReverse();
  const Range open = heightsOf(found.border);
  found.low = open.low, found.high = open.high, found.room = open.low - heightsOf(inner).high;
  constexpr double Least = 20 * LengthTolerance;
  if (found.room < Least) return {};
  for (const int each : mouth) {
    const FaceGraph::Link& edge = graph.Links()[each];
    found.around.push_back(graph.Face(walls.contains(edge.first) ? edge.second : edge.first));
  }
  found.section = SectionOf(graph, mouth, walls, found.frame);
  found.walls = walls;
  return found;
}

// In rounds and bevels beside flat faces, where these get past them without covering them.
static std::vector<Mouth> MouthsPassed(const FaceGraph& graph, const std::vector<TopoDS_Face>& faces, const gp_Vec& way,
                                       const std::vector<BevelToKeep>& bevels) {
  std::set<int> moving;
  for (const TopoDS_Face& face : faces) moving.insert(graph.FindFace(face));
  const auto isBevel = [&](int face) {
    return std::ranges::any_of(bevels, [&](const BevelToKeep& bevel) {
      return std::ranges::any_of(bevel.faces, [&](const auto& each) { return graph.FindFace(each) == face; });
    });
  };
  std::vector<Mouth> mouths;
  std::set<int> known = moving;
  for (const int face : moving) {
    if (face < 0 || !IsFlat(graph.Face(face))) return {};
    const gp_Pln level = PlaneNear(graph.Face(face));
    const gp_Vec up(level.Axis().Direction());
    const double rise = way * up;
    if (rise < LengthTolerance) return {};
    for (const int foot : graph.LinksOf(face)) {
      const int round = graph.Across(foot, face);
      if (round < 0 || (KindOfEdge(graph, foot) != EdgeKind::Smooth && !isBevel(round)) || !known.insert(round).second)
        continue;
      for (const int link : graph.LinksOf(round)) {
        const int wall = graph.Across(link, round);
        if (wall < 0 || known.contains(wall) || BendAt(graph, link) < SmoothAngle) continue;
        const std::optional<Mouth> mouth = OrNone([&] { return MouthAt(graph, link, wall, moving); });
        if (!mouth) continue;
        known.insert(mouth->walls.begin(), mouth->walls.end());
        const Range heights = HeightsOf(mouth->border, level.Location(), up);
        if (heights.low < rise + LengthTolerance && heights.high > rise + LengthTolerance) mouths.push_back(*mouth);
      }
    }
  }
  return mouths;
}

static std::vector<TopoDS_Face> PocketAbove(const Mouth& mouth, const FaceGraph& graph) {
  const gp_Vec up(mouth.frame.Direction());
  const gp_Pnt inside = PointAt(mouth.section, InnerParameter(mouth.section)).Translated(up * mouth.Floor());
  for (int face = 0; face < graph.NbFaces(); face++) {
    const TopoDS_Face& floor = graph.Face(face);
    if (!IsFlat(floor) || up * gp_Vec(PlaneNear(floor).Axis().Direction()) < 0.99 || LocateInFace(floor, inside) > 0)
      continue;
    std::vector<TopoDS_Face> pocket{floor};
    for (const int link : graph.LinksOf(face)) pocket.push_back(graph.Face(graph.Across(link, face)));
    return pocket;
  }
  throw KernelFailure("There is no pocket.");
}

// How far the hole has to go to open in the same faces again, and no farther: beyond their foot is the ground.
static double WayOut(const Mouth& mouth, const std::vector<TopoDS_Face>& around, double farthest) {
  gp_Trsf upright;
  upright.SetTransformation(mouth.frame);
  const TopoDS_Shape column = mouth.Column(mouth.Floor(), farthest);
  std::vector<std::pair<double, double>> crossings;
  for (const TopoDS_Face& face : around)
    for (const TopoDS_Shape& piece : FacesIn(Boolean(BooleanKind::Intersection, face, column).shape)) {
      const Bnd_Box box = BoxOf(piece.Moved(upright));
      crossings.emplace_back(box.CornerMin().Z(), box.CornerMax().Z());
    }
  if (crossings.empty()) throw KernelFailure("The hole is closed.");
  std::ranges::sort(crossings);
  double end = crossings.front().second;
  for (const auto& [from, to] : crossings)
    if (from < end + LengthTolerance) end = std::max(end, to);
  return end;
}

std::optional<KernelResult> ChangeWithMouthsFilled(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                                   const gp_Vec& way, const std::vector<BevelToKeep>& bevels,
                                                   const std::function<KernelResult(const KernelResult&)>& change) {
  const FaceGraph graph(solid);
  const std::vector<Mouth> mouths = MouthsPassed(graph, faces, way, bevels);
  if (mouths.empty()) return {};
  return OrNone([&]() -> std::optional<KernelResult> {
    KernelResult result;
    result.shape = solid;
    std::vector<TopoDS_Shape> plugs;
    for (const Mouth& mouth : mouths) plugs.push_back(mouth.Plug());
    result.Then(Boolean(BooleanKind::Union, solid, CompoundOf(plugs)));
    const FaceGraph plugged(result.shape);
    std::vector<TopoDS_Face> pockets;
    for (const Mouth& mouth : mouths) std::ranges::copy(PocketAbove(mouth, plugged), std::back_inserter(pockets));
    result.Then(RemoveFaces(result.shape, pockets));
    result.Then(change(result));
    std::vector<TopoDS_Shape> holes;
    const double size = std::sqrt(BoxOf(solid).SquareExtent());
    for (const Mouth& mouth : mouths)
      holes.push_back(mouth.Column(mouth.low - mouth.room * 5 / 6,
                                   WayOut(mouth, ImagesOf(mouth.around, *result.history), mouth.high + size)));
    result.Then(Boolean(BooleanKind::Difference, result.shape, CompoundOf(holes)));
    return By("mouths filled", result);
  });
}

}  // namespace kernel
