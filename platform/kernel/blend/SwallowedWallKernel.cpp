#include "SwallowedWallKernel.h"

#include <BRepPrimAPI_MakePrism.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Plane.hxx>
#include <TopTools_DataMapOfShapeShape.hxx>
#include <numbers>

#include "BlendKernel.h"
#include "Cells.h"
#include "CombineKernel.h"
#include "CrossingKernel.h"
#include "DriftKernel.h"
#include "FaceGraph.h"
#include "FaceRange.h"
#include "GainKernel.h"
#include "GroupsKernel.h"
#include "JoinPiecesKernel.h"
#include "KernelBasics.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "PlacementKernel.h"
#include "ReintersectKernel.h"
#include "SeamsAsideKernel.h"
#include "ShapeBasics.h"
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
    if (const TopoDS_Edge& edge = graph.Edge(link); link != border && graph.Across(link, round) >= 0 &&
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
  for (const auto [link, other] : graph.Around(round)) {
    const TopoDS_Edge& track = graph.Edge(link);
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
  const gp_Pnt place = MiddlePoint(graph.Edge(meeting));
  return Foot{meeting, place, OutwardNormal(graph.Face(round), place)};
}

// Whether what a round leads to goes as well: the floor of a pocket, or the face around it.
bool GoesWithItsSide(const FaceGraph& graph, const std::set<int>& removed, int round, int meeting) {
  return std::ranges::any_of(graph.LinksOf(round), [&](int link) {
    return link != meeting && removed.contains(graph.Across(link, round)) &&
           RunsAlong(graph.Edge(link), graph.Face(round));
  });
}

// The border at which a round runs on into a flat side, and the sharp one on its other side.
std::optional<std::pair<int, int>> SideAndEndOf(const FaceGraph& graph, int round) {
  int side = -1, end = -1;
  for (const int link : graph.LinksOf(round)) {
    if (graph.Across(link, round) < 0 || !RunsAlong(graph.Edge(link), graph.Face(round))) continue;
    int& known = KindOfEdge(graph, link) == EdgeKind::Smooth ? side : end;
    if (known >= 0) return {};
    known = link;
  }
  if (side < 0 || end < 0 || FormOf(graph.Face(graph.Across(side, round))).kind != SurfaceKind::Plane) return {};
  return std::pair(side, end);
}

// Where a round is upright and ends at a face that is parallel to its side.
std::optional<Foot> FootAtGround(const FaceGraph& graph, int round) {
  const auto borders = SideAndEndOf(graph, round);
  if (!borders) return {};
  const auto [side, end] = *borders;
  const gp_Pnt place = MiddlePoint(graph.Edge(end));
  const gp_Dir out = OutwardNormal(graph.Face(round), place);
  const gp_Dir up = PlaneNear(graph.Face(graph.Across(side, round))).Axis().Direction();
  const TopoDS_Face& ground = graph.Face(graph.Across(end, round));
  if (!IsFlat(ground) || !PlaneNear(ground).Axis().Direction().IsEqual(up, SmoothAngle) ||
      !out.IsNormal(up, SmoothAngle))
    return {};
  return Foot{end, place, out};
}

// Whether a round that leads elsewhere ends there, too: the face is the rim of a wall between both.
bool IsRimOf(const FaceGraph& graph, const std::set<int>& removed, int ground) {
  return std::ranges::any_of(graph.Around(ground), [&](const auto& each) {
    const auto [link, other] = each;
    return removed.contains(other) && IsRound(graph.Face(other)) && KindOfEdge(graph, link) != EdgeKind::Smooth &&
           !FootAtGround(graph, other);
  });
}

// A bevel may have taken the whole wall and a part of the round, which is not square to its side there, then.
std::optional<Foot> FootBelowBevel(const FaceGraph& graph, int round) {
  const TopoDS_Face& face = graph.Face(round);
  const auto borders = SideAndEndOf(graph, round);
  if (!borders) return {};
  const auto [side, end] = *borders;
  if (IsRound(graph.Face(graph.Across(end, round)))) return {};  // no bevel
  const gp_Pnt last = MiddlePoint(graph.Edge(end));
  const gp_Vec up(OutwardNormal(face, MiddlePoint(graph.Edge(side)))), out(OutwardNormal(face, last));
  const Tube tube = TubeAt(Sheet(WholeSurfaceOf(face)), last);
  const gp_Vec square = out - up * up.Dot(out);
  if (up.Dot(out) < std::sin(SmoothAngle) || square.Magnitude() < std::sin(SmoothAngle)) return {};
  if (OutwardNormal(graph.Face(graph.Across(end, round)), last).Angle(square) < NEARLY_SQUARE) return {};  // a wall
  const double reach = gp_Vec(tube.centre, last).Dot(out) > 0 ? tube.radius : -tube.radius;
  return Foot{end, tube.centre.Translated(square.Normalized() * reach), square};
}

// Straight on from there; null for borders that are neither straight nor round.
Handle(Geom_Surface) WallAt(const FaceGraph& graph, const Foot& foot) {
  const CurveForm form = FormOf(graph.Edge(foot.border));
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
        for (const TopoDS_Shape& rim : walls.history->Modified(graph.Edge(link))) rims.Append(rim);
    return rims;
  };
  const auto modified = [&](const TopoDS_Shape& cell) {
    return goes(cell) ? TopTools_ListOfShape() : walls.history->Modified(cell);
  };
  return OutcomeOf({solid}, walls.shape, {modified, rimsOf});
}

}  // namespace

std::optional<KernelResult> RemoveRoundsBeforeWall(const TopoDS_Shape& solid, std::vector<TopoDS_Face>& faces,
                                                   bool endAtGround) {
  if (std::ranges::none_of(faces, IsRound)) return {};
  const FaceGraph graph(solid);
  std::vector<SurfaceChange> walls;
  const std::set<int> removed = NumbersOf(graph, faces);
  std::set<int> rounds, meetings;
  std::map<int, bool> rims;
  const auto isRim = [&](int ground) {
    if (!rims.contains(ground)) rims[ground] = IsRimOf(graph, removed, ground);
    return rims[ground];
  };
  for (const TopoDS_Face& face : faces) {
    const int round = graph.FindFace(face);
    if (round < 0 || !IsRound(face)) continue;
    std::optional<Foot> foot = FootAtRound(graph, round);
    if (!foot) foot = FootBelowBevel(graph, round);
    if (!foot && endAtGround) {
      foot = FootAtGround(graph, round);
      if (foot && isRim(graph.Across(foot->border, round))) continue;
    }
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
    for (const auto [link, round] : graph.Around(own))  // one that the face only cuts off at its end stays as it is
      if (round >= 0 && IsRound(graph.Face(round)) && RunsAlong(graph.Edge(link), graph.Face(round)) &&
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

namespace {

constexpr double SQUARE = 1e-5;

// Where a round is upright and goes on behind that.
struct Crest {
  TopoDS_Face round;
  int parameter;  // 0 or 1, which has this value there
  double at;
  gp_Pnt place;
};

std::optional<Crest> CrestOf(const TopoDS_Face& round, const gp_Dir& up) {
  const BRepAdaptor_Surface surface(round, false);
  const bool isTube = surface.GetType() == GeomAbs_Cylinder;
  if (!isTube && surface.GetType() != GeomAbs_Torus) return {};
  const gp_Ax3 frame = isTube ? surface.Cylinder().Position() : surface.Torus().Position();
  if (isTube ? !frame.Direction().IsNormal(up, SQUARE) : !frame.Direction().IsParallel(up, SQUARE)) return {};
  const FaceRange range(round);
  const double low = (isTube ? range.u1 : range.v1) + SmoothAngle, high = (isTube ? range.u2 : range.v2) - SmoothAngle;
  double at = isTube ? std::atan2(-frame.XDirection().Dot(up), frame.YDirection().Dot(up)) : 0;
  at += std::numbers::pi * std::ceil((low - at) / std::numbers::pi);
  if (at > high) return {};
  const gp_Pnt2d middle = range.At(0.5, 0.5);
  return Crest{round, isTube ? 0 : 1, at, isTube ? surface.Value(at, middle.Y()) : surface.Value(middle.X(), at)};
}

bool IsUpright(const FaceGraph& graph, int link, int face, const gp_Dir& up) {
  const BRepAdaptor_Surface surface(graph.Face(face), false);
  if (surface.GetType() == GeomAbs_Plane) return surface.Plane().Axis().IsNormal(gp_Ax1(gp_Pnt(), up), SQUARE);
  if (surface.GetType() == GeomAbs_Cylinder && surface.Cylinder().Axis().Direction().IsParallel(up, SQUARE))
    return true;
  const TopoDS_Edge& edge = graph.Edge(link);
  return std::ranges::all_of(std::array{0.04, 0.5, 0.96}, [&](double fraction) {
    const gp_Pnt2d at = ParameterOn(graph.Face(face), edge, ParameterAt(edge, fraction));
    return std::abs(OutwardNormal(graph.Face(face), at).Dot(up)) < SQUARE;
  });
}

// Whether a flat wall at a corner of a round touches it in a place.
bool HasWallBeside(const FaceGraph& graph, int round, const gp_Pnt& place) {
  const gp_Dir out = OutwardNormal(graph.Face(round), place);
  const auto isWall = [&](int face) {
    if (face < 0 || !IsFlat(graph.Face(face))) return false;
    const gp_Pln plane = PlaneNear(graph.Face(face));
    return plane.Distance(place) < LengthTolerance && plane.Axis().Direction().IsEqual(out, SmoothAngle);
  };
  return std::ranges::any_of(graph.LinksOf(round), [&](int border) {
    return std::ranges::any_of(std::array{graph.Links()[border].start, graph.Links()[border].end}, [&](int corner) {
      return std::ranges::any_of(graph.LinksAt(TopoDS::Vertex(graph.Vertices()(corner + 1))), [&](int link) {
        return isWall(graph.Links()[link].first) || isWall(graph.Links()[link].second);
      });
    });
  });
}

// Whether a round ends sharply right where it gets upright: a groove or the other side of a thin wall has left nothing
// of the wall there. A bent sheet ends so, too, and gets thicker instead.
bool EndsUpright(const FaceGraph& graph, int link, int round, const gp_Dir& up) {
  const SurfaceForm form = FormOf(graph.Face(round));
  if ((form.kind != SurfaceKind::Cylinder && form.kind != SurfaceKind::Torus) ||
      KindOfEdge(graph, link) == EdgeKind::Smooth || !IsUpright(graph, link, round, up))
    return false;
  return std::ranges::none_of(graph.NeighboursOf(graph.Across(link, round)), [&](int other) {
    if (other < 0 || other == round) return false;
    const SurfaceForm beside = FormOf(graph.Face(other));
    return beside.kind == form.kind && IsSameAxis(beside.frame.Axis(), form.frame.Axis());
  });
}

// Whether a face leads from its border the way that it goes, so that room opens behind.
bool LeadsAhead(const FaceGraph& graph, int link, int face, const gp_Dir& way) {
  return gp_Vec(MiddlePoint(graph.Edge(link)), InnerPoint(graph.Face(face))).Dot(way) > LengthTolerance;
}

// Whether a round that a flat face leaves behind is as high as the step between that one and a parallel side, which has
// left nothing of the wall above the round. The end of a bent sheet looks the same.
bool FillsStep(const FaceGraph& graph, int link, int round, const gp_Dir& way) {
  const TopoDS_Face& face = graph.Face(round);
  if (!IsRound(face) || !RunsAlong(graph.Edge(link), face) || !LeadsAhead(graph, link, round, way.Reversed()))
    return false;
  const auto borders = SideAndEndOf(graph, round);
  if (!borders || borders->second != link) return false;
  const gp_Pln side = PlaneNear(graph.Face(graph.Across(borders->first, round)));
  const gp_Ax1 axis = FormOf(face).frame.Axis();
  return side.Axis().Direction().IsParallel(way, SQUARE) &&
         std::ranges::none_of(graph.NeighboursOf(graph.Across(link, round)), [&](int other) {
           return other != round && IsRound(graph.Face(other)) &&
                  IsSameAxis(FormOf(graph.Face(other)).frame.Axis(), axis);
         });
}

// Whether two rounds meet where both are upright: that has left nothing of the wall between them.
bool LeavesNoWall(const FaceGraph& graph, int link, int face, int next) {
  const TopoDS_Edge& track = graph.Edge(link);
  return IsRound(graph.Face(face)) && IsRound(graph.Face(next)) && RunsAlong(track, graph.Face(face)) &&
         RunsAlong(track, graph.Face(next)) && !OnSameSurface(graph.Face(face), graph.Face(next));
}

// What goes along with flat faces, up to where the solid is upright.
struct Lid {
  std::set<int> faces;
  std::vector<Crest> crests;  // of rounds of which only one half goes along
  bool hasWall = false;       // beside the crest of one
};

std::optional<Lid> LidOver(const FaceGraph& graph, const std::vector<TopoDS_Face>& moved, const gp_Dir& up,
                           const std::vector<BevelToKeep>& bevels, const std::vector<UsedUpSide>& usedUp) {
  constexpr size_t Most = 200;
  Lid lid{NumbersOf(graph, moved), {}};
  std::vector<int> open(lid.faces.begin(), lid.faces.end());
  std::set<int> others;
  const auto isBevel = [&](const TopoDS_Face& face) {
    return std::ranges::any_of(bevels, [&](const BevelToKeep& bevel) { return HasCell(bevel.faces, face); });
  };
  const auto hadSide = [&](const TopoDS_Shape& place) {
    return std::ranges::any_of(usedUp, [&](const UsedUpSide& side) {
      return side.place.IsSame(place) && std::abs(side.normal.Dot(up)) < SQUARE;
    });
  };
  for (size_t i = 0; i < open.size() && open.size() < Most; i++)
    for (const auto [link, next] : graph.Around(open[i])) {
      if (next < 0) return {};
      if (lid.faces.contains(next)) continue;
      if (hadSide(graph.Edge(link))) {
        lid.hasWall |= LeadsAhead(graph, link, open[i], up);
        continue;
      }
      const TopoDS_Face& face = graph.Face(next);
      const bool isFlat = IsFlat(face), isUpright = IsUpright(graph, link, next, up);
      if (isUpright && !isFlat && IsFlat(graph.Face(open[i]))) lid.hasWall |= FillsStep(graph, link, next, up);
      if (isUpright && (isFlat || IsFlat(graph.Face(open[i])))) continue;
      const bool isSmooth = !isFlat && KindOfEdge(graph, link) == EdgeKind::Smooth;
      const gp_Pnt middle = MiddlePoint(graph.Edge(link));
      if (EndsUpright(graph, link, open[i], up)) {
        lid.hasWall |= LeadsAhead(graph, link, open[i], up);
      } else if (isUpright) {
        lid.hasWall |=
            isSmooth && LeadsAhead(graph, link, open[i], up) &&
            (HasWallBeside(graph, open[i], middle) || LeavesNoWall(graph, link, open[i], next) || hadSide(face));
      } else if (!isSmooth && !isBevel(face)) {
        others.insert(next);  // unless another edge tells more
      } else {
        lid.faces.insert(next);
        const std::optional<Crest> crest = CrestOf(face, up);
        if (!crest) open.push_back(next);
        if (!crest) continue;
        lid.crests.push_back(*crest);
        lid.hasWall |=
            gp_Vec(crest->place, middle).Dot(up) > 0 && (HasWallBeside(graph, next, crest->place) || hadSide(face));
      }
    }
  return open.size() < Most && std::ranges::includes(lid.faces, others) ? std::optional(lid) : std::nullopt;
}

// New walls that run on from others are one with these.
void JoinNewWalls(const TopoDS_Shape& before, KernelResult& result) {
  const FaceGraph graph(result.shape);
  const std::set<int> fresh = NumbersOf(graph, NewFacesOf(before, result));
  TopTools_MapOfShape borders;
  for (const FaceGraph::Link& link : graph.Links())
    if ((!fresh.contains(link.first) && !fresh.contains(link.second)) ||
        !OnSameSurface(graph.Face(link.first), graph.Face(link.second)))
      borders.Add(link.edge);
  std::vector<FaceRenewal> walls;
  for (const std::vector<int>& piece : PiecesOf(graph, borders)) {
    if (piece.size() < 2) continue;
    // What was swept along a round may be drawn as an extrusion of its border.
    const auto old = std::ranges::find_if(piece, [&](int face) { return !fresh.contains(face); });
    walls.push_back({FacesOf(graph, piece), WholeSurfaceOf(graph.Face(old == piece.end() ? piece.front() : *old))});
  }
  std::vector<TopoDS_Face> left;
  result.Then(JoinPieces(result.shape, walls, LengthTolerance, left));
}

// All that the lid sweeps over is added, or taken away where it goes into the solid.
KernelResult Swept(const TopoDS_Shape& solid, const Lid& lid, const gp_Vec& way, bool adds) {
  const FaceGraph graph(solid);
  std::vector<TopoDS_Shape> parts;
  const double before = MeasureVolume(solid).amount;
  double swept = 0;
  TopTools_DataMapOfShapeShape tops;
  for (const int face : lid.faces) {
    BRepPrimAPI_MakePrism prism(graph.Face(face), way);
    const KernelResult space = WithoutLocations(prism.Shape());
    tops.Bind(graph.Face(face), ImagesOf(std::vector{prism.LastShape(graph.Face(face))}, *space.history).at(0));
    parts.push_back(space.shape), swept += std::abs(MeasureVolume(space.shape).amount);
  }
  if (adds) parts.push_back(solid);
  const KernelResult joined = Join(parts);
  const KernelResult result = adds ? joined : Boolean(BooleanKind::Difference, solid, joined.shape);
  const double volume = before + (adds ? swept : -swept);
  constexpr double Share = 1e-7;
  if (std::abs(MeasureVolume(result.shape).amount - volume) > Share * before)
    throw KernelFailure("The faces would run into others.");
  const auto modified = [&](const TopoDS_Shape& cell) {
    const TopoDS_Shape* top = tops.Seek(cell);
    TopTools_ListOfShape images;
    std::vector<TopoDS_Shape> now{top ? *top : cell};
    if (top && !adds) now = ImagesOf(now, *joined.history);
    for (const TopoDS_Shape& image : ImagesOf(now, *result.history)) images.Append(image);
    return images;
  };
  return StepOf({solid}, result.shape, {modified, [](auto&) { return TopTools_ListOfShape(); }});
}

}  // namespace

std::vector<UsedUpSide> ImagesOf(const std::vector<UsedUpSide>& sides, const BRepTools_History& steps) {
  std::vector<UsedUpSide> images;
  for (const UsedUpSide& side : sides)
    for (const TopoDS_Shape& place : ImagesOf(std::vector{side.place}, steps)) images.push_back({place, side.normal});
  return images;
}

std::optional<KernelResult> MoveWithWallsBetweenRounds(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                                       const gp_Vec& way, const std::vector<BevelToKeep>& bevels,
                                                       const std::vector<UsedUpSide>& usedUp) {
  const FaceGraph graph(solid);
  const auto goesAlong = [&](const gp_Vec& direction) {
    return std::ranges::all_of(faces, [&](const TopoDS_Face& face) {
      const int own = graph.FindFace(face);
      return own >= 0 && IsFlat(face) && PlaneNear(graph.Face(own)).Axis().Direction().IsEqual(direction, SQUARE);
    });
  };
  const bool rises = way.Magnitude() > LengthTolerance && goesAlong(way);
  if (!rises && (way.Magnitude() < LengthTolerance || !goesAlong(-way))) return {};
  std::optional<Lid> lid = LidOver(graph, faces, way, bevels, usedUp);
  if (!lid || !lid->hasWall) return {};
  return OrNone([&]() -> std::optional<KernelResult> {
    KernelResult result{solid};
    constexpr int Most = 5;  // rounds behind each other
    for (int i = 0; i < Most && !lid->crests.empty(); i++) {
      for (const Crest& crest : lid->crests) DivideRound(result, crest.round, crest.parameter, crest.at);
      lid = LidOver(FaceGraph(result.shape), ImagesOf(faces, *result.history), way, ImagesOf(bevels, *result.history),
                    ImagesOf(usedUp, *result.history));
      if (!lid) return {};
    }
    if (!lid->crests.empty()) return {};
    result.Then(Swept(result.shape, *lid, way, rises));
    JoinNewWalls(solid, result);
    return ChangeIsSound(solid, result.shape) ? std::optional(result) : std::nullopt;
  });
}

namespace {

// A flat wall beside a round or bevel, and the way on which the side beyond that comes back.
struct WallToMove {
  TopoDS_Face face;
  gp_Vec way;
};

// `ridge` leads along the place where nothing is left of the side.
std::optional<WallToMove> WallBeside(const FaceGraph& graph, int ribbon, const gp_Dir& side, const gp_Pnt& place,
                                     const gp_Dir& ridge) {
  for (const int next : graph.NeighboursOf(ribbon)) {
    if (next < 0 || !IsFlat(graph.Face(next))) continue;
    const gp_Pln wall = PlaneNear(graph.Face(next));
    const gp_Vec normal(wall.Axis().Direction()), away = normal * gp_Vec(place, wall.Location()).Dot(normal);
    if (std::abs(normal.Dot(side)) < SQUARE && std::abs(normal.Dot(ridge)) < SQUARE &&
        away.Magnitude() > LengthTolerance)
      return WallToMove{graph.Face(next), away};
  }
  return {};
}

std::optional<WallToMove> WallToMoveFor(const FaceGraph& graph, const std::set<int>& ribbons, const UsedUpSide& side) {
  if (const int round = graph.FindFace(side.place); round >= 0) {
    const SurfaceForm form = FormOf(graph.Face(round));
    if (!ribbons.contains(round) || form.kind != SurfaceKind::Cylinder) return {};
    const gp_Pnt crest = form.frame.Location().Translated(gp_Vec(side.normal) * form.radius);
    return WallBeside(graph, round, side.normal, crest, form.frame.Direction());
  }
  const int link = graph.FindLink(side.place);
  if (link < 0) return {};
  const CurveForm ridge = FormOf(graph.Edge(link));
  if (ridge.kind != CurveKind::Line) return {};
  for (const int ribbon : {graph.Links()[link].first, graph.Links()[link].second})
    if (ribbons.contains(ribbon))
      if (auto wall = WallBeside(graph, ribbon, side.normal, ridge.frame.Location(), ridge.frame.Direction()))
        return wall;
  return {};
}

}  // namespace

std::optional<KernelResult> ChangeWithSidesBack(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                                const std::vector<BevelToKeep>& bevels,
                                                const std::vector<UsedUpSide>& usedUp,
                                                const std::function<KernelResult(const KernelResult&)>& change) {
  if (usedUp.empty()) return {};
  const FaceGraph graph(solid);
  const std::set<int> ribbons = NumbersOf(graph, faces);
  for (const UsedUpSide& side : usedUp)
    if (const std::optional<WallToMove> wall = WallToMoveFor(graph, ribbons, side))
      return OrNone([&]() -> std::optional<KernelResult> {
        std::optional<KernelResult> result = MoveWithWallsBetweenRounds(solid, {wall->face}, wall->way, bevels, usedUp);
        if (!result) return {};
        result->Then(change(*result));
        const BRepTools_History steps = *result->history;
        result->Then(MoveFaces(result->shape, ImagesOf(std::vector{wall->face}, steps), ShiftBy(-wall->way), true,
                               ImagesOf(bevels, steps)));
        return ChangeIsSound(solid, result->shape) ? result : std::nullopt;
      });
  return {};
}

}  // namespace kernel
