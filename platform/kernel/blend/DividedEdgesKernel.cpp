#include "DividedEdgesKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <ElCLib.hxx>
#include <TopExp.hxx>
#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "GainKernel.h"
#include "ShapeQueriesKernel.h"
#include "SolidLocator.h"
#include "TolerancesKernel.h"

inline namespace kernel {

namespace {

// An outer edge between two flat sides.
struct Corner {
  gp_Lin line;
  double from = 0, to = 0;           // along the line
  std::array<gp_Pln, 2> sides;       // their normals leave the material
  std::array<gp_Dir, 2> inwards;     // on the sides, square to the edge
  double bend = 0;                   // between the normals
  std::array<double, 2> steps = {};  // the shortest other edge at its ends, where these are outer corners
};

std::optional<Corner> CornerAt(const FaceGraph& graph, const TopoDS_Edge& edge) {
  const int index = graph.FindLink(edge);
  const FaceGraph::Link& link = graph.Links()[index];
  const BRepAdaptor_Curve curve(edge);
  const TopoDS_Face &first = graph.Face(link.first), &second = graph.Face(link.second);
  const double bend = BendAt(graph, index);
  if (curve.GetType() != GeomAbs_Line || !IsFlat(first) || !IsFlat(second) || bend < SmoothAngle) return {};
  Corner corner{curve.Line(), curve.FirstParameter(), curve.LastParameter(), {PlaneNear(first), PlaneNear(second)}, {},
                bend};
  const gp_Vec one = corner.sides[0].Axis().Direction(), other = corner.sides[1].Axis().Direction();
  corner.inwards = {gp_Dir(one * one.Dot(other) - other), gp_Dir(other * one.Dot(other) - one)};
  for (const int end : {0, 1}) {
    double& shortest = corner.steps[end] = RealLast();
    for (int other : graph.LinksAt(end ? TopExp::LastVertex(edge) : TopExp::FirstVertex(edge))) {
      if (other == index) continue;
      const bool isOuter = graph.Links()[other].second >= 0 && KindOfEdge(graph, other) == EdgeKind::Convex;
      shortest = isOuter ? std::min(shortest, MeasureLength(graph.Links()[other].edge).amount) : RealLast();
      if (!isOuter) break;
    }
  }
  return corner;
}

// Whether the groove between two pieces of a corner leaves something of what a round would take away there.
bool LeavesLip(SolidLocator& solid, const Corner& corner, double middle, double radius) {
  if (solid.Locate(ElCLib::Value(middle, corner.line)) <= 0) return false;  // no groove
  constexpr double Near = 0.2;  // to where the round ends on a side, as a share of its reach
  const double reach = radius * std::tan(corner.bend / 2), before = Near * reach;
  return std::ranges::any_of(std::array{0, 1}, [&](int side) {
    const gp_Vec below = gp_Vec(corner.sides[side].Axis().Direction()) * (-before * before / (4 * radius));
    const gp_Pnt at = ElCLib::Value(middle, corner.line).Translated(gp_Vec(corner.inwards[side]) * (reach - before));
    return solid.Locate(at.Translated(below), Precision::Confusion()) < 0;
  });
}

struct Gap {
  double width = 0, middle = 0;  // on the line of the first corner
  bool isBeyond = false;         // its end
};

// Between two corners on one line and the same sides.
std::optional<Gap> GapBetween(const Corner& one, const Corner& other) {
  const gp_Pnt start = ElCLib::Value(other.from, other.line), end = ElCLib::Value(other.to, other.line);
  if (one.line.Distance(start) > LengthTolerance || one.line.Distance(end) > LengthTolerance) return {};
  const auto isOn = [&](const gp_Pln& side) {
    return std::ranges::any_of(one.sides, [&](const gp_Pln& known) {
      return known.Axis().Direction().IsEqual(side.Axis().Direction(), SmoothAngle);
    });
  };
  if (!std::ranges::all_of(other.sides, isOn)) return {};
  const auto [first, last] = std::minmax({ElCLib::Parameter(one.line, start), ElCLib::Parameter(one.line, end)});
  if (first >= one.to) return Gap{first - one.to, (one.to + first) / 2, true};
  return Gap{one.from - last, (last + one.from) / 2, false};
}

// Whether a round along one of the known corners runs on over a groove to another one.
bool IsReached(SolidLocator& solid, const std::vector<std::pair<Corner, double>>& known, const Corner& other,
               double radius) {
  const Corner* nearest = nullptr;
  Gap between{RealLast()};
  for (const auto& [corner, its] : known)
    if (const auto gap = its == radius ? GapBetween(corner, other) : std::nullopt; gap && gap->width < between.width)
      nearest = &corner, between = *gap;
  // As deep as the round reaches, a groove leaves nothing.
  return nearest && nearest->steps[between.isBeyond] < radius * std::tan(nearest->bend / 2) &&
         LeavesLip(solid, *nearest, between.middle, radius);
}

}  // namespace

std::vector<std::vector<FilletRibbon>> GroupsOverGrooves(const TopoDS_Shape& solid, const FaceGraph& graph,
                                                         const std::vector<FilletRibbon>& ribbons) {
  std::vector<std::vector<FilletRibbon>> groups(2);
  std::vector<std::pair<Corner, double>> known;
  SolidLocator material(solid);
  for (const FilletRibbon& ribbon : ribbons) {
    FilletRibbon parts[2] = {ribbon, ribbon};
    for (FilletRibbon& part : parts) part.edges.clear();
    for (const TopoDS_Edge& edge : ribbon.edges) {
      const std::optional<Corner> corner = ribbon.radii.empty() ? CornerAt(graph, edge) : std::nullopt;
      const bool isOther = corner && IsReached(material, known, *corner, ribbon.radius);
      if (corner && !isOther) known.emplace_back(*corner, ribbon.radius);
      parts[isOther].edges.push_back(edge);
    }
    for (int i : {0, 1})
      if (!parts[i].edges.empty()) groups[i].push_back(parts[i]);
  }
  if (groups[1].empty()) groups.pop_back();
  return groups;
}

}  // namespace kernel
