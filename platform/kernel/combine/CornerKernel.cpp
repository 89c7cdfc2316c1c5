/*
 * Replaces a corner in the border of a skin by an arc that touches both edges there. On a single
 * face, the centre is found where parallels of the two edges meet, the edges are cut back to the
 * feet of that centre, and the face is rebuilt with the new border and put back into the skin.
 * When edges between faces end at the corner, or when the single face fails and such edges end
 * beside it, the faces are first made one and RoundCorner is called again on the result.
 */
#include "CornerKernel.h"

#include <BRepTools_ReShape.hxx>
#include <Geom_SphericalSurface.hxx>

#include "BorderGrowthKernel.h"
#include "Cells.h"
#include "FaceBorderKernel.h"
#include "FaceGraph.h"
#include "GuardedKernel.h"
#include "OutcomeKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SimplifyKernel.h"
#include "SkinsKernel.h"
#include "WiresKernel.h"

inline namespace kernel {

namespace {

// The face around a corner, and its border as it runs through there: out of the first edge into the second one.
struct Corner {
  TopoDS_Face face;
  TopoDS_Shape wire;
  RunningEdges border;
  // The edges as the skin has them. A border edge may be a joined one that the skin does not
  // contain, so the history has to be asked with these.
  std::array<std::vector<TopoDS_Edge>, 2> pieces;  // of which the first two consist
};

// The part of an edge between one of its ends and a place on its curve.
TopoDS_Edge PartOf(const TopoDS_Edge& edge, bool keepsStart, const TopoDS_Vertex& newEnd, double parameter) {
  const TopoDS_Vertex kept = keepsStart ? TopExp::FirstVertex(edge, true) : TopExp::LastVertex(edge, true);
  const auto [curve, first, last] = PieceOf(edge);
  // Start and end follow the running direction, parameters follow the curve. For a reversed edge
  // on 0 to 10 that keeps its start, with the new end at 4, the kept vertex sits at 10 and the
  // part covers 4 to 10.
  const bool keepsFirst = keepsStart == (edge.Orientation() != TopAbs_REVERSED);
  const BRep_Builder builder;
  TopoDS_Edge part;
  builder.MakeEdge(part, curve, BRep_Tool::Tolerance(edge));
  builder.Add(part, (keepsFirst ? kept : newEnd).Oriented(TopAbs_FORWARD));
  builder.Add(part, (keepsFirst ? newEnd : kept).Oriented(TopAbs_REVERSED));
  builder.Range(part, keepsFirst ? first : parameter, keepsFirst ? parameter : last);
  // Set only after the vertices are in, because adding to a reversed edge would flip their
  // orientations.
  part.Orientation(edge.Orientation());
  return part;
}

// An edge at a corner together with the next one behind it; null when they lie on different curves.
TopoDS_Edge WithNext(const TopoDS_Edge& edge, const TopoDS_Edge& next, bool isBefore) {
  const TopoDS_Vertex corner = isBefore ? TopExp::LastVertex(edge, true) : TopExp::FirstVertex(edge, true);
  // The neighbour has to reach past the corner to be compared: for an edge of length 10 it grows
  // by 11. Both the corner and the middle of the edge must then lie on it, since a curve that
  // bends away could still pass through one of them.
  const TopoDS_Edge longer = Lengthened(next, !isBefore, 1.1 * MeasureLength(edge).amount);
  const EdgeFoot end = ProjectOnEdge(longer, BRep_Tool::Pnt(corner));
  const bool areOne = end.distance < VertexSize && ProjectOnEdge(longer, MiddlePoint(edge)).distance < VertexSize;
  return areOne ? PartOf(longer, isBefore, corner, end.parameter) : TopoDS_Edge();
}

// Where the halves of a round face met, its border is still in pieces: an arc may be too large for the first of them.
void TakeWholeEdges(const FaceGraph& graph, Corner& corner) {
  RunningEdges& border = corner.border;
  for (const int side : {0, 1}) {
    corner.pieces[side] = {border[side]};
    // At least three edges stay in the border, so the neighbour taken here is never the other edge
    // at the corner.
    while (border.size() > 3) {
      const auto next = side == 0 ? border.end() - 1 : border.begin() + 2;
      // More than two links at the joint mean that another edge ends there too, and its vertex
      // must not vanish from the border.
      if (graph.LinksAt(TopExp::FirstVertex(side == 0 ? border[0] : *next, true)).size() != 2) break;
      const TopoDS_Edge whole = WithNext(border[side], *next, side == 0);
      if (whole.IsNull()) break;
      corner.pieces[side].push_back(*next);
      border[side] = whole;
      border.erase(next);
    }
  }
}

Corner CornerOf(const FaceGraph& graph, const TopoDS_Vertex& vertex) {
  const std::vector<int> links = graph.LinksAt(vertex);
  // A negative second index marks an edge with one face only. Two such edges and no others mean
  // that a single face holds the corner.
  const auto isFree = [&](int link) { return graph.Links()[link].second < 0; };
  if (links.size() != 2 || !std::ranges::all_of(links, isFree))
    throw KernelFailure("only a corner of one face can be rounded", {vertex});
  Corner corner{graph.Face(graph.Links()[links[0]].first), {}, {}, {}};
  for (const TopoDS_Wire& wire : EachPart<TopoDS_Wire>(corner.face.Oriented(TopAbs_FORWARD))) {
    corner.border = RunningEdgesOf(corner.face, wire);
    const auto first = std::ranges::find_if(
        corner.border, [&](const TopoDS_Edge& edge) { return TopExp::LastVertex(edge, true).IsSame(vertex); });
    if (first == corner.border.end()) continue;
    // Brings the edge that ends at the vertex to the front: with the vertex at the end of the
    // third of four edges, the order becomes 3, 4, 1, 2.
    std::rotate(corner.border.begin(), first, corner.border.end());
    corner.wire = wire;
    TakeWholeEdges(graph, corner);
    return corner;
  }
  throw KernelFailure("the vertex is not on the skin", {vertex});
}

gp_Dir TangentAtEnd(const TopoDS_Edge& edge, bool last) {
  const BRepAdaptor_Curve curve(edge);
  return TangentAt(edge,
                   last == (edge.Orientation() != TopAbs_REVERSED) ? curve.LastParameter() : curve.FirstParameter());
}

// Parallels on a free form meet only near there: Newton's steps lead on to the point that is as far from both edges as
// the radius.
gp_Pnt OnBothParallels(const TopoDS_Face& face, const gp_Pnt& near, const std::array<TopoDS_Edge, 2>& edges,
                       double radius) {
  // Not restricted to the border of the face, so a step may leave it, as the centre may lie
  // outside.
  const BRepAdaptor_Surface surface(face, false);
  gp_Pnt2d at = ProjectOnSurface(face, near).parameter;
  gp_Pnt point;
  gp_Vec alongU, alongV;
  for (int step = 0; step < 10; step++) {
    surface.D1(at.X(), at.Y(), point, alongU, alongV);
    double rows[2][2], missing[2];
    for (const int i : {0, 1}) {
      const gp_Vec way(ProjectOnEdge(edges[i], point).point, point);
      missing[i] = radius - way.Magnitude();
      // Each row tells how fast the distance to one edge grows along U and V. On a plane with
      // edges along the axes, radius 5 and a point at distances 4 and 4.5, 1 and 0.5 are missing,
      // and one step leads to 5 and 5.
      rows[i][0] = way.Normalized() * alongU, rows[i][1] = way.Normalized() * alongV;
    }
    const double area = rows[0][0] * rows[1][1] - rows[0][1] * rows[1][0];
    // Also stops when both ways are nearly parallel, where the division by the area would throw
    // the point far off.
    if (std::max(std::abs(missing[0]), std::abs(missing[1])) < 1e-9 || std::abs(area) < 1e-12) break;
    at.SetX(at.X() + (missing[0] * rows[1][1] - missing[1] * rows[0][1]) / area);
    at.SetY(at.Y() + (missing[1] * rows[0][0] - missing[0] * rows[1][0]) / area);
  }
  return point;
}

// Where two parallels of the edges meet, on the inner side of the turn.
gp_Pnt CentreOf(const Corner& corner, const TopoDS_Vertex& vertex, double radius) {
  const TopoDS_Edge &before = corner.border[0], &after = corner.border[1];
  const gp_Dir in = TangentAtEnd(before, true), out = TangentAtEnd(after, false);
  // Holds for opposite directions as well; in both cases the cross product below could not tell
  // the side of the turn.
  if (in.IsParallel(out, SmoothAngle)) throw KernelFailure("the border has no corner there", {vertex});
  const bool left = in.Crossed(out).Dot(OutwardNormal(corner.face, BRep_Tool::Pnt(vertex))) > 0;
  const bool turned = corner.face.Orientation() == TopAbs_REVERSED;
  // A left turn gives a positive distance and a right turn a negative one; on a reversed face the
  // signs change places.
  const double distance = left == turned ? -radius : radius;
  // The extra tenth of the radius lets the parallels still meet when the arc uses up an edge right
  // to its end.
  const std::array edges{Lengthened(before, true, radius / 10), Lengthened(after, false, radius / 10)};
  const gp_Pnt near = MeetingOfParallels({edges[0], corner.face, distance}, {edges[1], corner.face, distance});
  return OnBothParallels(corner.face, near, edges, radius);
}

// What is left of an edge between a new end and its old one; nothing when both are at one place.
struct Rest {
  TopoDS_Edge edge;
  TopoDS_Vertex end;
};

Rest RestOf(const TopoDS_Edge& edge, const gp_Pnt& centre, bool keepsStart) {
  const EdgeFoot foot = ProjectOnEdge(edge, centre);
  const TopoDS_Vertex kept = keepsStart ? TopExp::FirstVertex(edge, true) : TopExp::LastVertex(edge, true);
  // On a square with side 10, radius 4 leaves 6 of each edge, while radius 10 leaves nothing. The
  // old vertex then becomes the end of the arc, and no edge of zero length arises.
  if (foot.point.Distance(BRep_Tool::Pnt(kept)) < LengthTolerance) return {{}, kept};
  Rest rest;
  BRep_Builder().MakeVertex(rest.end, foot.point, VertexSize);
  rest.edge = PartOf(edge, keepsStart, rest.end, foot.parameter);
  return rest;
}

// On the surface, and as far from the centre everywhere as its ends are.
TopoDS_Edge ArcBetween(const TopoDS_Face& face, const gp_Pnt& centre, double radius, const TopoDS_Vertex& from,
                       const TopoDS_Vertex& to) {
  const Sheet skin(SurfaceAround(face, radius, 2));
  const Sheet ball(new Geom_SphericalSurface(gp_Ax3(centre, OutwardNormal(face, centre)), radius));
  const gp_Pnt2d middle = ProjectOnSurface(face, centre).parameter;
  const gp_Vec start(centre, BRep_Tool::Pnt(from)), end(centre, BRep_Tool::Pnt(to));
  // The cross product fixes the sense of rotation too, so turning by the full angle leads from the
  // first end to the second the short way round.
  const gp_Ax1 axis(centre, start.Crossed(end));
  const CurvePiece arc = CurveThrough([&](double share) {
    // Only a first guess, exact on a plane; on a curved surface the point is then moved to where
    // skin and ball meet.
    const gp_Pnt near = BRep_Tool::Pnt(from).Rotated(axis, share * start.Angle(end));
    const auto point = MeetingPoint(near, {{&skin, middle}, {&ball, {}}}, {});
    if (!point) throw KernelFailure("there is no arc on this surface", {face});
    return *point;
  });
  return EdgeAlong(arc, from, to, VertexSize);
}

// The edges between faces that end beside a corner, where its two border edges do.
std::vector<TopoDS_Edge> InnerEdgesBeside(const TopoDS_Shape& skin, const TopoDS_Vertex& vertex) {
  const FaceGraph graph(skin);
  std::vector<TopoDS_Edge> edges;
  for (const int link : graph.LinksAt(vertex))
    for (const TopoDS_Vertex& end : EachPart<TopoDS_Vertex>(graph.Edge(link)))
      if (!end.IsSame(vertex)) std::ranges::copy(InnerEdgesAt(skin, end), std::back_inserter(edges));
  return edges;
}

KernelResult RoundOnOneFace(const TopoDS_Shape& skin, const TopoDS_Vertex& vertex, double radius) {
  const Corner corner = CornerOf(FaceGraph(skin), vertex);
  const gp_Pnt centre = CentreOf(corner, vertex, radius);
  const Rest before = RestOf(corner.border[0], centre, true), after = RestOf(corner.border[1], centre, false);
  const TopoDS_Edge arc = ArcBetween(corner.face, centre, radius, before.end, after.end);
  // The order closes the loop: arc, rest of the second edge, untouched edges, rest of the first
  // edge. Rests that are null are left out, as their neighbours already meet the arc.
  RunningEdges border{arc};
  if (!after.edge.IsNull()) border.push_back(after.edge);
  border.insert(border.end(), corner.border.begin() + 2, corner.border.end());
  if (!before.edge.IsNull()) border.push_back(before.edge);

  std::vector<TopoDS_Shape> otherWires;
  for (const TopoDS_Shape& wire : EachPart(corner.face))
    if (!wire.IsSame(corner.wire)) otherWires.push_back(wire);
  const TopoDS_Face rounded = FaceWithBorders(corner.face, otherWires, {border}, [&](const gp_Pnt& point) {
    return ProjectOnSurface(corner.face, point).parameter;
  });
  // A radius too large for the face is turned away here, and RoundCorner may then try again across
  // the neighbouring faces.
  if (rounded.IsNull() || !IsSound(rounded, [](auto&) { return false; }))
    throw KernelFailure("there is no room for the arc", {vertex});
  BRepTools_ReShape change;
  change.Replace(corner.face.Oriented(TopAbs_FORWARD), rounded.Oriented(TopAbs_FORWARD));
  const auto modified = [&](const TopoDS_Shape& cell) {
    TopTools_ListOfShape images;
    if (cell.IsSame(corner.face)) images.Append(rounded);
    // All pieces of a joined edge lead to the same rest; an edge that the arc has used up gets no
    // image.
    if (HasCell(corner.pieces[0], cell) && !before.edge.IsNull()) images.Append(before.edge);
    if (HasCell(corner.pieces[1], cell) && !after.edge.IsNull()) images.Append(after.edge);
    return images;
  };
  const auto generated = [&](const TopoDS_Shape& cell) {
    TopTools_ListOfShape images;
    if (cell.IsSame(vertex)) images.Append(arc);
    return images;
  };
  return OutcomeOf({skin}, change.Apply(skin), {modified, generated});
}

KernelResult RoundAcross(const std::vector<TopoDS_Edge>& between, const TopoDS_Shape& skin, const TopoDS_Vertex& vertex,
                         double radius) {
  return ChangeAsOneFace(skin, between, [&](const KernelResult& whole) {
    const std::vector<TopoDS_Vertex> now = ImagesOf(std::vector<TopoDS_Vertex>{vertex}, *whole.history);
    // Without fewer faces the call below could meet the same skin again. As each round must lose a
    // face, the recursion ends.
    const bool haveMerged = FacesIn(whole.shape).size() < FacesIn(skin).size();
    if (!haveMerged || now.size() != 1 || !InnerEdgesAt(whole.shape, now[0]).empty())
      throw KernelFailure("only a corner of faces on one surface can be rounded", {vertex});
    return RoundCorner(whole.shape, now[0], radius);
  });
}

}  // namespace

KernelResult RoundCorner(const TopoDS_Shape& skin, const TopoDS_Vertex& vertex, double radius) {
  if (skin.IsNull() || vertex.IsNull()) throw KernelFailure("a skin or its corner is missing");
  // The negated comparison turns away NaN as well.
  if (!(radius > LengthTolerance)) throw KernelFailure("the radius is not positive", {vertex});
  return Guarded("the corner cannot be rounded", {vertex}, [&] {
    if (const auto between = InnerEdgesAt(skin, vertex); !between.empty())
      return RoundAcross(between, skin, vertex, radius);
    try {
      return RoundOnOneFace(skin, vertex, radius);
    } catch (const KernelFailure&) {  // the arc may reach the next face on the same surface
      const std::vector<TopoDS_Edge> beside = InnerEdgesBeside(skin, vertex);
      // With no neighbour to merge, the first failure is the one that the caller gets.
      if (beside.empty()) throw;
      return RoundAcross(beside, skin, vertex, radius);
    }
  });
}

}  // namespace kernel
