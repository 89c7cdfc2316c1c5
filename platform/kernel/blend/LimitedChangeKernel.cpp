/*
 * Confines a change to a part of a solid. ChangeUpTo splits the changed solid and the untouched
 * one at the same skin, takes the changing side from one and the still side from the other, and
 * joins them with a merged history. FilletUpTo makes the whole fillet first and then has
 * ChangeUpTo cut it back at the faces that it passes. ChamferUpToEnds works on the volume instead:
 * it bevels the smooth chain, cuts the difference apart at the ends, and applies the pieces on its
 * own edges to the solid. Histories are chained step by step along with the shapes.
 */
#include "LimitedChangeKernel.h"

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepExtrema_DistShapeShape.hxx>
#include <gp_Ax1.hxx>
#include <gp_Pln.hxx>

#include "Cells.h"
#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "ExtendKernel.h"
#include "OutcomeKernel.h"
#include "RibbonGroups.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// A side of a solid, with the history from an earlier one.
KernelResult SideOf(const KernelResult& now, const ChangeLimit& limit, KeptSide side) {
  const SplitOutcome split = SplitByBlades(now.shape, {{limit.skin, side}});
  // Both lists are empty where the skin has not parted the solid, and there would be no side to
  // take from it.
  if (split.sides[0].first.empty() && split.sides[0].second.empty())
    throw KernelFailure("the skin that limits the change does not go right through the solid", {limit.skin});
  // A fresh result takes up both histories in turn, as the untouched solid is split again for each
  // limit and its own result has to stay as it is.
  KernelResult result;
  result.Then(now);
  result.Then(split.result);
  return result;
}

// Where cells of the inputs are after both ways have led to the same outcome.
KernelResult Together(const TopoDS_Shape& inputs, const KernelResult& one, const KernelResult& other) {
  // Both ways have been through the same join before, so the shape of one stands for both.
  KernelResult result{one.shape};
  const TopTools_IndexedMapOfShape there = CellsIn(result.shape);
  for (const TopAbs_ShapeEnum kind : {TopAbs_FACE, TopAbs_EDGE, TopAbs_VERTEX})
    for (const TopoDS_Shape& cell : CellListOf(inputs, kind)) {
      std::vector<TopoDS_Shape> images;
      for (const KernelResult* way : {&one, &other})
        for (const TopoDS_Shape& image : ImagesOf(std::vector{cell}, *way->history))
          if (there.Contains(image) && !HasCell(images, image)) images.push_back(image);
      // A cell counts as removed only if neither way leads to something in the outcome: what one
      // side has lost may live on at the other.
      if (images.empty()) result.history->Remove(cell);
      // An unchanged cell needs no entry. A face that the skin cuts has images from both ways, one
      // for its changed part and one for its still part, and gets an entry for each.
      if (images.size() == 1 && images[0].IsSame(cell)) continue;
      for (const TopoDS_Shape& image : images) result.history->AddModified(cell, image);
      for (const KernelResult* way : {&one, &other})
        for (const TopoDS_Shape& grown : way->history->Generated(cell))
          if (there.Contains(grown)) result.history->AddGenerated(cell, grown);
    }
  return result;
}

}  // namespace

KernelResult ChangeUpTo(const TopoDS_Shape& solid, const KernelResult& changed,
                        const std::vector<ChangeLimit>& limits) {
  const KernelResult same{solid};
  // The history has to answer for cells of the old solid and of the changed one, so Together is
  // asked about both.
  const TopoDS_Shape both = CompoundOf(std::vector<TopoDS_Shape>{solid, changed.shape});
  KernelResult result = changed;
  for (const ChangeLimit& limit : limits) {
    const KeptSide still = limit.changing == KeptSide::First ? KeptSide::Second : KeptSide::First;
    // The changing side comes from the latest result, the still one from the old solid again. So
    // each limit narrows the change: where x > 0 may change by the first and y > 0 by the second,
    // a place at x = 1, y = -1 is put back by the second.
    KernelResult changing = SideOf(result, limit, limit.changing), rest = SideOf(same, limit, still);
    std::vector<TopoDS_Shape> pieces;
    for (const TopoDS_Shape& side : {changing.shape, rest.shape})
      for (const TopoDS_Shape& piece : EachSolid(side)) pieces.push_back(piece);
    const KernelResult joined = Join(pieces);
    // Both ways take up the same join, so that their histories end at cells of one shape, which
    // Together relies on.
    changing.Then(joined), rest.Then(joined);
    result = Together(both, changing, rest);
    if (OnlySolidOf(result.shape).IsNull()) throw KernelFailure("the change does not end at the skin", {limit.skin});
  }
  return result;
}

// --- Fillets ----------------------------------------------------------------------------------------------------

// How far a point lies on the side of a face that its normal points to, also beyond its border.
static double HeightOver(const TopoDS_Face& face, const gp_Pnt& point) {
  const gp_Pnt foot = PointAt(face, ProjectOnSurface(face, point).parameter);
  return gp_Vec(foot, point).Dot(OutwardNormal(face, foot));
}

// The fillet has to succeed along its whole way before it is cut back. Where no stop is passed,
// the limits stay empty and the whole fillet is returned.
KernelResult FilletUpTo(const TopoDS_Shape& solid, const FilletRibbon& ribbon, const std::vector<TopoDS_Face>& stops,
                        bool safe) {
  const KernelResult whole = Fillet(solid, {ribbon}, safe);
  std::vector<gp_Pnt> corners;  // of the fillet
  for (const TopoDS_Shape& edge : CellListOf(solid, TopAbs_EDGE))
    for (const TopoDS_Shape& face : whole.history->Generated(edge))
      for (const TopoDS_Vertex& corner : EachVertex(face)) corners.push_back(BRep_Tool::Pnt(corner));

  std::vector<ChangeLimit> limits;
  // The diagonal of the solid's box: grown by this length, the skin gets across the solid from
  // wherever the stop lies on it.
  const double reach = std::sqrt(BoxOf(solid).SquareExtent());
  for (const TopoDS_Face& stop : stops) {
    // The middle of the first edge tells on which side of the stop the fillet stays.
    const double side = HeightOver(stop, MiddlePoint(ribbon.edges[0])) > 0 ? 1 : -1;
    // With the edge at height 5, side is 1: a corner at height -2 gives -2 and lies beyond, one on
    // the stop gives 0 and does not. With the edge below the stop, side is -1, and a corner at
    // height 2 gives -2 as well.
    const auto isBeyond = [&](const gp_Pnt& corner) { return side * HeightOver(stop, corner) < -LengthTolerance; };
    if (std::ranges::none_of(corners, isBeyond)) continue;
    const SkinGrowth growth{.length = reach, .closesHoles = true};
    limits.push_back({ExtendSkin(stop, {}, growth).shape, side > 0 ? KeptSide::First : KeptSide::Second});
  }
  return ChangeUpTo(solid, whole, limits);
}

// --- Bevels -----------------------------------------------------------------------------------------------------

namespace {

// Told by the corners at which the edges of a bevel go on, with the way out.
struct BevelEnds {
  std::vector<TopoDS_Edge> edges;  // with those that go on between the same surfaces
  std::vector<gp_Ax1> ends;
  std::vector<gp_Pnt> corners = {};  // sharp ones, around which the border comes back to them
};

// The two faces of a link may come in either order, so both pairings are tried. A negative index
// stands for no face and matches only another negative one of the same value.
bool IsSameEdge(const FaceGraph& graph, const TopoDS_Edge& one, const TopoDS_Edge& other) {
  const FaceGraph::Link &a = graph.Links()[graph.FindLink(one)], &b = graph.Links()[graph.FindLink(other)];
  const auto areSame = [&](int face, int next) {
    return face == next || (face >= 0 && next >= 0 && OnSameSurface(graph.Face(face), graph.Face(next)));
  };
  return (areSame(a.first, b.first) && areSame(a.second, b.second)) ||
         (areSame(a.first, b.second) && areSame(a.second, b.first));
}

// Keeps two lists: `all` follows the smooth chains, `found.edges` takes from them what runs
// between the same surfaces as the asked edge. An end is a vertex where an edge of the second list
// meets one that is in the first list only.
BevelEnds EndsOf(const FaceGraph& graph, const std::vector<TopoDS_Edge>& asked) {
  BevelEnds found;
  std::vector<TopoDS_Edge> all;
  for (const TopoDS_Edge& edge : asked)
    for (const TopoDS_Edge& next : SmoothChain(graph, edge)) {
      if (!HasCell(all, next)) all.push_back(next);
      if (!HasCell(found.edges, next) && IsSameEdge(graph, edge, next)) found.edges.push_back(next);
    }
  for (const TopoDS_Edge& edge : found.edges) {
    const FaceGraph::Link& link = graph.Links()[graph.FindLink(edge)];
    for (const TopoDS_Edge& next : all) {
      const FaceGraph::Link& beyond = graph.Links()[graph.FindLink(next)];
      if (HasCell(found.edges, next)) continue;
      for (const int corner : {link.start, link.end}) {
        if (corner != beyond.start && corner != beyond.end) continue;
        const gp_Pnt at = graph.PointOf(corner);
        // The tangent at whichever end of the edge is nearer to the corner. Its sign does not
        // matter later: opposite directions count as parallel, the walls reach to both sides of
        // their centre, and the width is measured with an absolute value.
        const auto wayOf = [&](const TopoDS_Edge& own) {
          const double share = PointAt(own, 0).Distance(at) < PointAt(own, 1).Distance(at) ? 0 : 1;
          return TangentAt(own, ParameterAt(own, share));
        };
        found.ends.emplace_back(at, wayOf(edge));
        if (!wayOf(edge).IsParallel(wayOf(next), SmoothAngle)) found.corners.push_back(at);
      }
    }
  }
  return found;
}

}  // namespace

bool EndsOnTheWay(const FaceGraph& graph, const ChamferRibbon& ribbon) {
  return !ribbon.runsOn && !EndsOf(graph, ribbon.edges).ends.empty();
}

// Needs at least one edge in the ribbon, as the first one decides between taking away and adding.
KernelResult ChamferUpToEnds(const TopoDS_Shape& solid, const FaceGraph& graph, const ChamferRibbon& ribbon) {
  const BevelEnds own = EndsOf(graph, ribbon.edges);
  ChamferRibbon all = ribbon;
  all.runsOn = true;
  const KernelResult whole = Chamfer(solid, {all});
  // A positive bend marks an outer edge, where a bevel takes material away; else it adds some. The
  // operands of the difference below swap places accordingly, so that the change is a body of its
  // own either way.
  const bool isOuter = BendAt(graph, graph.FindLink(own.edges[0])) > 0;

  // What the whole bevel takes away or adds is cut at the ends; the pieces on its own edges count.
  KernelResult change = isOuter ? Boolean(BooleanKind::Difference, solid, whole.shape)
                                : Boolean(BooleanKind::Difference, whole.shape, solid);
  double wide = 0;  // at the ends
  for (const TopoDS_Edge& edge : own.edges)
    for (const TopoDS_Shape& face : whole.history->Generated(edge))
      for (const gp_Ax1& end : own.ends)
        for (const TopoDS_Vertex& corner : EachVertex(face)) {
          const gp_Vec out(end.Location(), BRep_Tool::Pnt(corner));
          // Only corners in the upright plane through the end count, as these show how far the
          // bevel spreads there.
          if (std::abs(out.Dot(gp_Vec(end.Direction()))) < LengthTolerance) wide = std::max(wide, out.Magnitude());
        }
  std::vector<TopoDS_Shape> walls;
  // Twice the largest measure, so that a wall cuts right through the change. With lengths 2 and 3
  // and a width of 2.5, reach is 6 and the wall a square of 12 by 12 around the end.
  const double reach = 2 * std::max({wide, ribbon.length, ribbon.otherLength});
  for (const gp_Ax1& end : own.ends)
    walls.push_back(
        BRepBuilderAPI_MakeFace(gp_Pln(end.Location(), end.Direction()), -reach, reach, -reach, reach).Face());
  // Around a sharp corner the next bevel takes away what lies beyond this one, too.
  for (const gp_Pnt& corner : own.corners)
    for (const TopoDS_Edge& edge : own.edges)
      for (const TopoDS_Shape& face : whole.history->Generated(edge))
        if (const SurfaceForm bevel = FormOf(TopoDS::Face(face)); bevel.kind == SurfaceKind::Plane) {
          const gp_Vec up(bevel.frame.Direction());
          // Drops the corner onto the plane of the bevel, which is thereby carried on around the
          // corner. With the bevel at height 5 along `up` and the corner at 7, the centre moves
          // down by 2.
          const gp_Pln plane(corner.Translated(-gp_Vec(bevel.frame.Location(), corner).Dot(up) * up), up);
          walls.push_back(BRepBuilderAPI_MakeFace(plane, -reach, reach, -reach, reach).Face());
        }
  change.Then(CutBySkin(change.shape, CompoundOf(walls)));
  std::vector<TopoDS_Shape> pieces;
  const auto isOn = [](const TopoDS_Edge& edge, const TopoDS_Shape& piece) {
    // The places keep off the very ends, since the piece of the neighbouring bevel touches the
    // edge there, too.
    return std::ranges::any_of(std::array{0.005, 0.5, 0.995}, [&](double share) {
      const TopoDS_Vertex place = BRepBuilderAPI_MakeVertex(PointAt(edge, share));
      return BRepExtrema_DistShapeShape(place, piece).Value() < LengthTolerance;
    });
  };
  for (const TopoDS_Shape& piece : EachSolid(change.shape))
    if (std::ranges::any_of(own.edges, [&](const TopoDS_Edge& edge) { return isOn(edge, piece); }))
      pieces.push_back(piece);
  if (pieces.empty()) throw KernelFailure("the bevel cannot end on the way", EdgesOf<ChamferRibbon>({ribbon}));

  KernelResult result = Boolean(isOuter ? BooleanKind::Difference : BooleanKind::Union, solid, CompoundOf(pieces));
  // Leads the history of the change on to the final solid, so that bevel faces of the whole
  // chamfer can be followed into it below.
  change.Then(result);
  const TopTools_IndexedMapOfShape faces = CellsIn(result.shape, TopAbs_FACE);
  // The Boolean result knows nothing of edges that give rise to faces. Bevel faces are entered
  // here for their edges, as far as they are still in the outcome.
  for (const TopoDS_Edge& edge : own.edges)
    for (const TopoDS_Shape& face : whole.history->Generated(edge))
      for (const TopoDS_Shape& image : ImagesOf(std::vector{face}, *change.history))
        if (faces.Contains(image)) result.history->AddGenerated(edge, image);
  return result;
}

}  // namespace kernel
