#include "SwallowedWallKernel.h"

#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Plane.hxx>
#include <numbers>

#include "BlendKernel.h"
#include "Cells.h"
#include "CrossingKernel.h"
#include "DriftKernel.h"
#include "FaceGraph.h"
#include "GroupsKernel.h"
#include "KernelBasics.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "ReintersectKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

constexpr double NEARLY_SQUARE = std::numbers::pi / 12;  // walls may lean

bool IsRound(const TopoDS_Face& face) {
  const SurfaceKind kind = FormOf(face).kind;
  return kind == SurfaceKind::Cylinder || kind == SurfaceKind::Torus;
}

// Whether an edge runs along a round, as its borders on the two sides do, and not across it.
bool RunsAlong(const TopoDS_Edge& edge, const TopoDS_Face& round) {
  const CurveForm track = FormOf(edge);
  const SurfaceForm form = FormOf(round);
  if (form.kind == SurfaceKind::Cylinder) return track.kind == CurveKind::Line;
  return track.kind == CurveKind::Circle && track.frame.Direction().IsParallel(form.frame.Direction(), SmoothAngle);
}

// How far a round rises from a point of its border above the plane that touches it there, to its other side. 0 when it
// does not lead squarely to one that it touches smoothly.
double RiseFrom(const FaceGraph& graph, int round, int border, const gp_Pnt& point) {
  const TopoDS_Face& face = graph.Face(round);
  const gp_Dir normal = OutwardNormal(face, point);
  EdgeFoot nearest{std::numeric_limits<double>::max(), 0, {}};
  for (const int link : graph.LinksOf(round))
    if (const TopoDS_Edge& edge = graph.Links()[link].edge; link != border && graph.Across(link, round) >= 0 &&
                                                            RunsAlong(edge, face) &&
                                                            KindOfEdge(graph, link) == EdgeKind::Smooth)
      if (const EdgeFoot foot = ProjectOnEdge(edge, point); foot.distance < nearest.distance) nearest = foot;
  const bool isSquare =
      nearest.distance < std::numeric_limits<double>::max() &&
      std::abs(normal.Angle(OutwardNormal(face, nearest.point)) - std::numbers::pi / 2) < NEARLY_SQUARE;
  return isSquare ? gp_Vec(point, nearest.point).Dot(normal) : 0;
}

// Where a wall begins behind a round.
struct Foot {
  int border;  // of the round
  gp_Pnt place;
  gp_Dir normal;
};

// The borders at which a round runs on into others that bend the other way.
std::vector<int> TurnsOf(const FaceGraph& graph, int round) {
  std::vector<int> turns;
  for (const int link : graph.LinksOf(round)) {
    const int other = graph.Across(link, round);
    const TopoDS_Edge& track = graph.Links()[link].edge;
    if (other < 0 || !IsRound(graph.Face(other)) || !RunsAlong(track, graph.Face(round)) ||
        !RunsAlong(track, graph.Face(other)) || KindOfEdge(graph, link) != EdgeKind::Smooth)
      continue;
    const gp_Pnt middle = MiddlePoint(track);
    if (RiseFrom(graph, round, link, middle) * RiseFrom(graph, other, link, middle) < 0) turns.push_back(link);
  }
  return turns;
}

// Where a round meets another one that bends the other way. Nothing when there is none, or more than one. A pillar in a
// corner has rounds on both of its sides, and goes on behind them, also where these meet it squarely to the walls.
std::optional<Foot> FootAtRound(const FaceGraph& graph, int round) {
  const std::vector<int> turns = TurnsOf(graph, round);
  if (turns.size() != 1) return {};
  const int meeting = turns.front();
  if (TurnsOf(graph, graph.Across(meeting, round)).size() > 1) return {};
  const gp_Pnt place = MiddlePoint(graph.Links()[meeting].edge);
  return Foot{meeting, place, OutwardNormal(graph.Face(round), place)};
}

// Whether what a round leads to goes as well: the floor of a pocket, or the face around it.
bool GoesWithItsSide(const FaceGraph& graph, const std::set<int>& removed, int round, int meeting) {
  return std::ranges::any_of(graph.LinksOf(round), [&](int link) {
    return link != meeting && removed.contains(graph.Across(link, round)) &&
           RunsAlong(graph.Links()[link].edge, graph.Face(round));
  });
}

// A bevel may have taken the whole wall and a part of the round, which is not square to its side there, then.
std::optional<Foot> FootBelowBevel(const FaceGraph& graph, int round) {
  const TopoDS_Face& face = graph.Face(round);
  int side = -1, end = -1;
  for (const int link : graph.LinksOf(round)) {
    if (graph.Across(link, round) < 0 || !RunsAlong(graph.Links()[link].edge, face)) continue;
    int& known = KindOfEdge(graph, link) == EdgeKind::Smooth ? side : end;
    if (known >= 0) return {};
    known = link;
  }
  if (side < 0 || end < 0 || FormOf(graph.Face(graph.Across(side, round))).kind != SurfaceKind::Plane) return {};
  if (IsRound(graph.Face(graph.Across(end, round)))) return {};  // no bevel
  const gp_Pnt last = MiddlePoint(graph.Links()[end].edge);
  const gp_Vec up(OutwardNormal(face, MiddlePoint(graph.Links()[side].edge))), out(OutwardNormal(face, last));
  const Tube tube = TubeAt(Sheet(WholeSurfaceOf(face)), last);
  const gp_Vec square = out - up * up.Dot(out);
  if (up.Dot(out) < std::sin(SmoothAngle) || square.Magnitude() < std::sin(SmoothAngle)) return {};
  if (OutwardNormal(graph.Face(graph.Across(end, round)), last).Angle(square) < NEARLY_SQUARE) return {};  // a wall
  const double reach = gp_Vec(tube.centre, last).Dot(out) > 0 ? tube.radius : -tube.radius;
  return Foot{end, tube.centre.Translated(square.Normalized() * reach), square};
}

// Straight on from there; null for borders that are neither straight nor round.
Handle(Geom_Surface) WallAt(const FaceGraph& graph, const Foot& foot) {
  const CurveForm form = FormOf(graph.Links()[foot.border].edge);
  if (form.kind == CurveKind::Line) return new Geom_Plane(foot.place, foot.normal);
  if (form.kind != CurveKind::Circle) return {};
  gp_Ax3 frame(form.frame);
  const gp_Vec axis(frame.Direction()), to(frame.Location(), foot.place);
  frame.Translate(axis * axis.Dot(to));
  const gp_Vec out(frame.Location(), foot.place);
  const double lean = std::atan2(-foot.normal.Dot(axis), foot.normal.Dot(out.Normalized()));  // from a cylinder
  if (std::abs(std::sin(lean)) < SmoothAngle / 100) return new Geom_CylindricalSurface(frame, out.Magnitude());
  if (std::abs(std::cos(lean)) < SmoothAngle / 100) return new Geom_Plane(foot.place, foot.normal);
  return new Geom_ConicalSurface(frame, std::atan(std::tan(lean)), out.Magnitude());
}

// What a round runs smoothly into stays where it is: its points go along it to the wall, which may lean towards it.
std::function<gp_Pnt(const gp_Pnt&)> AlongSides(const TopoDS_Face& round, const Handle(Geom_Surface) & wall) {
  return [round, sheet = Sheet(wall)](const gp_Pnt& point) {
    constexpr int Steps = 20;
    const gp_Vec side(OutwardNormal(round, point));
    gp_Pnt at = point;
    for (int i = 0; i < Steps; i++) {
      const gp_Pnt foot = sheet.FootOf(at, {}).point;
      const gp_Vec way(at, foot), along = way - side * side.Dot(way);
      if (way.Magnitude() < Precision::Confusion() || along.Magnitude() < way.Magnitude() / 2) return foot;
      at.Translate(along * (way.SquareMagnitude() / along.SquareMagnitude()));
    }
    return at;
  };
}

// The rounds have gone, and what was on their borders; from each comes the edge where its wall ends now.
KernelResult WithoutRounds(const TopoDS_Shape& solid, const FaceGraph& graph, const std::set<int>& rounds,
                           const std::set<int>& meetings, const KernelResult& walls) {
  const auto goes = [&](const TopoDS_Shape& cell) {
    const int link = graph.FindLink(cell);
    return rounds.contains(graph.FindFace(cell)) ||
           (link >= 0 && !meetings.contains(link) &&
            (rounds.contains(graph.Links()[link].first) || rounds.contains(graph.Links()[link].second)));
  };
  const auto rimsOf = [&](const TopoDS_Shape& cell) {
    TopTools_ListOfShape rims;
    const int round = graph.FindFace(cell);
    if (!rounds.contains(round)) return rims;
    for (const int link : graph.LinksOf(round))
      if (!meetings.contains(link) && !rounds.contains(graph.Across(link, round)) &&
          KindOfEdge(graph, link) == EdgeKind::Smooth)
        for (const TopoDS_Shape& rim : walls.history->Modified(graph.Links()[link].edge)) rims.Append(rim);
    return rims;
  };
  const auto modified = [&](const TopoDS_Shape& cell) {
    return goes(cell) ? TopTools_ListOfShape() : walls.history->Modified(cell);
  };
  return OutcomeOf({solid}, walls.shape, {modified, rimsOf});
}

}  // namespace

std::optional<KernelResult> RemoveRoundsBeforeWall(const TopoDS_Shape& solid, std::vector<TopoDS_Face>& faces) {
  if (std::ranges::none_of(faces, IsRound)) return {};
  const FaceGraph graph(solid);
  std::vector<SurfaceChange> walls;
  const std::set<int> removed = NumbersOf(graph, faces);
  std::set<int> rounds, meetings;
  for (const TopoDS_Face& face : faces) {
    const int round = graph.FindFace(face);
    if (round < 0 || !IsRound(face)) continue;
    const std::optional<Foot> atRound = FootAtRound(graph, round),
                              foot = atRound ? atRound : FootBelowBevel(graph, round);
    if (!foot || !meetings.insert(foot->border).second) continue;  // one wall does for both
    const int meeting = foot->border;
    if (const int other = graph.Across(meeting, round);
        removed.contains(other) &&
        (GoesWithItsSide(graph, removed, round, meeting) || GoesWithItsSide(graph, removed, other, meeting)))
      continue;  // so does the wall
    const auto half = std::ranges::find_if(
        walls, [&](const SurfaceChange& wall) { return OnSameSurface(wall.face, graph.Face(round)); });
    const Handle(Geom_Surface) wall = half == walls.end() ? WallAt(graph, *foot) : half->surface;
    if (wall.IsNull()) return {};
    walls.push_back({graph.Face(round), wall, false, AlongSides(graph.Face(round), wall)});
    rounds.insert(round);
  }
  if (walls.empty()) return {};
  return OrNone([&]() -> std::optional<KernelResult> {  // there may be no room for the wall
    const KernelResult removed =
        WithoutRounds(solid, graph, rounds, meetings, ReplaceSurfaces(solid, walls, false, true));
    std::erase_if(faces, [&](const TopoDS_Face& face) { return rounds.contains(graph.FindFace(face)); });
    faces = ImagesOf(faces, *removed.history);
    return removed;
  });
}

std::optional<KernelResult> ChangeWithWalls(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                            const std::function<KernelResult(const KernelResult&)>& change) {
  if (std::ranges::any_of(faces, IsRound)) return {};
  const FaceGraph graph(solid);
  std::vector<TopoDS_Face> rounds;
  for (const TopoDS_Face& face : faces) {
    const int own = graph.FindFace(face);
    if (own < 0) return {};
    for (const int link : graph.LinksOf(own))
      if (const int round = graph.Across(link, own);  // one that the face only cuts off at its end stays as it is
          round >= 0 && IsRound(graph.Face(round)) && RunsAlong(graph.Links()[link].edge, graph.Face(round)) &&
          FootBelowBevel(graph, round))
        AddOnce(rounds, graph.Face(round));
  }
  std::vector<TopoDS_Face> left = rounds;
  std::optional<KernelResult> result = rounds.empty() ? std::nullopt : RemoveRoundsBeforeWall(solid, left);
  if (!result || !left.empty()) return {};
  return OrNone([&]() -> std::optional<KernelResult> {
    std::vector<FilletRibbon> ribbons;
    for (const TopoDS_Face& round : rounds) {
      const SurfaceForm form = FormOf(round);
      FilletRibbon ribbon{{}, form.kind == SurfaceKind::Torus ? form.minorRadius : form.radius, {}};
      for (const TopoDS_Shape& edge : result->history->Generated(round)) ribbon.edges.push_back(TopoDS::Edge(edge));
      ribbons.push_back(ribbon);
    }
    const KernelResult changed = change(*result);
    result->Then(changed);
    for (FilletRibbon& ribbon : ribbons) ribbon.edges = ImagesOf(ribbon.edges, *changed.history);
    const KernelResult rounded = Fillet(result->shape, ribbons);
    result->Then(rounded);
    for (size_t i = 0; i < rounds.size(); i++)
      for (const TopoDS_Edge& edge : ribbons[i].edges)
        for (const TopoDS_Shape& face : rounded.history->Generated(edge)) result->history->AddModified(rounds[i], face);
    return result;
  });
}

}  // namespace kernel
