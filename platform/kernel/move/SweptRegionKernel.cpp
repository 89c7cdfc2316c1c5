/*
 * Builds the closed region between the old and the new place of the changed faces and tells
 * whether it is gained or lost. SweptRegion gathers one shell from the new faces, the old ones
 * turned round and a strip on each unchanged neighbour, while PathOf supplies the edges at the
 * ends of the strips. New edges and faces are taken from the Reshaping. What does not make one
 * simple region ends in a KernelFailure.
 */
#include "SweptRegionKernel.h"

#include <BRepCheck_Analyzer.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <TopoDS.hxx>

#include "BordersKernel.h"

namespace {

// The edge along which a corner has moved between two faces that stay on their surfaces. Null when it has not moved.
TopoDS_Edge PathOf(Reshaping& work, const TopoDS_Vertex& vertex) {
  FaceChanges& changes = work.changes;
  const Corner corner = work.CornerOf(-1, vertex);
  if (corner.next.IsSame(vertex)) return {};
  // Just one edge between two unchanged faces may end at the corner, as it is the track along
  // which the corner slides. With none there is no track, and with two the choice would be open,
  // so both cases throw.
  int border = -1;
  for (int link : changes.graph.LinksAt(vertex))
    if (!changes.Of(changes.Link(link).first) && !changes.Of(changes.Link(link).second)) {
      if (border >= 0) throw KernelFailure("A corner has moved in more than one way.");
      border = link;
    }
  if (border < 0) throw KernelFailure("A corner has left its border.");
  const gp_Pnt old = BRep_Tool::Pnt(vertex);
  CurvePiece along = changes.OldCurve(border);
  along.curve = BRep_Tool::Curve(TopoDS::Edge(work.Next().Find(changes.Link(border).edge)), along.first, along.last);
  // The piece runs from the old corner to the new one; the strips rely on this direction when they
  // place the path forwards or reversed.
  const CurvePiece piece = PieceBetween(along, old, corner.point);
  const TopoDS_Edge path = EdgeBetween(piece, {old, vertex}, corner);
  for (int face : {changes.Link(border).first, changes.Link(border).second}) {
    // On a plane the parameter curve can be worked out from the edge itself; other surfaces need
    // it stored.
    if (changes.SheetOf(face).Type() == GeomAbs_Plane) continue;
    const Support& support = changes.SupportOf(face);
    AddImage(TopoDS::Edge(path.Oriented(changes.DirectionIn(border, face))),
             ImageOn(changes.SheetOf(face), piece, changes.HintAt(face, vertex)), support.surface, support.location);
  }
  return path;
}

}  // namespace

SweptSpace SweptRegion(Reshaping& work) {
  FaceChanges& changes = work.changes;
  const BRep_Builder builder;
  TopoDS_Shell shell;
  builder.MakeShell(shell);
  NCollection_DataMap<TopoDS_Shape, TopoDS_Edge, TopTools_ShapeMapHasher> paths;
  const auto pathOf = [&](const TopoDS_Vertex& vertex) {
    // Strips that meet at a corner must share the very same edge, or the shell would stay open
    // there. A null edge is kept as well, for a corner that stays.
    if (!paths.IsBound(vertex)) paths.Bind(vertex, PathOf(work, vertex));
    return paths.Find(vertex);
  };
  bool grows = false, shrinks = false;
  for (const auto& [face, change] : changes.All()) {
    const TopoDS_Face& old = changes.graph.Face(face);
    if (work.crossed.contains(face)) throw KernelFailure("The face itself is crossed.");
    builder.Add(shell, work.Next().Find(old).Oriented(old.Orientation()));
    builder.Add(shell, old.Reversed());
    for (int link : changes.graph.LinksOf(face)) {
      const int other = changes.graph.Across(link, face);
      // Two changed faces share their old edge and their new one, so nothing is left open between
      // them.
      if (changes.Of(other)) continue;
      const std::vector<TopoDS_Vertex> ends = changes.EndsOf(link);
      for (double fraction : {0., 0.5, 1.}) {
        const gp_Pnt point = changes.OldPoint(link, fraction);
        const double outwards =
            gp_Vec(point, change.carry(point)).Dot(OutwardNormal(old, changes.OldParameter(link, face, fraction)));
        grows = grows || outwards > Precision::Confusion(), shrinks = shrinks || outwards < -Precision::Confusion();
      }
      // Around the strip: the new edge forwards, back at its end, the old edge backwards.
      const bool forward = changes.DirectionIn(link, other) == TopAbs_FORWARD;
      const TopoDS_Edge start = pathOf(ends[forward ? 0 : 1]), end = pathOf(ends[forward ? 1 : 0]);
      TopoDS_Wire wire;
      builder.MakeWire(wire);
      builder.Add(wire, work.Next().Find(changes.Link(link).edge).Oriented(forward ? TopAbs_FORWARD : TopAbs_REVERSED));
      // A corner that stays has no path, and the strip then narrows to a point there.
      if (!end.IsNull()) builder.Add(wire, end.Reversed());
      builder.Add(wire, changes.Link(link).edge.Oriented(forward ? TopAbs_REVERSED : TopAbs_FORWARD));
      if (!start.IsNull()) builder.Add(wire, start.Oriented(TopAbs_FORWARD));
      wire.Closed(true);
      TopoDS_Face strip;
      const Support& support = changes.SupportOf(other);
      builder.MakeFace(strip, support.surface, support.location, Precision::Confusion());
      // An outer wire has to run counterclockwise in the parameters of its surface. If it is
      // reversed for that, the strip takes the orientation opposite to its wall: on a reversed
      // wall, true != true gives false, and the strip lies forward.
      const bool turned = Border(strip, wire).Area() < 0;
      builder.Add(strip, turned ? wire.Reversed() : TopoDS_Shape(wire));
      const bool reversed = turned != (changes.graph.Face(other).Orientation() == TopAbs_REVERSED);
      builder.Add(shell, strip.Oriented(reversed ? TopAbs_REVERSED : TopAbs_FORWARD));
    }
  }
  // They are equal when some points go outwards and others inwards, but also when no sampled point
  // leaves its face by more than the tolerance.
  if (grows == shrinks) throw KernelFailure("The faces move to both sides.");
  shell.Closed(true);
  TopoDS_Solid region;
  builder.MakeSolid(region);
  // The shell is put together as for faces that move outwards. When they move inwards its faces
  // look into the region, so it is reversed as a whole.
  builder.Add(region, shrinks ? shell.Reversed() : TopoDS_Shape(shell));
  if (!BRepCheck_Analyzer(region).IsValid()) throw KernelFailure("There is no simple region.");
  return {region, shrinks ? BooleanKind::Difference : BooleanKind::Union};
}
