/*
 * Puts spherical caps or flat discs in the place of faces that fill a circle. If bounding boxes
 * show that nothing else is near, the faces are exchanged directly and keep their rim. Otherwise
 * they are first made flat, and then the segment of a ball is added to or cut from the solid for
 * each bulge in turn. Both ways complete the history, so that all faces of a bulge lead to its
 * cap.
 */
#include "BulgeKernel.h"

#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepTools_ReShape.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS_Wire.hxx>
#include <gp_Lin.hxx>
#include <numbers>

#include "CombineKernel.h"
#include "OutcomeKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SkinsKernel.h"
#include "SoundKernel.h"
#include "TolerancesKernel.h"

inline namespace kernel {

namespace {

gp_Sphere BallOf(const Bulge& bulge) {
  // Follows from the right triangle of centre, circle and axis: a circle of radius 3 with a height
  // of 1 gives (9 + 1) / 2 = 5, with the centre 4 below the circle. The height must not be zero,
  // so callers leave flat bulges out first.
  const double high = std::abs(bulge.height), radius = (bulge.radius * bulge.radius + high * high) / (2 * high);
  gp_Ax2 frame = bulge.frame.Ax2();
  // A cap that goes into the material is the same ball seen from the other side.
  if (bulge.height < 0) frame.SetDirection(frame.Direction().Reversed());
  frame.SetLocation(frame.Location().Translated(gp_Vec(frame.Direction()) * (high - radius)));
  return gp_Sphere(gp_Ax3(frame), radius);
}

// Between the circle and the cap over it.
TopoDS_Shape SolidOf(const Bulge& bulge) {
  const gp_Sphere ball = BallOf(bulge);
  // The latitude of the circle on the ball. For a ball of radius 5 and a height of 1 its sine is
  // 0.8, which is 4 above the centre, and the solid reaches from there to the pole.
  const double from = std::asin(1 - std::abs(bulge.height) / ball.Radius());
  return BRepPrimAPI_MakeSphere(ball.Position().Ax2(), ball.Radius(), from, std::numbers::pi / 2).Solid();
}

bool IsOn(const TopoDS_Face& face, const gp_Sphere& ball) {
  const BRepAdaptor_Surface surface(face, false);
  return surface.GetType() == GeomAbs_Sphere &&
         surface.Sphere().Location().Distance(ball.Location()) < LengthTolerance &&
         std::abs(surface.Sphere().Radius() - ball.Radius()) < LengthTolerance;
}

// The circle around the faces, to the left seen from outside. Null unless they end there, and nowhere else.
TopoDS_Wire RimOf(const Bulge& bulge) {
  TopTools_IndexedMapOfShape border;
  for (const TopoDS_Face& face : bulge.faces)
    for (const TopoDS_Edge& edge : EachEdge(face))
      if (!BRep_Tool::Degenerated(edge) && !border.RemoveKey(edge)) border.Add(edge);
  const gp_Lin axis(bulge.frame.Axis());
  double length = 0;
  TopTools_ListOfShape edges;
  for (int i = 1; i <= border.Extent(); ++i) {
    const TopoDS_Edge& edge = TopoDS::Edge(border(i));
    if (std::abs(axis.Distance(MiddlePoint(edge)) - bulge.radius) > LengthTolerance) return {};
    length += MeasureLength(edge).amount;
    edges.Append(edge);
  }
  BRepBuilderAPI_MakeWire rim;
  rim.Add(edges);
  // The distances above only show that the edges' middles are as far from the axis as the circle;
  // the full length shows that the edges go around it once.
  if (!rim.IsDone() || std::abs(length - 2 * std::numbers::pi * bulge.radius) > LengthTolerance) return {};
  // A face on the plane turns the wire so that it encloses the disc, which fixes its sense around
  // the frame's direction.
  return BRepTools::OuterWire(BRepBuilderAPI_MakeFace(gp_Pln(bulge.frame), rim.Wire(), true).Face());
}

// Caps write into their border.
TopoDS_Wire CopyOf(const TopoDS_Wire& rim, BRepTools_ReShape& exchanged) {
  TopoDS_Wire copy;
  const BRep_Builder builder;
  builder.MakeWire(copy);
  for (const TopoDS_Shape& each : EachPart(rim)) {
    // Ends are copied on the forward edge and the orientation is put on last, or it would count
    // twice for a reversed edge. CopyVertex gives the same copy again for a known vertex, so
    // neighbouring edges stay joined.
    TopoDS_Shape edge = each.EmptyCopied().Oriented(TopAbs_FORWARD);
    for (const TopoDS_Vertex& end : EachPart<TopoDS_Vertex>(each.Oriented(TopAbs_FORWARD)))
      builder.Add(edge, exchanged.CopyVertex(end).Oriented(end.Orientation()));
    exchanged.Replace(each, edge.Oriented(each.Orientation()));
    builder.Add(copy, edge.Oriented(each.Orientation()));
  }
  return copy;
}

// With caps over the same circles in the place of the faces. Nothing else changes.
KernelResult WithOtherCaps(const TopoDS_Shape& solid, const std::vector<Bulge>& bulges) {
  BRepTools_ReShape exchanged;
  for (const Bulge& bulge : bulges) {
    const TopoDS_Wire rim = RimOf(bulge);
    if (rim.IsNull())
      throw KernelFailure("the faces do not fill their circle", {bulge.faces.begin(), bulge.faces.end()});
    const TopoDS_Face cap = CapOver(bulge.frame, bulge.radius, bulge.height, CopyOf(rim, exchanged));
    for (const TopoDS_Face& face : EachFace(solid))  // as the solid has them: turned or not
      if (face.IsSame(bulge.faces.front())) exchanged.Replace(face, cap);
    // The cap stands in for the first face alone; the others would overlap it.
    for (size_t i = 1; i < bulge.faces.size(); ++i) exchanged.Remove(bulge.faces[i]);
  }
  const KernelResult result = StepOf(solid, exchanged);
  // Faces taken out would count as gone, so they are led to the cap of the first one. The list is
  // copied because the history changes during the loop.
  for (const Bulge& bulge : bulges)
    for (const TopoDS_Face& face : bulge.faces)
      if (result.history->IsRemoved(face))
        for (const TopoDS_Shape& cap : TopTools_ListOfShape(result.history->Modified(bulge.faces.front())))
          result.history->AddModified(face, cap);
  if (!ChangeIsSound(solid, result.shape) || HasVoidOutside(result.shape))
    throw KernelFailure("other faces are in the way of the caps");
  return result;
}

// Whether caps may meet other faces of the solid, or each other. Tells quickly, and rather yes than no.
bool MayMeetOthers(const TopoDS_Shape& solid, const std::vector<Bulge>& bulges) {
  std::vector<Bnd_Box> rooms;
  for (const Bulge& bulge : bulges) {
    if (std::abs(bulge.height) < LengthTolerance) continue;
    const Bnd_Box room = BoxOf(SolidOf(bulge));
    // Overlapping boxes need not mean that the caps touch, but then the slower way is taken.
    if (std::ranges::any_of(rooms, [&](const Bnd_Box& other) { return !other.IsOut(room); })) return true;
    rooms.push_back(room);
    TopTools_MapOfShape border;  // what ends there runs on beside the cap
    for (const TopoDS_Face& face : bulge.faces)
      for (const TopoDS_Edge& edge : EachEdge(face)) border.Add(edge);
    for (const TopoDS_Face& face : EachFace(solid))
      if (std::ranges::none_of(EachEdge(face), [&](auto& edge) { return border.Contains(edge); }) &&
          !BoxOf(face).IsOut(room))
        return true;
  }
  return false;
}

}  // namespace

KernelResult WithBulges(const TopoDS_Shape& solid, const std::vector<Bulge>& bulges) {
  if (!MayMeetOthers(solid, bulges)) return WithOtherCaps(solid, bulges);
  // Flat discs first, so that the base of each ball segment lies flush on the solid.
  std::vector<Bulge> flat = bulges;
  for (Bulge& bulge : flat) bulge.height = 0;
  KernelResult result = WithOtherCaps(solid, flat);
  for (const Bulge& bulge : bulges) {
    if (std::abs(bulge.height) < LengthTolerance) continue;
    result.Then(Boolean(bulge.height > 0 ? BooleanKind::Union : BooleanKind::Difference, result.shape, SolidOf(bulge)));
    // The cap's faces stem from the ball and not from the given faces, so they are recognised by
    // their centre and radius.
    for (const TopoDS_Face& each : EachFace(result.shape))
      if (IsOn(each, BallOf(bulge)))
        for (const TopoDS_Face& face : bulge.faces) result.history->AddModified(face, each);
  }
  return result;
}

}  // namespace kernel
