/*
 * Takes out faces that are bounded by just two edges lying almost on each other, and sews their
 * neighbours together along one edge. Needles are first collected by their shape alone, then each
 * is looked up in the graph of faces to find what lies behind its second side. A copy of the first
 * side replaces both, with an image on the face behind where that is not flat. The exchanges are
 * gathered and applied at the end, so the graph stays true throughout.
 */
#include "NeedleFacesKernel.h"

#include <BRepTools_ReShape.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Geom_Plane.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <algorithm>
#include <array>
#include <vector>

#include "FaceGraph.h"
#include "OutcomeKernel.h"
#include "SheetKernel.h"
#include "TolerancesKernel.h"

inline namespace kernel {

namespace {

CurvePiece PieceOf(const TopoDS_Edge& edge) {
  CurvePiece piece;
  piece.curve = BRep_Tool::Curve(edge, piece.first, piece.last);
  return piece;
}

// How far one edge lies beside the other, at most.
double Apart(const TopoDS_Edge& one, const TopoDS_Edge& other) {
  const CurvePiece piece = PieceOf(one), beside = PieceOf(other);
  double most = 0;
  for (const double share : {0., 0.25, 0.5, 0.75, 1.}) {
    const gp_Pnt point = piece.curve->Value(std::lerp(piece.first, piece.last, share));
    // The nearest place on the curve may lie beyond the end of the edge, so it is held to the
    // edge's own range.
    const double at = std::clamp(NearestParameter(beside, point), beside.first, beside.last);
    most = std::max(most, point.Distance(beside.curve->Value(at)));
  }
  return most;
}

// The two edges of a needle; none for other faces.
std::vector<TopoDS_Edge> SidesOfNeedle(const TopoDS_Face& face) {
  constexpr double Long = 10;  // times as long as wide
  std::vector<TopoDS_Edge> sides;
  for (TopExp_Explorer it(face, TopAbs_EDGE); it.More(); it.Next()) {
    if (sides.size() == 2) return {};
    sides.push_back(TopoDS::Edge(it.Current()));
  }
  if (sides.size() != 2 || sides[0].IsSame(sides[1])) return {};
  for (const TopoDS_Edge& side : sides)
    if (BRep_Tool::Degenerated(side) || PieceOf(side).curve.IsNull()) return {};
  const TopoDS_Vertex start = TopExp::FirstVertex(sides[0], true), end = TopExp::LastVertex(sides[0], true);
  // With orientation counted, the second side must end where the first one starts: both form a
  // ring with two different corners.
  if (start.IsSame(end) || !start.IsSame(TopExp::LastVertex(sides[1], true))) return {};
  const double apart = std::max(Apart(sides[0], sides[1]), Apart(sides[1], sides[0]));
  // Measured straight between the corners: sides 0.00005 apart need corners more than 0.0005 from
  // each other, and must also be within LengthTolerance.
  const bool isNeedle = apart < LengthTolerance && BRep_Tool::Pnt(start).Distance(BRep_Tool::Pnt(end)) > Long * apart;
  return isNeedle ? sides : std::vector<TopoDS_Edge>();
}

}  // namespace

KernelResult WithoutNeedleFaces(const TopoDS_Shape& shape) {
  KernelResult result;
  result.shape = shape;
  std::vector<TopoDS_Face> needles;
  for (TopExp_Explorer it(shape, TopAbs_FACE); it.More(); it.Next())
    if (!SidesOfNeedle(TopoDS::Face(it.Current())).empty()) needles.push_back(TopoDS::Face(it.Current()));
  if (needles.empty()) return result;

  const BRep_Builder builder;
  const FaceGraph graph(shape);
  BRepTools_ReShape exchanged;
  TopTools_MapOfShape taken;  // one needle beside another stays
  for (const TopoDS_Face& needle : needles) {
    const std::vector<TopoDS_Edge> sides = SidesOfNeedle(needle);
    if (taken.Contains(sides[0]) || taken.Contains(sides[1])) continue;
    const int index = graph.FindFace(needle);
    const std::vector<int>& links = graph.LinksOf(index);
    if (links.size() != 2) continue;
    const auto isDropped = [&](int link) { return graph.Links()[link].edge.IsSame(sides[1]); };
    const int behind = graph.Across(isDropped(links[0]) ? links[0] : links[1], index);
    if (behind < 0 || behind == index) continue;

    // It runs around the face behind the needle as the one it takes the place of does.
    const TopoDS_Face& face = graph.Face(behind);
    TopoDS_Edge next = TopoDS::Edge(sides[0].EmptyCopied().Oriented(TopAbs_FORWARD));
    for (TopoDS_Iterator end(sides[0].Oriented(TopAbs_FORWARD)); end.More(); end.Next()) builder.Add(next, end.Value());
    // If both are forward, the first runs from A to B and the second from B to A, so the new edge
    // stands in for the second one reversed. If one is reversed, both curves run the same way and
    // it fits as it is.
    const bool isTurned = sides[0].Orientation() == sides[1].Orientation();  // around the needle they run in a ring
    TopLoc_Location place;
    const Handle(Geom_Surface) surface = BRep_Tool::Surface(face, place);
    if (!surface->IsKind(STANDARD_TYPE(Geom_Plane))) {
      double first = 0, last = 0;
      const Handle(Geom2d_Curve) old = BRep_Tool::CurveOnSurface(sides[1], surface, place, first, last);
      // The curve in space includes the place of its edge, while this surface comes without its
      // own: they fit only if that place is the identity. Leaving here, before the sides are
      // marked as taken, keeps the needle whole.
      if (old.IsNull() || !place.IsIdentity()) continue;
      const Handle(Geom2d_Curve) image = ImageOn(Sheet(surface), PieceOf(sides[0]), old->Value((first + last) / 2));
      AddImage(next, image, surface, place);
    }
    // The new edge has the curve of the first side, so its tolerance must take in where the second
    // one ran. Apart looks at five points only, hence the extra hundredth.
    builder.UpdateEdge(next, 1.01 * Apart(sides[0], sides[1]));
    for (const TopoDS_Edge& side : sides) taken.Add(side);
    exchanged.Replace(sides[0].Oriented(TopAbs_FORWARD), next);
    exchanged.Replace(sides[1].Oriented(TopAbs_FORWARD), isTurned ? next.Reversed() : next);
    exchanged.Remove(needle);
  }
  return StepOf(shape, exchanged);
}

}  // namespace kernel
