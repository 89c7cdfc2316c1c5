/*
 * Offsets an open or closed skin by splitting the parallel of each face and keeping the right
 * pieces. For one face, ParallelPieces collects the lengthened parallels of the faces around it,
 * and planes that end their effect, as cutters. Below splits the face's parallel with them and
 * keeps what lies at the full depth under the skin or fills the gap at a concave edge.
 * SkinBetweenParallels turns the skin so that the wanted side is below, then sews and simplifies
 * the pieces. The history has to be carried through these steps, since the last check uses it to
 * find which faces still meet.
 */
#include "ParallelSkinKernel.h"

#include <BRepAlgoAPI_Splitter.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>

#include "Cells.h"
#include "CompoundKernel.h"
#include "FaceRange.h"
#include "GuardedKernel.h"
#include "OrNoneKernel.h"
#include "ParallelFaces.h"
#include "Patience.h"
#include "SewKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SimplifyKernel.h"
#include "SolidLocator.h"
#include "VainWork.h"

inline namespace kernel {

namespace {

// Also bounds how far the direction to the skin may lean from its normal.
constexpr double SAME = 1e-3;  // of the distance

// A parallel as a cutter: what meets its surface beyond the borders ends there, too. At smooth borders others go on,
// and `face`, from which it comes, tells where these are.
TopoDS_Face LengthenedAsCutter(const TopoDS_Face& parallel, const FaceGraph& graph, int face, double reach) {
  const BRepAdaptor_Surface surface(parallel, false);
  const FaceRange range(parallel);
  const FaceRange own(graph.Face(face));
  double before[2] = {reach, reach}, after[2] = {reach, reach};  // along u and v
  // A smooth border is matched to a side of the parameter range by the middle of its image on the
  // original face; on that side the cutter does not grow.
  for (const auto [link, next] : graph.Around(face)) {
    if (next < 0 || KindOfEdge(graph, link) != EdgeKind::Smooth) continue;
    const gp_Pnt2d middle = ImageOn(graph.Face(face), graph.Edge(link)).Middle();
    const auto isAt = [](double one, double other) { return std::abs(one - other) < 1e-6; };
    if (isAt(middle.X(), own.u1)) before[0] = 0;
    if (isAt(middle.X(), own.u2)) after[0] = 0;
    if (isAt(middle.Y(), own.v1)) before[1] = 0;
    if (isAt(middle.Y(), own.v2)) after[1] = 0;
  }
  const auto limit = [&](int way, double most) {  // in all
    // The span may reach `most` but not overlap itself. A quarter cylinder spans pi/2, so each
    // side gets at most (2 pi - pi/2) / 2 = 3/4 pi.
    const double room = std::max(0., most - (way == 0 ? range.u2 - range.u1 : range.v2 - range.v1)) / 2;
    before[way] = std::min(before[way], room), after[way] = std::min(after[way], room);
  };
  switch (surface.GetType()) {
    case GeomAbs_Plane:
      break;
    case GeomAbs_Cone: {
      const gp_Cone cone = surface.Cone();
      // The v at which the radius becomes zero. With radius 10 and a half angle of 30 degrees it
      // is -20; a face from v = 0 to 5 may then grow by 20 downwards, as beyond the tip the other
      // half of the cone begins.
      const double tip = -cone.RefRadius() / std::sin(cone.SemiAngle());
      if (range.v1 + range.v2 > 2 * tip)
        before[1] = std::min(before[1], range.v1 - tip);
      else
        after[1] = std::min(after[1], tip - range.v2);
      [[fallthrough]];
    }
    case GeomAbs_Cylinder:
      limit(0, 2 * M_PI);
      break;
    case GeomAbs_Torus:
      limit(0, 2 * M_PI), limit(1, 2 * M_PI);
      break;
    case GeomAbs_Sphere:
      limit(0, 2 * M_PI);
      before[1] = std::min(before[1], range.v1 + M_PI / 2), after[1] = std::min(after[1], M_PI / 2 - range.v2);
      break;
    default:
      return parallel;
  }
  // The new face fills the whole rectangle of parameters, so the parallel's own outline, holes
  // included, is gone; it serves for cutting alone.
  return BRepBuilderAPI_MakeFace(BRep_Tool::Surface(parallel), range.u1 - before[0], range.u2 + after[0],
                                 range.v1 - before[1], range.v2 + after[1], LengthTolerance)
      .Face();
}

// Beyond the edges in which parallels meet, they lie farther off, and behind others nearer.
bool LiesBelow(const TopoDS_Face& piece, const DepthGauge& skin, double depth) {
  constexpr int STEPS = 9;
  const auto isBelow = [&](const gp_Pnt& place) {
    // The nearest place of the skin has to be one depth away and straight above. For depth 2 the
    // distance must be within 0.002 of 2, and the part along the normal more than 1.998, so a foot
    // on an edge seen at a slant does not count.
    const DepthGauge::Foot foot = skin.Nearest(place, 2 * depth);
    if (foot.face.IsNull() || std::abs(foot.distance - depth) > SAME * depth) return false;
    return gp_Vec(place, foot.point).Dot(OutwardNormal(foot.face, foot.point)) > (1 - SAME) * depth;
  };
  if (isBelow(InnerPoint(piece))) return true;
  // One good point is enough, as a piece may lie below the skin only in part. The grid covers the
  // whole parameter range, so points outside the piece are skipped.
  return std::ranges::any_of(FaceRange(piece).Spread(STEPS), [&](const gp_Pnt2d& at) {
    return LocateInFace(piece, at) < 0 && isBelow(PointAt(piece, at));
  });
}

// Whether faces that were neighbours still are.
bool HangsTogether(const FaceGraph& skin, const KernelResult& parallel) {
  const FaceGraph graph(parallel.shape);
  const auto meet = [&](int one, int other) {
    const std::vector<TopoDS_Face> beside = ImagesOf(std::vector{skin.Face(other)}, *parallel.history);
    for (const TopoDS_Face& image : ImagesOf(std::vector{skin.Face(one)}, *parallel.history))
      if (const int face = graph.FindFace(image); face >= 0)
        for (const int next : graph.NeighboursOf(face))
          if (next >= 0 && HasCell(beside, graph.Face(next))) return true;
    return false;
  };
  // A face that left no piece has no images, so its links fail as well. Links without a second
  // face are free borders and need nothing.
  return std::ranges::all_of(
      skin.Links(), [&](const FaceGraph::Link& link) { return link.second < 0 || meet(link.first, link.second); });
}

// Parallels to the faces of a skin, each cut by those that it may end at.
class ParallelPieces {
 public:
  ParallelPieces(const TopoDS_Shape& skin, double depth)
      : _Depth(depth),
        _Faces(skin, {}, depth),
        _Skin(_Faces.Walls()),
        _Reach(std::sqrt(BoxOf(skin).SquareExtent()) + depth) {}

  const FaceGraph& Skin() const { return _Faces.Solid(); }
  std::vector<TopoDS_Face> Below(int face) const;

 private:
  std::vector<TopoDS_Shape> CuttersOf(int face) const;
  std::vector<TopoDS_Shape> EndsOf(int link, int face) const;
  std::vector<gp_Pnt> PlacesBeyond(int face) const;
  static TopoDS_Shape Cut(const TopoDS_Shape& parallel, const std::vector<TopoDS_Shape>& cutters);

  const double _Depth;
  const ParallelFaces _Faces;
  // Made from the walls of _Faces, so it has to be declared after it.
  const DepthGauge _Skin;
  // The diagonal of the box around the skin plus the depth: 52 for a flat skin of 30 by 40 at
  // depth 2. LengthenedAsCutter also takes it for angles, and limits it there.
  const double _Reach;
};

std::vector<TopoDS_Face> ParallelPieces::Below(int face) const {
  std::vector<TopoDS_Face> below;
  const std::vector<TopoDS_Shape> cutters = CuttersOf(face);
  const std::vector<gp_Pnt> beyond = PlacesBeyond(face);
  // Pieces in the gap at a concave edge are farther from the skin than the depth, so LiesBelow
  // rejects them. The places are computed on tangent planes, which curved parallels leave, hence
  // the projection.
  const auto closesGap = [&](const TopoDS_Face& piece) {
    return std::ranges::any_of(
        beyond, [&](const gp_Pnt& place) { return LocateInFace(piece, ProjectOnSurface(piece, place).parameter) < 0; });
  };
  for (const TopoDS_Shape& parallel : _Faces.Of(face))
    for (const TopoDS_Face& piece : EachFace(Cut(parallel, cutters)))
      if (LiesBelow(piece, _Skin, _Depth) || closesGap(piece)) below.push_back(piece);
  return below;
}

// Half way from where a parallel would end alone to where it meets the one beside it.
std::vector<gp_Pnt> ParallelPieces::PlacesBeyond(int face) const {
  std::vector<gp_Pnt> places;
  for (const auto [link, next] : Skin().Around(face)) {
    if (next < 0 || KindOfEdge(Skin(), link) != EdgeKind::Concave) continue;
    const TopoDS_Edge edge = Skin().EdgeOn(link, face);
    // Several places, because cutters may divide the strip along the edge; a piece is kept when it
    // holds one of them.
    for (const double share : {0.02, 0.25, 0.5, 0.75, 0.98}) {
      const double at = ParameterAt(edge, share);
      const gp_Vec normal = OutwardNormal(Skin().Face(face), ParameterOn(Skin().Face(face), edge, at));
      const gp_Vec out = gp_Vec(TangentAt(edge, at)).Crossed(normal);
      // With a bend of 90 degrees and depth 2 the parallels meet 2 beyond the edge. The place is
      // then 1 out and 2 down, at a distance of 2.24 from the edge.
      const double gap = _Depth * std::tan(std::abs(BendAt(Skin(), link, share)) / 2);
      places.push_back(BRepAdaptor_Curve(edge).Value(at).Translated(normal * -_Depth + out * (gap / 2)));
    }
  }
  return places;
}

// Smooth neighbours end at their common border already.
std::vector<TopoDS_Shape> ParallelPieces::CuttersOf(int face) const {
  // The face itself is in `smooth`, so that its own parallel never cuts it. A neighbour that is
  // smooth across one edge is left out even if another common edge is sharp.
  std::set<int> smooth{face}, touching;
  std::vector<TopoDS_Shape> cutters;
  for (const auto [link, next] : Skin().Around(face)) {
    const EdgeKind kind = next < 0 ? EdgeKind::Smooth : KindOfEdge(Skin(), link);
    if (next >= 0 && kind == EdgeKind::Smooth) smooth.insert(next);
    if (kind != EdgeKind::Smooth)
      for (const TopoDS_Shape& end : EndsOf(link, face)) cutters.push_back(end);
    // Faces that share just a corner with this one cut it, too.
    for (const TopoDS_Vertex& end : EachPart<TopoDS_Vertex>(Skin().Edge(link))) touching.merge(Skin().FacesAt(end));
  }
  for (const int other : touching)
    if (!smooth.contains(other))
      for (const TopoDS_Shape& parallel : _Faces.Of(other))
        cutters.push_back(LengthenedAsCutter(TopoDS::Face(parallel), Skin(), other, _Reach));
  return cutters;
}

// What one parallel takes off another or adds to it is as long as their common edge, even where the face goes on beside
// that. Only in corners both sides reach on.
std::vector<TopoDS_Shape> ParallelPieces::EndsOf(int link, int face) const {
  std::vector<TopoDS_Shape> ends;
  const auto opens = [&](int each) {
    return Skin().Links()[each].second >= 0 && KindOfEdge(Skin(), each) == EdgeKind::Concave;
  };
  const TopoDS_Edge edge = TopoDS::Edge(Skin().Edge(link).Oriented(TopAbs_FORWARD));
  for (const bool isLast : {false, true}) {
    const gp_Pnt end = PointAt(edge, isLast);
    // Points out of the edge at either end. The plane is needed only if another border of the face
    // goes on past it: after an edge from x = 0 to 10, one from there to (20, 5) has its tenth at
    // x = 11 and does, while one straight up to (10, 5) does not.
    const gp_Vec on = gp_Vec(TangentAt(edge, ParameterAt(edge, isLast))) * (isLast ? 1 : -1);
    const bool goesOn = std::ranges::any_of(Skin().LinksOf(face), [&](int other) {
      // Between two concave edges no plane may come, as the gap in their corner is filled from
      // both sides.
      if (other == link || (opens(link) && opens(other))) return false;
      const TopoDS_Edge& next = Skin().Edge(other);
      for (const double share : {0., 1.})
        if (PointAt(next, share).Distance(end) < LengthTolerance)
          return gp_Vec(end, PointAt(next, std::abs(share - 0.1))).Dot(on) > LengthTolerance;
      return false;
    });
    if (goesOn) ends.push_back(BRepBuilderAPI_MakeFace(gp_Pln(end, on), -_Reach, _Reach, -_Reach, _Reach).Face());
  }
  return ends;
}

TopoDS_Shape ParallelPieces::Cut(const TopoDS_Shape& parallel, const std::vector<TopoDS_Shape>& cutters) {
  constexpr double MostWork = 2;  // free forms that lie almost on each other take many times as long
  if (cutters.empty()) return parallel;
  BRepAlgoAPI_Splitter splitter;
  splitter.SetArguments(ListOf({parallel}));
  splitter.SetTools(ListOf(cutters));
  // _Faces keeps the parallels and hands them out again for other faces, so they must stay
  // unchanged.
  splitter.SetNonDestructive(true);
  BuildInTime(splitter, MostWork);
  if (!splitter.IsDone()) throw KernelFailure("The surfaces around the change cannot be intersected.");
  return splitter.Shape();
}

}  // namespace

KernelResult SkinBetweenParallels(const TopoDS_Shape& skin, double distance) {
  constexpr double InVain = 2;
  VainWork time("SkinBetweenParallels", InVain);
  const KernelFailure refusal("the skin cannot be offset that far", {skin});
  return Guarded(refusal.reason, refusal.culprits, [&] {
    // For a distance of 3 the skin is reversed and the depth is 3; the pieces are turned back
    // below.
    const ParallelPieces parallels(distance > 0 ? skin.Reversed() : skin, std::abs(distance));  // they lie below faces
    KernelResult result;
    std::vector<TopoDS_Shape> pieces;
    for (int face = 0; face < parallels.Skin().NbFaces(); face++)
      for (const TopoDS_Shape& piece : parallels.Below(face)) {
        pieces.push_back(distance > 0 ? piece.Reversed() : piece);
        result.history->AddModified(parallels.Skin().Face(face), piece);
      }
    if (pieces.empty()) throw refusal;
    result.shape = CompoundOf(pieces);
    // Until here each piece has edges of its own; neighbours share one only once they are sewn,
    // which HangsTogether relies on.
    result.Then(Sew(pieces));
    // Simplifying is optional: without it the sewn skin is the result.
    OrNone([&] { return result.Then(Simplify(result.shape)), true; });
    if (!HangsTogether(parallels.Skin(), result)) throw refusal;
    time.Succeeds();
    return result;
  });
}

}  // namespace kernel
