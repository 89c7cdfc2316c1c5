#include "RenewKernel.h"

#include <BRepCheck_Analyzer.hxx>
#include <ElCLib.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS_Iterator.hxx>

#include "Cells.h"
#include "ExactFormsKernel.h"
#include "FaceGraph.h"
#include "GuardedKernel.h"
#include "JoinPiecesKernel.h"
#include "KernelBasics.h"
#include "OutcomeKernel.h"
#include "ReintersectKernel.h"
#include "ShapeQueriesKernel.h"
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
    for (const int link : graph.LinksOf(graph.FindFace(change.face))) {
      const int other = graph.Across(link, graph.FindFace(change.face));
      if (other < 0 || surfaces.contains(other) || KindOfEdge(graph, link) != EdgeKind::Smooth) continue;
      surfaces[other] = BRep_Tool::Surface(graph.Face(other));
      all.push_back({graph.Face(other), surfaces[other]});
    }
  return all;
}

// Short edges, with those between them and a corner that only pieces had; and the faces around, which meet anew then.
KernelResult TakeOut(const TopoDS_Shape& solid, std::vector<TopoDS_Edge> edges, const std::vector<gp_Pnt>& corners,
                     const PieceTolerance& within, std::vector<TopoDS_Face>& around) {
  double longest = 0;
  for (const TopoDS_Edge& edge : edges) longest = std::max(longest, MeasureLength(edge).amount);
  const FaceGraph graph(solid);
  for (const TopoDS_Vertex& vertex : LoneCorners(graph, solid, corners, within))
    for (const int link : graph.LinksAt(vertex))
      if (MeasureLength(graph.Links()[link].edge).amount <= longest) edges.push_back(graph.Links()[link].edge);
  std::set<int> faces;
  for (const TopoDS_Edge& edge : edges)
    for (TopoDS_Iterator end(edge); end.More(); end.Next())
      for (const int link : graph.LinksAt(TopoDS::Vertex(end.Value())))
        faces.insert({graph.Links()[link].first, graph.Links()[link].second});
  faces.erase(-1);
  const KernelResult result = WithoutShortEdges(solid, edges);
  for (const int face : faces)
    for (const TopoDS_Face& image : ImagesOf(std::vector{graph.Face(face)}, *result.history)) around.push_back(image);
  return result;
}

// The rounds of a corner and the faces beside it met in one point. Where they now miss it by a little, edges as short
// as that have come between them.
KernelResult WithWholeCorners(const TopoDS_Shape& before, const KernelResult& changed, double room) {
  TopTools_IndexedMapOfShape old, now;
  TopExp::MapShapes(before, TopAbs_EDGE, old);
  TopExp::MapShapes(changed.shape, TopAbs_EDGE, now);
  TopTools_MapOfShape known;
  for (int i = 1; i <= old.Extent(); i++) {
    known.Add(old(i));
    for (const TopoDS_Shape& image : changed.history->Modified(old(i))) known.Add(image);
  }
  std::vector<TopoDS_Edge> between;
  for (int i = 1; i <= now.Extent(); i++)
    if (const TopoDS_Edge& edge = TopoDS::Edge(now(i));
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

// The point that a round surface keeps its distance from: on its axis, its centre, or within its tube. Nothing for
// others.
std::optional<gp_Pnt> MiddleNear(const GeomAdaptor_Surface& round, const gp_Pnt& point) {
  switch (round.GetType()) {
    case GeomAbs_Cylinder:
      return ElCLib::Value(ElCLib::Parameter(gp_Lin(round.Cylinder().Axis()), point), gp_Lin(round.Cylinder().Axis()));
    case GeomAbs_Sphere:
      return round.Sphere().Location();
    case GeomAbs_Torus: {
      const gp_Circ around(round.Torus().Position().Ax2(), round.Torus().MajorRadius());
      return ElCLib::Value(ElCLib::Parameter(around, point), around);
    }
    default:
      return {};
  }
}

// Where rounds touch other faces they go on touching them: there, points go along with the middle.
SurfaceChange WithItsMiddle(SurfaceChange change) {
  const GeomAdaptor_Surface old(BRep_Tool::Surface(change.face));
  const Sheet next(change.surface);
  const gp_Pnt2d inside = next.FootOf(PointAt(change.face, InnerParameter(change.face)), {}).parameter;
  if (old.GetType() == next.Type() && MiddleNear(old, {}))
    change.carry = [old, next, inside](const gp_Pnt& point) {
      const gp_Pnt from = *MiddleNear(old, point), to = *MiddleNear(next.Adaptor(), from);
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
  try {
    result.Then(PutSoundlyUnder(result.shape, changes, within.distance));
    return true;
  } catch (const KernelFailure&) {
    return false;
  }
}

// Where faces lie apart at their edges, nobody can tell exactly what they enclose: this is how much it may be off.
double VolumeInGaps(const TopoDS_Shape& solid) {
  const TopTools_IndexedMapOfShape edges = CellsIn(solid, TopAbs_EDGE);
  double volume = 0;
  for (int i = 1; i <= edges.Extent(); i++) {
    const TopoDS_Edge& edge = TopoDS::Edge(edges(i));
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
  if (!ChangeIsSound(before, after) && !BRepCheck_Analyzer(after).IsValid()) throw refusal;
  const double volume = std::abs(MeasureVolume(before).amount);
  if (std::abs(VolumeGained(FacesExchanged(before, after))) > allowed + 1e-6 * volume)
    throw KernelFailure("The clean solid would have another volume.", refusal.culprits);
}

double ReachOf(const TopoDS_Face& face) {
  double farthest = 0;
  for (TopExp_Explorer it(face, TopAbs_EDGE); it.More(); it.Next())
    farthest = std::max(farthest, BRep_Tool::Tolerance(TopoDS::Edge(it.Current())));
  return farthest;
}

// Where pieces lay apart, their face may miss its neighbours. It meets them exactly where it can.
void CloseGaps(KernelResult& result, const std::vector<FaceRenewal>& renewals) {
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
    if (ChangeIsSound(result.shape, closed.shape)) result.Then(closed);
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
  if (const auto edges = ImagesOf(shortEdges, *result.history); !edges.empty())
    result.Then(TakeOut(result.shape, edges, corners, within, around));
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
  CloseGaps(result, renewals);
  Judge(solid, result.shape, renewals);
  left.clear();
  const auto isApart = [&](const TopoDS_Face& piece) { return HasCell(apart, piece); };
  for (size_t i = 0; i < renewals.size(); i++)
    if (std::ranges::any_of(next[i].pieces, isApart))
      std::ranges::copy(ImagesOf(renewals[i].pieces, *result.history), std::back_inserter(left));
  return result;
}

}  // namespace

KernelResult RenewFaces(const TopoDS_Shape& solid, const std::vector<FaceRenewal>& renewals,
                        const PieceTolerance& within, double gap, const std::vector<TopoDS_Edge>& shortEdges,
                        std::vector<TopoDS_Face>& left) {
  try {
    return Renew(solid, renewals, within, gap, shortEdges, left);
  } catch (const KernelFailure&) {
  } catch (const Standard_Failure& failure) {
    Heed(failure);
  }
  // Faces that lie near enough may stay as they are: perhaps one of them is what the kernel does not cope with.
  std::vector<FaceRenewal> needed;
  for (const FaceRenewal& renewal : renewals)
    if (renewal.pieces.size() > 1 || DistanceFrom(renewal.pieces.front(), renewal.surface) > gap)
      needed.push_back(renewal);
  return Renew(solid, needed, within, gap, shortEdges, left);
}

}  // namespace kernel
