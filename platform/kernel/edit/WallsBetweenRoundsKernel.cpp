/*
 * Raises flat faces along their normal together with the rounds and bevels around them, by
 * sweeping this lid of faces and adding the swept space to the solid. The lid is gathered from the
 * moved faces outward until the solid stands upright. A round that turns upright midway is divided
 * there and the lid gathered anew, until no such round is left. New walls are then joined with
 * those on the same surface. This applies only where a flat wall touches a round at its upright
 * place, and the result has to pass a last check.
 */
#include "WallsBetweenRoundsKernel.h"

#include <BRepAdaptor_Surface.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <TopTools_DataMapOfShapeShape.hxx>

#include "Cells.h"
#include "CombineKernel.h"
#include "CrossingKernel.h"
#include "FaceRange.h"
#include "GainKernel.h"
#include "JoinPiecesKernel.h"
#include "KernelBasics.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "PlacementKernel.h"
#include "SeamsAsideKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// Serves as an angle in radians and as a bound for the cosine between unit vectors, which come to
// the same near a right angle.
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
  // The borders are left out by a small angle, so that a half already divided at its crest reports
  // none there and the lid can grow past it.
  const double low = (isTube ? range.u1 : range.v1) + SmoothAngle, high = (isTube ? range.u2 : range.v2) - SmoothAngle;
  // A tube's normal at u is cos u * X + sin u * Y, which is square to `up` at atan2(-X * up, Y *
  // up); a torus around `up` is upright at v = 0. Both recur every half turn, so the next step
  // goes to the first one from `low` on. For a torus from 2 to 4 that is 3.14; for one from 0 to
  // 1.5 it lies past `high`, and there is no crest.
  double at = isTube ? std::atan2(-frame.XDirection().Dot(up), frame.YDirection().Dot(up)) : 0;
  at += std::numbers::pi * std::ceil((low - at) / std::numbers::pi);
  if (at > high) return {};
  const gp_Pnt2d middle = range.At(0.5, 0.5);
  return Crest{round, isTube ? 0 : 1, at, isTube ? surface.Value(at, middle.Y()) : surface.Value(middle.X(), at)};
}

// Planes, and cylinders along `up`, are judged as a whole. Other faces are judged only along the
// given edge, so a round can be upright at one border and lean at another.
bool IsUpright(const FaceGraph& graph, int link, int face, const gp_Dir& up) {
  const BRepAdaptor_Surface surface(graph.Face(face), false);
  if (surface.GetType() == GeomAbs_Plane) return surface.Plane().Axis().IsNormal(gp_Ax1(gp_Pnt(), up), SQUARE);
  if (surface.GetType() == GeomAbs_Cylinder && surface.Cylinder().Axis().Direction().IsParallel(up, SQUARE))
    return true;
  const TopoDS_Edge& edge = graph.Links()[link].edge;
  return std::ranges::all_of(std::array{0.04, 0.5, 0.96}, [&](double fraction) {
    const gp_Pnt2d at = ParameterOn(graph.Face(face), edge, ParameterAt(edge, fraction));
    return std::abs(OutwardNormal(graph.Face(face), at).Dot(up)) < SQUARE;
  });
}

// Whether a flat wall at a corner of a round touches it in a place.
bool HasWallBeside(const FaceGraph& graph, int round, const gp_Pnt& place) {
  // The wall need not share an edge with the round, so the faces around all its corners are
  // searched. The plane of one has to pass through the place and look the same way as the round
  // does there.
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

// What goes along with flat faces, up to where the solid is upright.
struct Lid {
  // Numbers in the graph that the lid was gathered on; they hold only for that shape.
  std::set<int> faces;
  std::vector<Crest> crests;  // of rounds of which only one half goes along
  bool hasWall = false;       // beside the crest of one
};

std::optional<Lid> LidOver(const FaceGraph& graph, const std::vector<TopoDS_Face>& moved, const gp_Dir& up,
                           const std::vector<BevelToKeep>& bevels) {
  constexpr size_t Most = 200;
  Lid lid{NumbersOf(graph, moved), {}};
  std::vector<int> open(lid.faces.begin(), lid.faces.end());
  std::set<int> others;
  const auto isBevel = [&](const TopoDS_Face& face) {
    return std::ranges::any_of(bevels, [&](const BevelToKeep& bevel) { return HasCell(bevel.faces, face); });
  };
  // `open` grows while it is walked through. If it reaches the bound, there is no lid.
  for (size_t i = 0; i < open.size() && open.size() < Most; i++)
    for (const int link : graph.LinksOf(open[i])) {
      const int next = graph.Across(link, open[i]);
      if (next < 0) return {};
      if (lid.faces.contains(next)) continue;
      const TopoDS_Face& face = graph.Face(next);
      const bool isFlat = IsFlat(face), isUpright = IsUpright(graph, link, next, up);
      // Here the lid ends: a sweep along `up` only makes such a side longer.
      if (isUpright && (isFlat || IsFlat(graph.Face(open[i])))) continue;
      const bool isSmooth = !isFlat && KindOfEdge(graph, link) == EdgeKind::Smooth;
      if (isUpright) {
        // A round that ends just where it is upright needs no dividing, but a wall beside that
        // border counts as one beside a crest does.
        lid.hasWall |= isSmooth && HasWallBeside(graph, open[i], MiddlePoint(graph.Links()[link].edge));
      } else if (!isSmooth && !isBevel(face)) {
        others.insert(next);  // unless another edge tells more
      } else {
        lid.faces.insert(next);
        const std::optional<Crest> crest = CrestOf(face, up);
        // The walk does not go on from a round with a crest, since only one of its halves belongs
        // to the lid. Once it is divided, the next gathering does.
        if (!crest) open.push_back(next);
        if (crest) lid.crests.push_back(*crest), lid.hasWall |= HasWallBeside(graph, next, crest->place);
      }
    }
  // A leaning neighbour that was set aside must have joined over another edge; otherwise the lid
  // would part from a face that does not go along.
  return open.size() < Most && std::ranges::includes(lid.faces, others) ? std::optional(lid) : std::nullopt;
}

// New walls that run on from others are one with these.
void JoinNewWalls(const TopoDS_Shape& before, KernelResult& result) {
  const FaceGraph graph(result.shape);
  const std::set<int> fresh = NumbersOf(graph, NewFacesOf(before, result));
  // Edges that stay: those with no new face beside them and those between different surfaces. What
  // is connected across the other edges becomes one face.
  TopTools_MapOfShape borders;
  for (const FaceGraph::Link& link : graph.Links())
    if ((!fresh.contains(link.first) && !fresh.contains(link.second)) ||
        !OnSameSurface(graph.Face(link.first), graph.Face(link.second)))
      borders.Add(link.edge);
  std::vector<FaceRenewal> walls;
  for (const std::vector<int>& piece : PiecesOf(graph, borders))
    if (piece.size() > 1) walls.push_back({FacesOf(graph, piece), WholeSurfaceOf(graph.Face(piece.front()))});
  std::vector<TopoDS_Face> left;
  result.Then(JoinPieces(result.shape, walls, LengthTolerance, left));
}

// All that the lid sweeps over is added.
KernelResult Raised(const TopoDS_Shape& solid, const Lid& lid, const gp_Vec& way) {
  const FaceGraph graph(solid);
  std::vector<TopoDS_Shape> parts{solid};
  double volume = MeasureVolume(solid).amount;
  TopTools_DataMapOfShapeShape tops;
  for (const int face : lid.faces) {
    BRepPrimAPI_MakePrism prism(graph.Face(face), way);
    const KernelResult space = WithoutLocations(prism.Shape());
    // The far end is looked up in the history, as `space` may hold another shape than the prism
    // made.
    tops.Bind(graph.Face(face), ImagesOf(std::vector{prism.LastShape(graph.Face(face))}, *space.history).at(0));
    parts.push_back(space.shape), volume += std::abs(MeasureVolume(space.shape).amount);
  }
  const KernelResult joined = Join(parts);
  constexpr double Share = 1e-7;
  // The sum is reached only if the swept spaces overlap neither the solid nor each other. A solid
  // of 1000 with sweeps of 50 has to give 1050; 1047 would mean that 3 were already filled.
  if (std::abs(MeasureVolume(joined.shape).amount - volume) > Share * volume)
    throw KernelFailure("The faces would run into others.");
  // A face of the lid is traced to its far end and not to where it was, which is now inside the
  // solid. Other cells are traced to their own images.
  const auto modified = [&](const TopoDS_Shape& cell) {
    const TopoDS_Shape* top = tops.Seek(cell);
    TopTools_ListOfShape images;
    for (const TopoDS_Shape& image : ImagesOf(std::vector{top ? *top : cell}, *joined.history)) images.Append(image);
    return images;
  };
  return StepOf({solid}, joined.shape, {modified, [](auto&) { return TopTools_ListOfShape(); }});
}

}  // namespace

std::optional<KernelResult> MoveWithWallsBetweenRounds(const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& faces,
                                                       const gp_Vec& way, const std::vector<BevelToKeep>& bevels) {
  const FaceGraph graph(solid);
  const auto rises = [&](const TopoDS_Face& face) {
    const int own = graph.FindFace(face);
    return own >= 0 && IsFlat(face) && PlaneNear(graph.Face(own)).Axis().Direction().IsEqual(way, SQUARE);
  };
  // The length is tested first, as a zero vector has no direction to compare with the normals.
  if (way.Magnitude() < LengthTolerance || !std::ranges::all_of(faces, rises)) return {};
  std::optional<Lid> lid = LidOver(graph, faces, way, bevels);
  if (!lid || !lid->hasWall) return {};
  return OrNone([&]() -> std::optional<KernelResult> {
    KernelResult result{solid};
    constexpr int Most = 5;  // rounds behind each other
    for (int i = 0; i < Most && !lid->crests.empty(); i++) {
      for (const Crest& crest : lid->crests) DivideRound(result, crest.round, crest.parameter, crest.at);
      // Dividing replaces faces, so the old numbers no longer hold, and faces and bevels are
      // followed through the history. The new lid can reach further rounds with crests of their
      // own, hence the repetition; if some remain after the last pass, nothing is returned.
      lid = LidOver(FaceGraph(result.shape), ImagesOf(faces, *result.history), way, ImagesOf(bevels, *result.history));
      if (!lid) return {};
    }
    if (!lid->crests.empty()) return {};
    result.Then(Raised(result.shape, *lid, way));
    JoinNewWalls(solid, result);
    return ChangeIsSound(solid, result.shape) ? std::optional(result) : std::nullopt;
  });
}

}  // namespace kernel
