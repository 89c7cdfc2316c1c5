/*
 * Finds free-form faces between a round in an inner corner and a bore, and fills the corner
 * beneath them up to the round's cylinder. Each piece is recognised from its neighbours in a face
 * graph and kept as plain geometry, from which a prism is built. The bore is cut out of that prism
 * before it is united with the current shape through `steps`.
 */
#include "RoundsOverBoresKernel.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <GC_MakeArcOfCircle.hxx>

#include "CombineKernel.h"
#include "FaceGraph.h"
#include "GainKernel.h"
#include "KernelBasics.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// A piece of a round in an inner corner that is none, with the bore that it ends at.
struct RolledPiece {
  SurfaceForm round, bore;
  std::vector<gp_Dir> sides;  // their normals, out of the solid
  // Distances along the round's axis from its frame's location; they start the wrong way round so
  // that the first corner sets both.
  double from = RealLast(), to = -RealLast();

  gp_Vec Axis() const { return gp_Vec(round.frame.Direction()); }
};

// The flat sides of a cylinder that lead to it smoothly, from its hollow side.
std::vector<gp_Dir> SidesOf(const FaceGraph& graph, int face, const SurfaceForm& form) {
  std::vector<gp_Dir> sides;
  const gp_Vec axis(form.frame.Direction());
  for (const int link : graph.LinksOf(face)) {
    const int side = graph.Across(link, face);
    if (side < 0 || !IsFlat(graph.Face(side)) || std::abs(BendAt(graph, link)) > SmoothAngle) continue;
    const gp_Pnt on = MiddlePoint(graph.Links()[link].edge);
    const gp_Vec from(form.frame.Location(), on), out = from - axis * from.Dot(axis);
    const gp_Dir normal = OutwardNormal(graph.Face(side), on);
    // For a tangent side this measures the radius along the normal: with radius 4, a hollow
    // cylinder gives -4 and passes the limit of -2, while a bulging one gives +4 and does not.
    if (out.Dot(normal) < -form.radius / 2) sides.push_back(normal);
  }
  return sides;
}

// Gives nothing unless the face has neighbours all round, among them a cylinder met at a sharp
// edge (the bore) and one met smoothly that has exactly two flat sides (the round).
std::optional<RolledPiece> RolledPieceAt(const FaceGraph& graph, int face) {
  if (FormOf(graph.Face(face)).kind != SurfaceKind::Free) return {};
  RolledPiece piece;
  for (const int link : graph.LinksOf(face)) {
    const int beside = graph.Across(link, face);
    if (beside < 0) return {};
    const SurfaceForm form = FormOf(graph.Face(beside));
    if (form.kind != SurfaceKind::Cylinder) continue;
    if (std::abs(BendAt(graph, link)) > SmoothAngle) {
      piece.bore = form;
    } else if (const std::vector<gp_Dir> sides = SidesOf(graph, beside, form); sides.size() == 2) {
      piece.round = form;
      piece.sides = sides;
    }
  }
  if (piece.sides.empty() || piece.bore.kind != SurfaceKind::Cylinder) return {};
  for (const int link : graph.LinksOf(face))
    for (const int corner : {graph.Links()[link].start, graph.Links()[link].end}) {
      const double at = gp_Vec(piece.round.frame.Location(), graph.PointOf(corner)).Dot(piece.Axis());
      piece.from = std::min(piece.from, at), piece.to = std::max(piece.to, at);
    }
  return piece;
}

// What fills the corner below the round.
TopoDS_Shape CornerBelow(const RolledPiece& piece) {
  const double radius = piece.round.radius;
  const gp_Vec one(piece.sides[0]), other(piece.sides[1]), both = one + other;
  // The normals point from the walls towards the axis, so going back along them by the radius
  // reaches the lines where the round touches. With square walls and radius 5 the factor for the
  // corner is 5 / (1 + 0), which puts it about 7.07 from the axis.
  const gp_Pnt centre = piece.round.frame.Location().Translated(piece.Axis() * piece.from),
               start = centre.Translated(-one * radius), end = centre.Translated(-other * radius),
               corner = centre.Translated(-both * (radius / (1 + one.Dot(other))));
  const gp_Pnt middle = centre.Translated(-both.Normalized() * radius);
  BRepBuilderAPI_MakeWire outline(BRepBuilderAPI_MakeEdge(corner, start),
                                  BRepBuilderAPI_MakeEdge(GC_MakeArcOfCircle(start, middle, end).Value()),
                                  BRepBuilderAPI_MakeEdge(end, corner));
  const gp_Vec along = piece.Axis() * (piece.to - piece.from);
  return BRepPrimAPI_MakePrism(BRepBuilderAPI_MakeFace(outline.Wire(), true).Face(), along).Shape();
}

// Long enough to pass the corner.
TopoDS_Shape BoreThrough(const RolledPiece& piece) {
  const gp_Vec axis(piece.bore.frame.Direction());
  const gp_Pnt place = piece.round.frame.Location().Translated(piece.Axis() * piece.from);
  // The cylinder runs this far both ways from the piece: length 4 and radius 3 give 14, so 28 in
  // all.
  const double reach = 2 * (piece.to - piece.from + piece.round.radius);
  const double start = gp_Vec(piece.bore.frame.Location(), place).Dot(axis) - reach;
  const gp_Ax2 frame(piece.bore.frame.Location().Translated(axis * start), piece.bore.frame.Direction());
  return BRepPrimAPI_MakeCylinder(frame, piece.bore.radius, 2 * reach).Solid();
}

}  // namespace

void LetRoundsRunOverBores(const TopoDS_Shape& before, const FacesOfTwo& exchanged, KernelResult& steps) {
  const auto isFree = [](const TopoDS_Face& face) { return FormOf(face).kind == SurfaceKind::Free; };
  if (std::ranges::none_of(exchanged.come, isFree)) return;
  const FaceGraph first(before), last(steps.shape);
  // A single such piece among the faces that went ends the whole call, as the round rolled there
  // before.
  for (const TopoDS_Face& face : exchanged.gone)
    if (RolledPieceAt(first, first.FindFace(face))) return;
  for (const TopoDS_Face& face : exchanged.come)
    if (const auto piece = RolledPieceAt(last, last.FindFace(face))) {
      // Uncut, the filling would close part of the bore. The piece holds no faces of the shape, so
      // it still serves after an earlier union has replaced that shape.
      const TopoDS_Shape corner = Boolean(BooleanKind::Difference, CornerBelow(*piece), BoreThrough(*piece)).shape;
      steps.Then(Boolean(BooleanKind::Union, steps.shape, corner));
    }
}

}  // namespace kernel
