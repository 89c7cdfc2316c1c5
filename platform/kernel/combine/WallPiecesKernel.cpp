/*
 * Cuts the walls of a solid away from the room inside it, one piece after another. WithoutWalls
 * first takes off what lies behind each wall, then rods along edges, and last balls at corners
 * where rods end. Each cut goes through CutOff, which changes the running result in place, so a
 * later piece meets a room that earlier ones have made smaller. A cut that leaves no solid throws;
 * only a free form gets a second try, with a piece made in another way.
 */
#include "WallPiecesKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepFill.hxx>
#include <BRepLib.hxx>
#include <BRepOffsetAPI_MakePipe.hxx>
#include <BRepPrimAPI_MakeCone.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepTools_WireExplorer.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Geom2d_Curve.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <algorithm>
#include <cmath>
#include <gp_Circ.hxx>
#include <optional>
#include <set>

#include "CombineKernel.h"
#include "FaceGraph.h"
#include "NormalFormKernel.h"
#include "OffsetSkinKernel.h"
#include "SewKernel.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// A copy of a face so much farther out; its edges come in the same order.
TopoDS_Face Parallel(const TopoDS_Face& face, double outwards, std::vector<TopoDS_Edge>& edges) {
  // On a reversed face the surface's own normal points into the solid, so the sign turns: 2
  // outwards becomes -2 along that normal.
  const Handle(Geom_Surface) surface =
      GrownSurface(BRep_Tool::Surface(face), face.Orientation() == TopAbs_REVERSED ? -outwards : outwards);
  TopoDS_Face parallel;
  BRep_Builder().MakeFace(parallel, surface, LengthTolerance);
  const TopoDS_Face forward = TopoDS::Face(face.Oriented(TopAbs_FORWARD));
  for (TopoDS_Iterator wire(forward); wire.More(); wire.Next()) {
    BRepBuilderAPI_MakeWire border;
    for (BRepTools_WireExplorer it(TopoDS::Wire(wire.Value()), forward); it.More(); it.Next()) {
      double from = 0, to = 0;
      // The flat image of the edge is used again on the moved surface, which holds only while both
      // surfaces share their parameters.
      const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(it.Current(), forward, from, to);
      TopoDS_Edge edge = BRepBuilderAPI_MakeEdge(image, surface, from, to);
      BRepLib::BuildCurve3d(edge, LengthTolerance / 10);
      edge.Orientation(it.Current().Orientation());
      border.Add(edge);
      // Degenerated edges close the wire but have no length to span a face from. Both parallels
      // leave out the same ones, so Between can pair the lists by index.
      if (!BRep_Tool::Degenerated(it.Current())) edges.push_back(edge);
    }
    BRep_Builder().Add(parallel, border.Wire());
  }
  return parallel;
}

// What lies between two parallels of a face.
TopoDS_Shape Between(const TopoDS_Face& face, double outside, double depth) {
  std::vector<TopoDS_Edge> outer, inner;
  std::vector<TopoDS_Shape> skins{Parallel(face, outside, outer), Parallel(face, -depth, inner)};
  for (size_t i = 0; i < outer.size(); i++) skins.push_back(BRepFill::Face(outer[i], inner[i]));
  return ToSolid(Sew(skins, 10 * LengthTolerance).shape).shape;
}

// What lies within a distance of a face, on its inner side.
TopoDS_Shape Slab(const TopoDS_Face& face, double depth) {
  if (FormOf(face).kind != SurfaceKind::Plane) {
    try {
      return Thicken(face, -depth, 0).shape;
    } catch (const KernelFailure&) {
      return Between(face, 0, depth);
    }
  }
  const TopoDS_Shape slab =
      BRepPrimAPI_MakePrism(face, gp_Vec(OutwardNormal(face, InnerParameter(face))) * -depth).Shape();
  // A negative volume means that the sweep came out inside out, and a cut needs the piece the
  // right way round.
  return MeasureVolume(slab).amount < 0 ? slab.Reversed() : slab;
}

// What a disc passes that turns about an axis, from its place on. What lies beyond the axis is left out.
TopoDS_Shape Ring(const gp_Ax1& axis, const gp_Pnt& middle, double radius, double angle) {
  // The middle is dropped onto the axis: for the z axis and a middle at (5, 0, 3) the foot is (0,
  // 0, 3) and the distance 5.
  const gp_Pnt foot = axis.Location().Translated(gp_Vec(axis.Direction()) *
                                                 (gp_Vec(axis.Location(), middle) * gp_Vec(axis.Direction())));
  const double away = foot.Distance(middle);
  const gp_Dir outwards = gp_Vec(foot, middle), across = axis.Direction().Crossed(outwards);
  const gp_Circ round(gp_Ax2(middle, across, outwards), radius);
  BRepBuilderAPI_MakeWire outline;
  if (radius < away) {
    outline.Add(BRepBuilderAPI_MakeEdge(round));
  } else {
    // A radius of 2 at 1 from the axis gives acos(-0.5), so the arc runs from -120 to 120 degrees
    // and both its ends lie on the axis. A disc that crossed the axis would sweep over itself.
    const double open = std::acos(-away / radius);  // from the outermost place to the axis
    outline.Add(BRepBuilderAPI_MakeEdge(round, -open, open));
    outline.Add(
        BRepBuilderAPI_MakeEdge(TopExp::LastVertex(outline.Edge(), true), TopExp::FirstVertex(outline.Edge(), true)));
  }
  const TopoDS_Face disc = BRepBuilderAPI_MakeFace(gp_Pln(gp_Ax3(middle, across)), outline.Wire()).Face();
  return ToSolid(BRepPrimAPI_MakeRevol(disc, axis, angle).Shape()).shape;
}

// What lies within a distance of an edge: at inner corners the slabs beside it leave a gap.
TopoDS_Shape Rod(const TopoDS_Edge& edge, double radius) {
  const gp_Pnt start = BRep_Tool::Pnt(TopExp::FirstVertex(edge)), end = BRep_Tool::Pnt(TopExp::LastVertex(edge));
  const CurveForm form = FormOf(edge);
  if (form.kind == CurveKind::Line)
    return ToNormalForm(
               BRepPrimAPI_MakeCylinder(gp_Ax2(start, gp_Vec(start, end)), radius, start.Distance(end)).Solid())
        .shape;
  const BRepAdaptor_Curve curve(edge);
  gp_Pnt at;
  gp_Vec along;
  curve.D1(curve.FirstParameter(), at, along);
  if (form.kind == CurveKind::Circle) {
    // The axis comes from the start and direction of the edge, so that a positive turn follows the
    // edge whichever way the frame of the circle points.
    const gp_Dir axis = gp_Vec(form.frame.Location(), at).Crossed(along);
    return Ring(gp_Ax1(form.frame.Location(), axis), at, radius, MeasureLength(edge).amount / form.radius);
  }
  const TopoDS_Edge ring = BRepBuilderAPI_MakeEdge(gp_Circ(gp_Ax2(at, along), radius));
  BRepOffsetAPI_MakePipe pipe(BRepBuilderAPI_MakeWire(edge).Wire(),
                              BRepBuilderAPI_MakeFace(BRepBuilderAPI_MakeWire(ring).Wire()).Face());
  return ToSolid(pipe.Shape()).shape;
}

// All of a stud that is thinner than its walls. Of other rounds that small nothing: the walls beside them reach behind.
TopoDS_Shape Stud(const TopoDS_Face& face) {
  const SurfaceForm form = FormOf(face);
  // A whole ball has an area of 4 pi r², so the limit is a little under a quarter of it: half a
  // ball counts as a stud, the eighth in a rounded corner does not.
  if (form.kind == SurfaceKind::Sphere)
    return MeasureArea(face).amount < 0.9 * M_PI * form.radius * form.radius
               ? TopoDS_Shape()
               : ToNormalForm(BRepPrimAPI_MakeSphere(form.frame.Location(), form.radius).Solid()).shape;
  if (form.kind != SurfaceKind::Cylinder && form.kind != SurfaceKind::Cone) return {};
  const gp_Vec along = form.frame.Direction();
  double low = RealLast(), high = RealFirst();
  for (TopExp_Explorer corner(face, TopAbs_VERTEX); corner.More(); corner.Next()) {
    const double at = gp_Vec(form.frame.Location(), BRep_Tool::Pnt(TopoDS::Vertex(corner.Current()))) * along;
    low = std::min(low, at), high = std::max(high, at);
  }
  const auto radius = [&](double at) { return std::max(0., form.radius + at * std::tan(form.halfAngle)); };
  const double height = high - low, middle = radius((low + high) / 2);
  // The full side has about 2 pi r h, and 45 percent of it is enough: a half round passes, a
  // quarter round as on a rounded edge gives nothing.
  if (MeasureArea(face).amount < 0.9 * M_PI * middle * height / std::cos(form.halfAngle)) return {};
  const gp_Ax2 axis(form.frame.Location().Translated(along * low), form.frame.Direction());
  if (form.kind == SurfaceKind::Cylinder)
    return ToNormalForm(BRepPrimAPI_MakeCylinder(axis, middle, height).Solid()).shape;
  return ToNormalForm(BRepPrimAPI_MakeCone(axis, radius(low), radius(high), height).Solid()).shape;
}

void CutOff(KernelResult& room, const TopoDS_Shape& piece) {
  room.Then(Boolean(BooleanKind::Difference, room.shape, piece, false));
  if (!TopExp_Explorer(room.shape, TopAbs_SOLID).More()) throw KernelFailure("The walls run into each other.");
}

void CutOff(KernelResult& room, const TopoDS_Face& wall, double thickness) {
  if (Shrinks(wall, thickness)) {
    if (const TopoDS_Shape stud = Stud(wall); !stud.IsNull()) CutOff(room, stud);
    return;
  }
  const gp_Pnt2d middle = InnerParameter(wall);
  // Lies half the thickness behind the wall, where nothing of the room may remain. If a free
  // form's cut leaves this point inside, a second piece is cut that starts outside the wall, so
  // that the two surfaces no longer coincide: for a thickness of 2 it reaches from 0.25 outside to
  // 2 inside.
  const gp_Pnt within = PointAt(wall, middle).Translated(gp_Vec(OutwardNormal(wall, middle)) * (-thickness / 2));
  std::optional<KernelFailure> refusal;
  try {
    CutOff(room, Slab(wall, thickness));
  } catch (const KernelFailure& failure) {
    refusal = failure;
  }
  if (FormOf(wall).kind != SurfaceKind::Free) {
    if (refusal) throw *refusal;
    return;
  }
  // Free forms that lie on each other are hard to cut, and it may go unnoticed.
  if (refusal || LocateInSolid(room.shape, within) < 0) CutOff(room, Between(wall, thickness / 8, thickness));
}

}  // namespace

// Answers by trying the offset and dropping the result. The sign is the reverse of the one in
// Parallel, as the distance counts inwards here.
bool Shrinks(const TopoDS_Face& face, double inwards) {
  try {
    GrownSurface(BRep_Tool::Surface(face), face.Orientation() == TopAbs_REVERSED ? inwards : -inwards);
    return false;
  } catch (const KernelFailure&) {
    return true;
  }
}

KernelResult WithoutWalls(const TopoDS_Shape& room, const TopoDS_Shape& solid, const std::vector<TopoDS_Face>& walls,
                          const std::vector<TopoDS_Face>& openings, double thickness) {
  KernelResult rest;
  rest.shape = room;
  // These maps compare faces without their orientation, but a copy of a face does not match, so
  // walls and openings must be faces of the solid itself.
  TopTools_MapOfShape given, open;
  for (const TopoDS_Face& opening : openings) open.Add(opening);
  for (const TopoDS_Face& wall : walls) {
    given.Add(wall);
    CutOff(rest, wall, thickness);
  }
  const FaceGraph graph(solid);
  std::set<int> corners, ends;  // of rods; those at openings are flat
  for (int link = 0; link < int(graph.Links().size()); link++) {
    const FaceGraph::Link& edge = graph.Links()[link];
    if (edge.second < 0) continue;
    const TopoDS_Face &first = graph.Face(edge.first), &second = graph.Face(edge.second);
    if (open.Contains(first) || open.Contains(second)) {
      ends.insert({edge.start, edge.end});
      // A slab ends square to its wall. If the opening bends away by 60 degrees, a wedge of 30
      // degrees stays open between them, which the rod fills; from 90 on the slab covers it.
      if (KindOfEdge(graph, link) == EdgeKind::Convex && BendAt(graph, link) < M_PI_2 - SmoothAngle &&
          (given.Contains(first) || given.Contains(second)))
        CutOff(rest, Rod(edge.edge, thickness));  // the wall leans over the opening
      continue;
    }
    // Behind a convex edge the slabs overlap and across a smooth one they run on, so only hollow
    // edges need a rod.
    if ((!given.Contains(first) && !given.Contains(second)) || KindOfEdge(graph, link) == EdgeKind::Convex ||
        KindOfEdge(graph, link) == EdgeKind::Smooth)
      continue;
    CutOff(rest, Rod(edge.edge, thickness));
    corners.insert({edge.start, edge.end});
  }
  // Waits for the end of the loop above, because a later edge may still mark a corner as lying at
  // an opening. The set gives one ball however many rods meet there.
  for (int corner : corners)
    if (!ends.contains(corner))
      CutOff(rest, ToNormalForm(BRepPrimAPI_MakeSphere(graph.PointOf(corner), thickness).Solid()).shape);
  return rest;
}

}  // namespace kernel
