/*
 * Prepares what rounds and bevels are built on, in three separate ways that do not call each
 * other. A chain is grown from edge to edge at their corners, and where it takes in more than a
 * smooth chain would, the flat faces beside it get spline surfaces. Straight outer edges are
 * sorted into two groups: each is measured as a corner, compared with those already placed in the
 * first group, and a probe into the solid tells whether a groove between them would keep a lip.
 * Arcs of one ellipse are put on one shared spline, which changes the given edges themselves.
 */
#include "RibbonChainsKernel.h"

#include <ElCLib.hxx>
#include <GeomConvert.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_Ellipse.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <numbers>

#include "CrossingKernel.h"
#include "FaceBorderKernel.h"
#include "FaceRange.h"
#include "GainKernel.h"
#include "KernelBasics.h"
#include "ResurfaceKernel.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SolidLocator.h"
#include "TolerancesKernel.h"

inline namespace kernel {

std::vector<TopoDS_Edge> BentChain(const FaceGraph& graph, const TopoDS_Edge& edge) {
  constexpr double MostBend = 0.12;  // radians; the kernel's builder runs on as far
  const EdgeKind kind = KindOfEdge(graph, graph.FindLink(edge));
  std::vector<TopoDS_Edge> chain{edge};
  const auto isIn = [&](int link) {
    return std::ranges::any_of(chain, [&](auto& each) { return graph.FindLink(each) == link; });
  };
  // The tangent at a corner, pointing from there into the edge. The edge is turned forward first,
  // so that 0 and 1 fit the start and end in the link; at its end the tangent leaves the edge and
  // has to be reversed.
  const auto directionFrom = [&](int link, int corner) {
    const bool isStart = graph.Links()[link].start == corner;
    const TopoDS_Edge along = TopoDS::Edge(graph.Edge(link).Oriented(TopAbs_FORWARD));
    const gp_Dir way = TangentAt(along, ParameterAt(along, isStart ? 0 : 1));
    return isStart ? way : way.Reversed();
  };
  // The chain grows while it is walked, so what is added gets its own neighbours looked at. This
  // needs an index, as push_back may move the elements. It ends because isIn keeps out edges
  // already taken.
  for (size_t i = 0; i < chain.size(); i++) {
    const int own = graph.FindLink(chain[i]);
    for (const TopoDS_Vertex& end : {TopExp::FirstVertex(chain[i]), TopExp::LastVertex(chain[i])}) {
      const int corner = graph.Vertices().FindIndex(end) - 1;
      // Both directions leave the corner, so one is reversed: edges in line give 0, and a bend of
      // 0.1 passes while 0.15 does not. The bend counts from edge to edge, so a long chain may
      // turn by more in total.
      for (const int next : graph.LinksAt(end))
        if (!isIn(next) && graph.Links()[next].second >= 0 && KindOfEdge(graph, next) == kind &&
            directionFrom(next, corner).Angle(directionFrom(own, corner).Reversed()) < MostBend)
          chain.push_back(graph.Edge(next));
    }
  }
  return chain;
}

std::optional<KernelResult> WithFreeSides(const TopoDS_Shape& solid, const FaceGraph& graph,
                                          const std::vector<FilletRibbon>& ribbons) {
  // A set, as neighbours in a chain mostly share their sides and a face must be replaced once. A
  // chain longer than the smooth one is the sign that it bends.
  std::set<int> sides;
  for (const FilletRibbon& ribbon : ribbons)
    for (const TopoDS_Edge& edge : ribbon.edges)
      if (const std::vector<TopoDS_Edge> chain = BentChain(graph, edge); chain.size() > SmoothChain(graph, edge).size())
        for (const TopoDS_Edge& each : chain)
          for (const int side : {graph.Links()[graph.FindLink(each)].first, graph.Links()[graph.FindLink(each)].second})
            sides.insert(side);
  std::vector<SurfaceChange> changes;
  for (const int side : sides) {
    const TopoDS_Face& face = graph.Face(side);
    if (!IsFlat(face)) continue;
    const FaceRange range(face);
    // A plane has no end, and the conversion to a spline needs a bounded piece. From -1 to 2 this
    // is three times the range of the face each way, with the face in the middle.
    const gp_Pnt2d from = range.At(-1, -1), to = range.At(2, 2);  // a ball may touch it beyond its border
    changes.push_back({face, GeomConvert::SurfaceToBSplineSurface(new Geom_RectangularTrimmedSurface(
                                 WholeSurfaceOf(face), from.X(), to.X(), from.Y(), to.Y()))});
  }
  if (changes.empty()) return {};
  return PutUnder(solid, changes, LengthTolerance);
}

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
  // Each normal less its share along the other side's lies in that other side. With normals
  // (0,0,1) and (1,0,0) the first direction is (-1,0,0): along the top, away from the edge.
  // Normals that are the same would leave no direction, which the check of the bend above
  // prevents.
  const gp_Vec one = corner.sides[0].Axis().Direction(), other = corner.sides[1].Axis().Direction();
  corner.inwards = {gp_Dir(one * one.Dot(other) - other), gp_Dir(other * one.Dot(other) - one)};
  for (const int end : {0, 1}) {
    // Left at RealLast, the length is below no reach, so no round counts as running on past this
    // end. One edge that is not convex or has a single face is enough for that, whatever was found
    // before it.
    double& shortest = corner.steps[end] = RealLast();
    for (int other : graph.LinksAt(end ? TopExp::LastVertex(edge) : TopExp::FirstVertex(edge))) {
      if (other == index) continue;
      const bool isOuter = graph.Links()[other].second >= 0 && KindOfEdge(graph, other) == EdgeKind::Convex;
      shortest = isOuter ? std::min(shortest, MeasureLength(graph.Edge(other)).amount) : RealLast();
      if (!isOuter) break;
    }
  }
  return corner;
}

// Whether the groove between two pieces of a corner leaves something of what a round would take away there.
bool LeavesLip(SolidLocator& solid, const Corner& corner, double middle, double radius) {
  if (solid.Locate(ElCLib::Value(middle, corner.line)) <= 0) return false;  // no groove
  constexpr double Near = 0.2;  // to where the round ends on a side, as a share of its reach
  // The reach is the distance from the edge to where the round touches a side: at a right angle,
  // the radius itself.
  const double reach = radius * std::tan(corner.bend / 2), before = Near * reach;
  return std::ranges::any_of(std::array{0, 1}, [&](int side) {
    // At a distance d before its end the round lies about d * d / (2 * radius) below the side, and
    // half of that is a point it would cut away. For radius 5 at a right angle, d is 1 and the
    // point lies 4 from the edge and 0.05 deep, where the round is 0.1 deep. Material there would
    // stay as a lip.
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
  // The sides may come in either order. As the lines coincide, equal normals mean equal planes.
  const auto isOn = [&](const gp_Pln& side) {
    return std::ranges::any_of(one.sides, [&](const gp_Pln& known) {
      return known.Axis().Direction().IsEqual(side.Axis().Direction(), SmoothAngle);
    });
  };
  if (!std::ranges::all_of(other.sides, isOn)) return {};
  // The other line may have its own origin or run the opposite way, so its ends are measured on
  // the first line and sorted. With one from 0 to 10, another from 14 to 20 gives width 4 and
  // middle 12, beyond the end; one from -8 to -2 gives width 2 and middle -1, before the start.
  const auto [first, last] = std::minmax({ElCLib::Parameter(one.line, start), ElCLib::Parameter(one.line, end)});
  if (first >= one.to) return Gap{first - one.to, (one.to + first) / 2, true};
  return Gap{one.from - last, (last + one.from) / 2, false};
}

// Whether a round along one of the known corners runs on over a groove to another one.
bool IsReached(SolidLocator& solid, const std::vector<std::pair<Corner, double>>& known, const Corner& other,
               double radius) {
  // Just corners with exactly the same radius compete, and the nearest decides alone, by the end
  // that faces the gap.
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
      // Edges of ribbons with several radii, and those that give no corner, stay in the first
      // group untested. A ribbon may be split, each part keeping its other settings.
      const std::optional<Corner> corner = ribbon.radii.empty() ? CornerAt(graph, edge) : std::nullopt;
      const bool isOther = corner && IsReached(material, known, *corner, ribbon.radius);
      // Corners of the second group are not entered, so later ones are compared with the first
      // group. Of pieces from 0 to 10, 12 to 18 and 20 to 30, the second may be reached from the
      // first; the third then has its middle at 15, on the second piece, where there is no groove,
      // and joins the first group.
      if (corner && !isOther) known.emplace_back(*corner, ribbon.radius);
      parts[isOther].edges.push_back(edge);
    }
    for (int i : {0, 1})
      if (!parts[i].edges.empty()) groups[i].push_back(parts[i]);
  }
  if (groups[1].empty()) groups.pop_back();
  return groups;
}

namespace {

// With the same parameters, and nowhere farther off than a millionth of its size.
Handle(Geom_Curve) SplineAlong(const Handle(Geom_Curve) & ellipse) {
  constexpr int Pieces = 128;
  std::vector<gp_Pnt> points;
  // One parameter more than points: the last, a full turn, belongs to the first point again and
  // closes the curve.
  std::vector<double> parameters{0};
  for (int i = 1; i <= Pieces; ++i) {
    points.push_back(ellipse->Value(parameters.back()));
    parameters.push_back(2 * std::numbers::pi * i / Pieces);
  }
  const Handle(Geom_Curve) spline = SplineThrough(points, parameters);
  return spline.IsNull() ? ellipse : spline;
}

}  // namespace

void MakeGuideSmooth(const std::vector<TopoDS_Edge>& chain) {
  const auto ellipseOf = [](const TopoDS_Edge& edge) { return Handle(Geom_Ellipse)::DownCast(WholeCurveOf(edge)); };
  // Compares at equal parameters, since arcs keep their ranges on the shared curve; the same
  // ellipse started elsewhere does not count. Three parameters suffice, as center and both half
  // axes are then settled.
  const auto isSame = [](const Handle(Geom_Ellipse) & a, const Handle(Geom_Ellipse) & b) {
    const auto isNear = [&](double t) { return a->Value(t).Distance(b->Value(t)) < Precision::Confusion(); };
    return isNear(0) && isNear(1) && isNear(3);
  };
  for (size_t i = 0; i < chain.size(); ++i) {
    const Handle(Geom_Ellipse) ellipse = ellipseOf(chain[i]);
    std::vector<TopoDS_Edge> arcs{chain[i]};
    for (size_t k = i + 1; k < chain.size() && !ellipse.IsNull(); ++k)
      if (const Handle(Geom_Ellipse) other = ellipseOf(chain[k]); !other.IsNull() && isSame(ellipse, other))
        arcs.push_back(chain[k]);
    // Arcs already moved to a spline are no longer ellipses, so they end here when their turn
    // comes.
    if (arcs.size() < 2) continue;
    const Handle(Geom_Curve) spline = SplineAlong(ellipse);
    for (const TopoDS_Edge& arc : arcs) {
      double first = 0, last = 0;
      BRep_Tool::Range(arc, first, last);
      BRep_Builder().UpdateEdge(arc, spline, BRep_Tool::Tolerance(arc));
      // The old range fits because the spline has the parameters of the ellipse. The last argument
      // limits this to the curve in space and leaves the ranges of those on the faces.
      BRep_Builder().Range(arc, first, last, true);
    }
  }
}

}  // namespace kernel
