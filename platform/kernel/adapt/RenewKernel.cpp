#include "RenewKernel.h"

#include <BRepCheck_Analyzer.hxx>
#include <BRepTools_ReShape.hxx>
#include <Geom_SphericalSurface.hxx>
#include <TopTools_MapOfShape.hxx>

#include "Cells.h"
#include "DriftKernel.h"
#include "ExactFormsKernel.h"
#include "FaceGraph.h"
#include "GroupsKernel.h"
#include "JoinPiecesKernel.h"
#include "OrNoneKernel.h"
#include "OutcomeKernel.h"
#include "ReintersectKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "UprightBallsKernel.h"
#include "VolumeKernel.h"

inline namespace kernel {

namespace {

constexpr double SAME_PLACE = 1e-7;

// The changes with the faces around them, which would follow a smooth neighbour otherwise.
std::vector<SurfaceChange> WithNeighbours(const TopoDS_Shape& solid, const std::vector<SurfaceChange>& changes) {
  const FaceGraph graph(solid);
  std::map<int, Handle(Geom_Surface)> surfaces;
  for (const SurfaceChange& change : changes) surfaces[graph.FindFace(change.face)] = change.surface;
  std::vector<SurfaceChange> all = changes;
  for (const SurfaceChange& change : changes)
    for (const auto [link, other] : graph.Around(graph.FindFace(change.face))) {
      if (other < 0 || surfaces.contains(other) || KindOfEdge(graph, link) != EdgeKind::Smooth) continue;
      surfaces[other] = BRep_Tool::Surface(graph.Face(other));
      all.push_back({graph.Face(other), surfaces[other]});
    }
  return all;
}

// Where pieces of one face meet its neighbours.
std::vector<gp_Pnt> CornersOf(const TopoDS_Shape& solid, const std::vector<FaceRenewal>& renewals) {
  const FaceGraph graph(solid);
  std::vector<gp_Pnt> corners;
  for (const FaceRenewal& renewal : renewals) {
    const std::set<int> own = NumbersOf(graph, renewal.pieces);
    for (const FaceGraph::Link& link : graph.Links())
      if (link.first != link.second && own.contains(link.first) && own.contains(link.second))
        corners.insert(corners.end(), {graph.PointOf(link.start), graph.PointOf(link.end)});
  }
  return corners;
}

// Those that are left in the middle of an edge, as it was too rough to be seen as one before.
std::vector<TopoDS_Vertex> LoneCorners(const FaceGraph& graph, const std::vector<gp_Pnt>& corners, double within) {
  std::vector<TopoDS_Vertex> lone;
  for (int i = 0; i < graph.Vertices().Extent(); i++) {
    const TopoDS_Vertex& vertex = TopoDS::Vertex(graph.Vertices()(i + 1));
    const auto isThere = [&](const gp_Pnt& corner) { return corner.Distance(graph.PointOf(i)) < within; };
    if (std::ranges::any_of(corners, isThere) && graph.LinksAt(vertex).size() == 2) lone.push_back(vertex);
  }
  return lone;
}

// Reaches all of the corners.
TopoDS_Vertex Joined(const std::vector<TopoDS_Vertex>& corners) {
  gp_XYZ sum;
  for (const TopoDS_Vertex& vertex : corners) sum += BRep_Tool::Pnt(vertex).XYZ();
  const gp_Pnt middle(sum / static_cast<double>(corners.size()));
  double tolerance = 0;
  for (const TopoDS_Vertex& vertex : corners)
    tolerance = std::max(tolerance, middle.Distance(BRep_Tool::Pnt(vertex)) + BRep_Tool::Tolerance(vertex));
  TopoDS_Vertex joined;
  BRep_Builder().MakeVertex(joined, middle, 1.01 * tolerance);
  return joined;
}

// The solid without edges that are too short to be meant: the ends of each become one corner. The edges around it stay
// where they were, with tolerances that reach it, until their faces are made to meet anew.
KernelResult WithoutShortEdges(const TopoDS_Shape& solid, const std::vector<TopoDS_Edge>& edges) {
  BRepTools_ReShape exchange;
  TopTools_IndexedMapOfShape ends;
  for (const TopoDS_Edge& edge : edges) exchange.Remove(edge), TopExp::MapShapes(edge, TopAbs_VERTEX, ends);
  const auto numberOf = [&](const TopoDS_Vertex& end) { return ends.FindIndex(end) - 1; };
  Groups corners(size_t(ends.Extent()));
  for (const TopoDS_Edge& edge : edges)
    corners.Join(numberOf(TopExp::FirstVertex(edge)), numberOf(TopExp::LastVertex(edge)));
  for (const std::vector<int>& corner : corners.Members()) {
    std::vector<TopoDS_Vertex> old;
    for (const int end : corner) old.push_back(TopoDS::Vertex(ends(end + 1)));
    const TopoDS_Vertex joined = Joined(old);
    for (const TopoDS_Vertex& vertex : old) exchange.Replace(vertex.Oriented(TopAbs_FORWARD), joined);
  }
  return StepOf(solid, exchange);
}

double LongestOf(const std::vector<TopoDS_Edge>& edges) {
  double longest = 0;
  for (const TopoDS_Edge& edge : edges) longest = std::max(longest, MeasureLength(edge).amount);
  return longest;
}

// Short edges, with those between them and a corner that only pieces had; and the faces around, which meet anew then.
KernelResult TakeOut(const TopoDS_Shape& solid, std::vector<TopoDS_Edge> edges, const std::vector<gp_Pnt>& corners,
                     double within, std::vector<TopoDS_Face>& around) {
  const double longest = LongestOf(edges);
  const FaceGraph graph(solid);
  for (const TopoDS_Vertex& vertex : LoneCorners(graph, corners, within))
    for (const int link : graph.LinksAt(vertex))
      if (MeasureLength(graph.Edge(link)).amount <= longest) edges.push_back(graph.Edge(link));
  std::set<int> faces;
  for (const TopoDS_Edge& edge : edges)
    for (const TopoDS_Vertex& end : EachPart<TopoDS_Vertex>(edge)) faces.merge(graph.FacesAt(end));
  faces.erase(-1);
  const KernelResult result = WithoutShortEdges(solid, edges);
  for (const int face : faces)
    for (const TopoDS_Face& image : ImagesOf(std::vector{graph.Face(face)}, *result.history)) around.push_back(image);
  return result;
}

// Some were the rest of an edge that is whole again.
std::vector<TopoDS_Edge> StillShort(const std::vector<TopoDS_Edge>& shortEdges, const BRepTools_History& history) {
  std::vector<TopoDS_Edge> edges = ImagesOf(shortEdges, history);
  std::erase_if(edges, [longest = 2 * LongestOf(shortEdges)](const TopoDS_Edge& edge) {
    return MeasureLength(edge).amount > longest;
  });
  return edges;
}

// The rounds of a corner and the faces beside it met in one point. Where they now miss it by a little, edges as short
// as that have come between them.
KernelResult WithWholeCorners(const TopoDS_Shape& before, const KernelResult& changed, double room) {
  const TopTools_MapOfShape known = OldCells(before, TopAbs_EDGE, *changed.history);
  std::vector<TopoDS_Edge> between;
  for (const TopoDS_Shape& each : CellListOf(changed.shape, TopAbs_EDGE))
    if (const TopoDS_Edge& edge = TopoDS::Edge(each);
        !known.Contains(edge) && !BRep_Tool::Degenerated(edge) && MeasureLength(edge).amount <= room)
      between.push_back(edge);
  if (between.empty()) return changed;
  KernelResult whole = changed;
  whole.Then(WithoutShortEdges(changed.shape, between));
  return ChangeIsSound(before, whole.shape) ? whole : changed;
}

KernelResult PutSoundlyUnder(const TopoDS_Shape& solid, const std::vector<SurfaceChange>& changes, double gap) {
  const KernelResult result = PutUnder(solid, changes, gap);
  if (!BRepCheck_Analyzer(result.shape).IsValid()) throw KernelFailure("The new surfaces lie too far off.");
  return result;
}

// Where rounds touch other faces they go on touching them: there, points go along with the middle.
SurfaceChange WithItsMiddle(SurfaceChange change) {
  const Sheet old(BRep_Tool::Surface(change.face)), next(change.surface);
  const gp_Pnt on = InnerPoint(change.face);
  const gp_Pnt2d inside = next.FootOf(on, {}).parameter;
  if (old.Type() == next.Type() && old.Type() != GeomAbs_Cone && TubeAt(old, on).radius > 0)
    change.carry = [old, next, inside](const gp_Pnt& point) {
      const gp_Pnt from = TubeAt(old, point).centre, to = TubeAt(next, from).centre;
      return next.FootOf(point.Translated(gp_Vec(from, to)), inside).point;
    };
  return change;
}

// The new surfaces meet exactly where they can; else by as much as before; else the edges stay, as they do in solids
// whose faces run into each other somewhere: no face may go, or come in two.
KernelResult Replace(const TopoDS_Shape& solid, const std::vector<SurfaceChange>& changes, double gap) {
  std::vector<SurfaceChange> all = WithNeighbours(solid, changes);
  std::ranges::transform(all, all.begin(), WithItsMiddle);
  for (const bool closesGaps : {true, false}) try {
      const KernelResult result = ReplaceSurfaces(solid, all, closesGaps, true);
      if (ChangeIsSound(solid, result.shape)) return WithWholeCorners(solid, result, 2 * gap);
    } catch (const KernelFailure&) {
    }
  return PutSoundlyUnder(solid, changes, gap);
}

// Describes free forms as what they are; pieces of one face get the surface that they are to have. False when there are
// none, and when the solid does not bear it.
bool Simplify(KernelResult& result, const std::vector<FaceRenewal>& renewals, const PieceTolerance& within) {
  std::vector<SurfaceChange> changes;
  for (const FaceRenewal& renewal : renewals)
    for (SurfaceChange change : SimpleSurfacesOf(renewal.pieces, [](auto&) { return LengthTolerance; })) {
      if (renewal.pieces.size() > 1) change.surface = renewal.surface;
      changes.push_back(change);
    }
  if (changes.empty()) return false;
  const auto simple = OrNone([&] { return std::optional(PutSoundlyUnder(result.shape, changes, within.distance)); });
  if (simple) result.Then(*simple);
  return simple.has_value();
}

// Where faces lie apart at their edges, nobody can tell exactly what they enclose: this is how much it may be off.
double VolumeInGaps(const TopoDS_Shape& solid) {
  double volume = 0;
  for (const TopoDS_Shape& each : CellListOf(solid, TopAbs_EDGE)) {
    const TopoDS_Edge& edge = TopoDS::Edge(each);
    const double tolerance = BRep_Tool::Tolerance(edge);
    if (tolerance < LengthTolerance / 10 || BRep_Tool::Degenerated(edge)) continue;
    const double length = MeasureLength(edge).amount, away = MiddlePoint(edge).XYZ().Modulus() + length / 2;
    volume += 2 * tolerance * length * away / 3;
  }
  return volume;
}

// A face that moved takes or leaves no more than what lies between its old place and the new one.
void Judge(const TopoDS_Shape& before, const TopoDS_Shape& after, const std::vector<FaceRenewal>& renewals) {
  KernelFailure refusal("The clean solid would not be sound.");
  double allowed = VolumeInGaps(before) + VolumeInGaps(after);
  for (const FaceRenewal& renewal : renewals)
    for (const TopoDS_Face& piece : renewal.pieces) {
      const double way = DistanceFrom(piece, renewal.surface);
      allowed += way * MeasureArea(piece).amount;
      if (renewal.pieces.size() > 1 || way > SAME_PLACE) refusal.culprits.push_back(piece);
    }
  // Rough corners that were there already may stay.
  if (!BRepCheck_Analyzer(after).IsValid() && (!ChangeIsSound(before, after) || BRepCheck_Analyzer(before).IsValid()))
    throw refusal;
  const double volume = std::abs(MeasureVolume(before).amount);
  if (std::abs(VolumeGained(FacesExchanged(before, after))) > allowed + 1e-6 * volume)
    throw KernelFailure("The clean solid would have another volume.", refusal.culprits);
}

// Where pieces lay apart, their face may miss its neighbours. It meets them exactly where it can.
void CloseGaps(KernelResult& result, const std::vector<FaceRenewal>& renewals, double gap) {
  std::vector<SurfaceChange> changes;
  for (const FaceRenewal& renewal : renewals) {
    const std::vector<TopoDS_Face> faces = ImagesOf(renewal.pieces, *result.history);
    if (renewal.pieces.size() == 1 || renewal.pieces.front().IsSame(faces.front())) continue;
    for (const TopoDS_Face& face : faces)
      if (ReachOf(face) > LengthTolerance) changes.push_back({face, BRep_Tool::Surface(face)});
  }
  if (changes.empty()) return;
  try {
    const KernelResult closed = ReplaceSurfaces(result.shape, WithNeighbours(result.shape, changes), true, true);
    if (ChangeIsSound(result.shape, closed.shape)) result.Then(WithWholeCorners(result.shape, closed, 2 * gap));
  } catch (const KernelFailure&) {
  }
}

KernelResult Renew(const TopoDS_Shape& solid, const std::vector<FaceRenewal>& renewals, const PieceTolerance& within,
                   double gap, const std::vector<TopoDS_Edge>& shortEdges, std::vector<TopoDS_Face>& left) {
  KernelResult result{solid};
  const auto isRight = [](const FaceRenewal& renewal) {
    return renewal.pieces.size() == 1 && DistanceFrom(renewal.pieces.front(), renewal.surface) <= SAME_PLACE;
  };
  if (shortEdges.empty() && std::ranges::all_of(renewals, isRight)) return result;

  const bool hadFreeForms = Simplify(result, renewals, within);
  std::vector<FaceRenewal> next = renewals;
  for (FaceRenewal& renewal : next) renewal.pieces = ImagesOf(renewal.pieces, *result.history);

  const std::vector<gp_Pnt> corners = shortEdges.empty() ? std::vector<gp_Pnt>() : CornersOf(result.shape, next);
  std::vector<TopoDS_Face> apart;
  result.Then(JoinPieces(result.shape, next, within.distance, apart));
  std::vector<TopoDS_Face> around;
  if (const auto edges = StillShort(shortEdges, *result.history); !edges.empty())
    result.Then(TakeOut(result.shape, edges, corners, within.distance, around));
  std::vector<SurfaceChange> changes;
  for (const FaceRenewal& renewal : renewals) {
    const std::vector<TopoDS_Face> faces = ImagesOf(renewal.pieces, *result.history);
    const double nearEnough = faces.size() > 1 ? LengthTolerance : SAME_PLACE;  // what stays in pieces is right
    for (const TopoDS_Face& face : faces) {
      const bool meetsAnew = HasCell(around, face);
      if (hadFreeForms || meetsAnew || DistanceFrom(face, renewal.surface) > nearEnough)
        changes.push_back({face, renewal.surface});
    }
  }
  if (!changes.empty()) {
    result.Then(Replace(result.shape, changes, gap));
    result.Then(WithoutLoneCorners(result.shape, solid, within.distance));
  }
  CloseGaps(result, renewals, gap);
  Judge(solid, result.shape, renewals);
  left.clear();
  const auto isApart = [&](const TopoDS_Face& piece) { return HasCell(apart, piece); };
  for (size_t i = 0; i < renewals.size(); i++)
    if (std::ranges::any_of(next[i].pieces, isApart))
      std::ranges::copy(ImagesOf(renewals[i].pieces, *result.history), std::back_inserter(left));
  return result;
}

// Balls in pieces with their poles off their borders, if there are any to turn.
std::optional<std::vector<FaceRenewal>> WithPolesOffBorders(const TopoDS_Shape& solid,
                                                            const std::vector<FaceRenewal>& renewals) {
  const FaceGraph graph(solid);
  std::vector<FaceRenewal> turned = renewals;
  bool hasTurned = false;
  for (FaceRenewal& renewal : turned) {
    const auto ball = Handle(Geom_SphericalSurface)::DownCast(renewal.surface);
    if (ball.IsNull() || renewal.pieces.size() < 2) continue;
    const auto pole = PoleAmidBorders(graph, renewal.pieces, ball->Sphere());
    if (!pole || pole->IsParallel(ball->Axis().Direction(), SAME_PLACE)) continue;
    renewal.surface = new Geom_SphericalSurface(gp_Ax3(ball->Location(), *pole), ball->Radius());
    hasTurned = true;
  }
  return hasTurned ? std::optional(turned) : std::nullopt;
}

}  // namespace

KernelResult RenewFaces(const TopoDS_Shape& solid, const std::vector<FaceRenewal>& renewals,
                        const PieceTolerance& within, double gap, const std::vector<TopoDS_Edge>& shortEdges,
                        std::vector<TopoDS_Face>& left) {
  const auto tried = [&](const std::vector<FaceRenewal>& faces, std::vector<TopoDS_Face>& rest) {
    return OrNone([&] { return std::optional(Renew(solid, faces, within, gap, shortEdges, rest)); });
  };
  std::optional<KernelResult> all = tried(renewals, left);
  if (all && left.empty()) return *all;
  // The round end of a pin may have its poles on its border, where the kernel joins and moves faces by luck.
  if (const auto turned = WithPolesOffBorders(solid, renewals)) {
    std::vector<TopoDS_Face> rest;
    const std::optional<KernelResult> other = tried(*turned, rest);
    if (other && (!all || rest.size() < left.size())) all = other, left = rest;
  }
  if (all) return *all;
  // Faces that lie near enough may stay as they are: perhaps one of them is what the kernel does not cope with.
  std::vector<FaceRenewal> needed;
  for (const FaceRenewal& renewal : renewals)
    if (renewal.pieces.size() > 1 || DistanceFrom(renewal.pieces.front(), renewal.surface) > gap)
      needed.push_back(renewal);
  return Renew(solid, needed, within, gap, shortEdges, left);
}

}  // namespace kernel
