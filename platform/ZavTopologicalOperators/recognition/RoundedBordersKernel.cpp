#include "RoundedBordersKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepOffsetAPI_MakeOffset.hxx>
#include <BRepTools.hxx>
#include <BRepTools_WireExplorer.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <numbers>
#include <optional>
#include <set>
#include <tuple>

#include "FlatRegionKernel.h"
#include "GainKernel.h"
#include "GuardedKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// The rounds that all of a border runs out into. None when they are pieces of one, as around a circle.
std::vector<int> RoundsAlong(const FaceGraph& graph, const TopoDS_Shape& border, int ground) {
  std::vector<int> rounds;
  std::vector<SurfaceForm> forms;
  for (TopExp_Explorer it(border, TopAbs_EDGE); it.More(); it.Next()) {
    const int link = graph.FindLink(it.Current()), round = link < 0 ? -1 : graph.Across(link, ground);
    if (round < 0 || KindOfEdge(graph, link) != EdgeKind::Smooth) return {};
    rounds.push_back(round);
    forms.push_back(FormOf(graph.Face(round)));
    if (forms.back().kind == SurfaceKind::Plane || forms.back().kind == SurfaceKind::Free) return {};
  }
  const auto isSame = [&](const SurfaceForm& form) { return SameSurface(form, forms.front()); };
  return std::ranges::all_of(forms, isSame) ? std::vector<int>() : rounds;
}

// What two rounds run out into where they meet: it has a corner at the flat face, but no edge.
std::vector<int> BallsBetween(const FaceGraph& graph, const std::vector<int>& rounds, int ground) {
  std::map<int, std::set<int>> meeting;
  for (const int round : rounds)
    for (const int link : graph.LinksOf(round))
      if (const int other = graph.Across(link, round); other >= 0 && KindOfEdge(graph, link) == EdgeKind::Smooth)
        meeting[other].insert(round);
  std::vector<int> balls;
  for (const auto& [face, beside] : meeting)
    if (face != ground && beside.size() > 1 && std::ranges::find(rounds, face) == rounds.end() &&
        FormOf(graph.Face(face)).kind == SurfaceKind::Sphere)
      balls.push_back(face);
  return balls;
}

// Where the rounds lead to walls.
struct Walls {
  std::vector<TopoDS_Edge> feet;
  std::vector<int> faces;
  TopoDS_Face section;  // within the feet; null when these don't make a flat outline
};

Walls WallsBeyond(const FaceGraph& graph, const std::vector<int>& rounds, int ground) {
  Walls walls;
  TopTools_ListOfShape edges;
  for (const int round : std::set<int>(rounds.begin(), rounds.end()))
    for (const int link : graph.LinksOf(round)) {
      const int wall = graph.Across(link, round);
      if (wall < 0 || wall == ground || std::ranges::find(rounds, wall) != rounds.end()) continue;
      walls.feet.push_back(graph.Links()[link].edge);
      walls.faces.push_back(wall);
      edges.Append(walls.feet.back());
    }
  BRepBuilderAPI_MakeWire outline;
  outline.Add(edges);
  if (!outline.IsDone() || !outline.Wire().Closed()) return walls;
  const BRepBuilderAPI_MakeFace section(outline.Wire(), true);
  if (section.IsDone()) walls.section = section.Face();
  return walls;
}

// How deep a core may lie within the feet, so that its corners are like theirs.
double RoomWithin(const Walls& walls) {
  double room = std::numeric_limits<double>::infinity();
  for (const TopoDS_Edge& foot : walls.feet) {
    const CurveForm curve = FormOf(foot);
    room = std::min(room, curve.kind == CurveKind::Circle ? curve.radius : MeasureLength(foot).amount / 2);
  }
  return room;
}

// Around the feet, up to the next edges that have no part in the pocket.
double RoomAround(const FaceGraph& graph, const Walls& walls, std::set<int> pocket) {
  pocket.insert(walls.faces.begin(), walls.faces.end());
  const FlatRegion within(walls.section);
  const gp_Ax3 plane = FormOf(walls.section).frame;
  double room = std::numeric_limits<double>::infinity();
  for (const FaceGraph::Link& link : graph.Links()) {
    if (pocket.contains(link.first) || pocket.contains(link.second)) continue;
    for (const double part : {0., 0.25, 0.5, 0.75, 1.}) {
      const gp_Pnt at = BRepAdaptor_Curve(link.edge).Value(ParameterAt(link.edge, part));
      if (within.Locate(at) <= 0) continue;
      const gp_Vec normal(plane.Direction());
      const gp_Pnt level = at.Translated(-gp_Vec(plane.Location(), at).Dot(normal) * normal);
      for (const TopoDS_Edge& foot : walls.feet) room = std::min(room, ProjectOnEdge(foot, level).distance);
    }
  }
  return room;
}

// None where that has no room for one.
std::vector<TopoDS_Wire> OutlinesAround(const TopoDS_Face& section, double away) {
  std::vector<TopoDS_Wire> outlines;
  if (std::isinf(away)) return outlines;
  try {
    BRepOffsetAPI_MakeOffset middle(BRepTools::OuterWire(section), GeomAbs_Arc);
    middle.Perform(away);
    for (TopExp_Explorer outline(middle.Shape(), TopAbs_WIRE); outline.More(); outline.Next())
      outlines.push_back(TopoDS::Wire(outline.Current()));
  } catch (const Standard_Failure& failure) {
    Heed(failure);
  }
  return outlines;
}

// Whether the walls look towards their own axis.
bool LookInwards(const FaceGraph& graph, const Walls& walls, const FlatRegion& within) {
  const TopoDS_Edge& foot = walls.feet.front();
  const TopoDS_Face& wall = graph.Face(walls.faces.front());
  const gp_Vec out(OutwardNormal(wall, ParameterOn(wall, foot, ParameterAt(foot, 0.5))));
  return within.Locate(MiddlePoint(foot).Translated(RoomWithin(walls) / 100 * out)) < 0;
}

double RadiusOf(const FaceGraph& graph, int round) {
  return FormOf(graph.Face(round)).radius;
}

// Where cuts run through balls, away from the flat face, as a part of their radius: leaning walls often lead to a
// smaller face on the other side.
constexpr double PartOfBall = 0.35;

// Nothing where no rounds run along it, or where the solid has no room for the ring.
std::optional<RoundedBorder> BorderAlong(const FaceGraph& graph, const TopoDS_Wire& wire, int ground,
                                         bool alsoLeaning) {
  std::vector<int> rounds = RoundsAlong(graph, wire, ground);
  const std::vector<int> balls = BallsBetween(graph, rounds, ground);
  rounds.insert(rounds.end(), balls.begin(), balls.end());
  const Walls walls = rounds.empty() ? Walls() : WallsBeyond(graph, rounds, ground);
  RoundedBorder border{rounds, balls, FormOf(graph.Face(ground)).frame, wire, {wire}};
  if (!balls.empty()) {
    if (!wire.IsSame(BRepTools::OuterWire(graph.Face(ground)))) return {};
    border.outlines = OutlinesAround(BRepBuilderAPI_MakeFace(wire, true), PartOfBall * RadiusOf(graph, balls.front()));
  }
  if (walls.section.IsNull()) return alsoLeaning && !balls.empty() ? std::optional(border) : std::nullopt;
  const FlatRegion within(walls.section);
  const TopoDS_Edge first = TopoDS::Edge(TopExp_Explorer(wire, TopAbs_EDGE).Current());
  const bool isPocket = LookInwards(graph, walls, within),
             isConcave = isPocket == (within.Locate(MiddlePoint(first)) < 0);
  if (!isConcave) return border;
  std::set<int> around(rounds.begin(), rounds.end());
  around.insert(ground);
  // In the middle of the material behind them.
  const std::vector<TopoDS_Wire> outlines =
      OutlinesAround(walls.section, isPocket ? RoomAround(graph, walls, around) / 2 : -RoomWithin(walls) / 2);
  if (outlines.empty()) return {};
  border.outlines.insert(border.outlines.end(), outlines.begin(), outlines.end());
  return border;
}

}  // namespace

// Whether the outline of another border, as that of the opposite face, runs up in the rounds of this one, too.
static bool IsMetBy(const RoundedBorder& other, const RoundedBorder& border, double radius) {
  constexpr double Least = 0.2, Most = 0.9;  // of the radius
  if (other.balls.empty() || other.outlines.empty() ||
      !other.ground.Direction().IsParallel(border.ground.Direction(), SmoothAngle))
    return false;
  const Measure one = MeasureLength(other.outlines.front()), own = MeasureLength(border.border);
  const double away = (one.amount - own.amount) / (2 * std::numbers::pi) / radius;
  const gp_Vec beside = gp_Vec(own.centre, one.centre).Crossed(gp_Vec(border.ground.Direction()));
  return away > Least && away < Most && beside.Magnitude() < LengthTolerance;
}

using Ground = std::tuple<int, int, double, int>;  // how many sides and borders, how large, which face
static std::vector<Ground> FindGrounds(const FaceGraph& graph) {
  std::vector<Ground> grounds;
  for (int face = 0; face < graph.NbFaces(); ++face)
    if (IsFlat(graph.Face(face)))
      grounds.emplace_back(-BRepTools::OuterWire(graph.Face(face)).NbChildren(), -graph.Face(face).NbChildren(),
                           -RoughAreaOf(graph.Face(face)), face);
  std::ranges::sort(grounds);
  return grounds;
}

std::vector<RoundedBorder> FindRoundedBorders(const FaceGraph& graph, bool alsoLeaning) {
  // Three flat faces end at a ball, and it needs a ring around one of them: that with most sides, which the solid has
  // in all of its depth, that with the bores, or else the largest.
  std::map<int, gp_Dir> ringed;
  std::vector<RoundedBorder> found;
  for (const auto& [sides, borders, size, ground] : FindGrounds(graph))
    for (TopExp_Explorer wire(graph.Face(ground), TopAbs_WIRE); wire.More(); wire.Next()) {
      auto border = BorderAlong(graph, TopoDS::Wire(wire.Current()), ground, alsoLeaning);
      if (!border) continue;
      const gp_Dir& along = border->ground.Direction();
      const auto isRinged = [&](int ball) {
        return ringed.contains(ball) && !ringed.at(ball).IsParallel(along, SmoothAngle);
      };
      if (std::ranges::any_of(border->balls, isRinged)) continue;
      for (const int ball : border->balls) ringed.emplace(ball, along);
      const auto meets = [&](const RoundedBorder& other) {
        return IsMetBy(other, *border, RadiusOf(graph, border->balls.front()));
      };
      if (!border->balls.empty() && std::ranges::any_of(found, meets)) border->outlines.clear();
      found.push_back(*border);
    }
  return found;
}

namespace {

// Edges around a flat face that follow each other, with the rounds that it runs out into there.
struct RoundedPart {
  std::vector<TopoDS_Edge> edges;
  std::vector<int> rounds;
};

std::vector<RoundedPart> FindRoundedParts(const FaceGraph& graph, int ground) {
  std::vector<std::pair<TopoDS_Edge, int>> around;
  for (BRepTools_WireExplorer it(BRepTools::OuterWire(graph.Face(ground)), graph.Face(ground)); it.More(); it.Next()) {
    const int link = graph.FindLink(it.Current()), other = link < 0 ? -1 : graph.Across(link, ground);
    const bool isRound = other >= 0 && KindOfEdge(graph, link) == EdgeKind::Smooth &&
                         FormOf(graph.Face(other)).kind == SurfaceKind::Cylinder;
    around.emplace_back(it.Current(), isRound ? other : -1);
  }
  const auto sharp = std::ranges::find(around, -1, &std::pair<TopoDS_Edge, int>::second);
  std::vector<RoundedPart> parts(1);
  if (sharp == around.end()) return {};
  std::ranges::rotate(around, sharp);
  for (const auto& [edge, round] : around)
    if (round < 0)
      parts.emplace_back();
    else
      parts.back().edges.push_back(edge), parts.back().rounds.push_back(round);
  return parts;
}

bool IsConvex(const TopoDS_Face& ball) {
  const gp_Pnt2d inside = InnerParameter(ball);
  return gp_Vec(FormOf(ball).frame.Location(), PointAt(ball, inside)).Dot(gp_Vec(OutwardNormal(ball, inside))) > 0;
}

// Beside the edges, away from the flat face, and straight on by that length at both ends.
std::optional<TopoDS_Wire> OutlineBeside(const std::vector<TopoDS_Edge>& edges, const TopoDS_Face& ground, double away,
                                         double length) {
  const auto beyond = [&](const TopoDS_Edge& edge, bool isFirst) {
    const bool isAtStart = isFirst == (edge.Orientation() != TopAbs_REVERSED);
    gp_Pnt end;
    gp_Vec along;
    BRepAdaptor_Curve(edge).D1(ParameterAt(edge, isAtStart ? 0 : 1), end, along);
    return BRepBuilderAPI_MakeEdge(end, end.Translated((isAtStart ? -length : length) * gp_Vec(gp_Dir(along)))).Edge();
  };
  BRepBuilderAPI_MakeWire spine(beyond(edges.front(), true));
  for (const TopoDS_Edge& edge : edges) spine.Add(edge);
  spine.Add(beyond(edges.back(), false));
  if (!spine.IsDone()) return {};
  const FlatRegion within(ground);
  for (const double side : {away, -away}) {
    BRepOffsetAPI_MakeOffset beside;
    beside.Init(GeomAbs_Arc, true);
    beside.AddWire(spine.Wire());
    beside.Perform(side);
    const TopExp_Explorer outline(beside.Shape(), TopAbs_WIRE);
    if (!outline.More()) continue;
    const gp_Pnt middle = MiddlePoint(edges.front());
    double least = std::numeric_limits<double>::infinity();
    gp_Pnt nearest;
    for (TopExp_Explorer edge(outline.Current(), TopAbs_EDGE); edge.More(); edge.Next())
      if (const auto found = ProjectOnEdge(TopoDS::Edge(edge.Current()), middle); found.distance < least)
        least = found.distance, nearest = found.point;
    if (within.Locate(nearest) > 0) return TopoDS::Wire(outline.Current());
  }
  return {};
}

}  // namespace

std::vector<RoundedBorder> FindRoundedCorners(const FaceGraph& graph, const std::vector<bool>& ringed) {
  std::vector<bool> isDone = ringed;
  std::vector<RoundedBorder> found;
  for (const auto& [sides, borders, size, ground] : FindGrounds(graph))
    for (const auto& [edges, rounds] : FindRoundedParts(graph, ground)) {
      const std::vector<int> balls = BallsBetween(graph, rounds, ground);
      if (balls.empty() ||
          std::ranges::any_of(balls, [&](int ball) { return isDone[ball] || !IsConvex(graph.Face(ball)); }))
        continue;
      try {
        const auto outline = OutlineBeside(edges, graph.Face(ground), PartOfBall * RadiusOf(graph, balls.front()),
                                           std::sqrt(BoxOf(graph.Face(ground)).SquareExtent()));
        if (!outline) continue;
        for (const int ball : balls) isDone[ball] = true;
        RoundedBorder corner{rounds, balls, FormOf(graph.Face(ground)).frame, {}, {*outline}};
        corner.rounds.insert(corner.rounds.end(), balls.begin(), balls.end());
        found.push_back(corner);
      } catch (const Standard_Failure& failure) {
        Heed(failure);
      }
    }
  return found;
}

}  // namespace kernel
