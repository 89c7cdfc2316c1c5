/*
 * Finds the flat ends of a form and moves them on along its walls to the next border of a solid's
 * material. EndsOf picks the ends and Reach moves them. Both follow lines from an end through the
 * faces that the constructor has gathered: FacesAlong narrows these down by their boxes, and
 * NextBorder keeps the nearest crossing. Whether the line leaves or enters the material there
 * decides, together with the kind of the form, what counts as an end and how far it has to go.
 */
#include "OpenEndsKernel.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRep_Tool.hxx>
#include <Geom_Plane.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>
#include <algorithm>
#include <cmath>
#include <gp_Lin.hxx>

#include "FaceGraph.h"
#include "ReintersectKernel.h"
#include "ShapeQueriesKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

EndGround::EndGround(const TopoDS_Shape& solid) {
  // The list grows only here, so the pointers that FacesAlong hands out hold as long as this
  // object does.
  for (TopExp_Explorer face(solid, TopAbs_FACE); face.More(); face.Next())
    _Faces.push_back({TopoDS::Face(face.Current()), WideBoxOf(face.Current()), {}});
}

EndGround::Faces EndGround::FacesAlong(const TopoDS_Face& end, const gp_Dir& way) {
  // One line through the middle of the end stands for all lines from it. The boxes get half the
  // diagonal as a gap, so that faces which only a line from the rim would meet are found too: for
  // an end of 3 by 4 that is about 2.5.
  const Bnd_Box room = BoxOf(end);
  const gp_Pnt low = room.CornerMin(), high = room.CornerMax();
  const gp_Lin line(gp_Pnt((low.XYZ() + high.XYZ()) / 2), way);
  Faces along;
  for (Face& each : _Faces) {
    Bnd_Box around = each.box;
    around.Enlarge(low.Distance(high) / 2);
    if (!around.IsOut(line)) along.push_back(&each);
  }
  return along;
}

std::optional<EndGround::Border> EndGround::NextBorder(const Faces& faces, const gp_Pnt& from, const gp_Dir& way) {
  constexpr double Beyond = 1e-5;  // the place itself may lie on a face
  const gp_Lin line(from, way);
  std::optional<Border> next;
  for (Face* each : faces) {
    if (each->box.IsOut(line)) continue;
    if (!each->crossings) each->crossings = std::make_unique<IntCurvesFace_Intersector>(each->face, LengthTolerance);
    IntCurvesFace_Intersector& crossings = *each->crossings;
    // The search reaches only to the nearest crossing so far, so a later face can only bring a
    // nearer one.
    crossings.Perform(line, Beyond, next ? next->distance : RealLast());
    for (int i = 1; crossings.IsDone() && i <= crossings.NbPnt(); ++i) {
      const double distance = crossings.WParameter(i);
      if (next && distance >= next->distance) continue;
      const gp_Pnt2d at(crossings.UParameter(i), crossings.VParameter(i));
      // A normal that points along the way means that the line comes out of the material there.
      next = {distance, OutwardNormal(each->face, at) * way > 0};
    }
  }
  return next;
}

// The walls that lead to an end show the way out of it; none when they bend. Where the end has steps, some of them lead
// on to the next one.
static std::optional<gp_Dir> OutwardsAlongWalls(const TopoDS_Shape& form, const TopoDS_Face& end) {
  TopTools_IndexedMapOfShape own, edges;
  TopExp::MapShapes(end, own);
  TopExp::MapShapes(form, TopAbs_EDGE, edges);
  const gp_Vec normal(OutwardNormal(end, InnerParameter(end)));
  gp_Vec outwards;
  for (int i = 1; i <= edges.Extent(); ++i) {
    const TopoDS_Edge& edge = TopoDS::Edge(edges(i));
    const TopoDS_Vertex first = TopExp::FirstVertex(edge), last = TopExp::LastVertex(edge);
    // A wall shows in a straight edge that has just one of its two vertices on the end.
    if (own.Contains(edge) || own.Contains(first) == own.Contains(last) || FormOf(edge).kind != CurveKind::Line)
      continue;
    // Edges may be written either way. Turned to the side of the normal they add up instead of
    // cancelling, and each counts the same, however long it is.
    const gp_Vec along(BRep_Tool::Pnt(first), BRep_Tool::Pnt(last));
    outwards += along.Normalized() * (along * normal < 0 ? -1 : 1);
  }
  // A direction cannot be made of a null vector, which is what remains without such edges.
  if (outwards.Magnitude() < LengthTolerance) return {};
  return gp_Dir(outwards);
}

std::vector<OpenEnd> EndGround::EndsOf(const TopoDS_Shape& form, BooleanKind kind,
                                       const std::vector<TopoDS_Shape>& walls) {
  constexpr double Least = 0.1;  // of the cosine: else the end runs along the walls
  std::vector<OpenEnd> ends;
  for (const TopoDS_Face& face : FacesIn(form)) {
    const SurfaceForm plane = FormOf(face);
    if (plane.kind != SurfaceKind::Plane ||
        std::ranges::any_of(walls, [&](const TopoDS_Shape& wall) { return wall.IsSame(face); }))
      continue;
    const std::optional<gp_Dir> outwards = OutwardsAlongWalls(form, face);
    if (!outwards || std::abs(*outwards * plane.frame.Direction()) < Least) continue;
    // The sides of a body may run on along a form, too.
    const std::optional<Border> next =
        NextBorder(FacesAlong(face, *outwards), PointAt(face, InnerParameter(face)), *outwards);
    // A border that leaves the material means that the place before the end is filled. A pin
    // stands there, while a hole is closed there and has no open end.
    const bool isInMaterial = next && next->leaves;
    if (isInMaterial == (kind == BooleanKind::Union)) ends.push_back({face, *outwards});
  }
  return ends;
}

// Places all around a face, a little inside of its border.
static std::vector<gp_Pnt> PlacesWithin(const TopoDS_Face& face) {
  constexpr int Steps = 8;
  constexpr double Inwards = 0.001;
  const gp_Pnt inside = PointAt(face, InnerParameter(face));
  std::vector<gp_Pnt> places{inside};
  for (TopExp_Explorer it(face, TopAbs_EDGE); it.More(); it.Next())
    for (int i = 0; i < Steps; ++i) {
      // The shares run from 0 to 7/8, as the end of an edge is the start of another one.
      const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
      const gp_Pnt at = BRepAdaptor_Curve(edge).Value(ParameterAt(edge, double(i) / Steps));
      places.push_back(at.Translated(gp_Vec(at, inside) * Inwards));
    }
  return places;
}

double EndGround::WayToGround(const OpenEnd& end, BooleanKind kind) {
  const Faces along = FacesAlong(end.face, end.outwards);
  double farthest = 0, nearest = RealLast();
  for (const gp_Pnt& place : PlacesWithin(end.face)) {
    const std::optional<Border> next = NextBorder(along, place, end.outwards);
    if (!next && kind == BooleanKind::Union) return 0;  // it hangs over the border
    // A hole goes on while it is in material, up to where that ends; a pin goes on through the
    // open, up to where material begins. Other places need no way.
    const double way = next && next->leaves == (kind == BooleanKind::Difference) ? next->distance : 0;
    farthest = std::max(farthest, way), nearest = std::min(nearest, way);
  }
  // Between the places it may be a little farther, unless the ground runs as the end does.
  constexpr double Further = 0.1;
  // Ways of 2 and 5 give 5 + 0.1 * 3 = 5.3.
  if (farthest - nearest > LengthTolerance) farthest += Further * (farthest - nearest);
  return farthest;
}

KernelResult EndGround::Reach(const TopoDS_Shape& form, BooleanKind kind, const std::vector<OpenEnd>& ends) {
  // A plane is shifted along the walls and not along its normal, so a slanted end keeps its slant.
  // Ends that are there already keep their surface.
  std::vector<SurfaceChange> changes;
  for (const OpenEnd& end : ends)
    if (const double way = WayToGround(end, kind); way > LengthTolerance)
      changes.push_back(
          {end.face, new Geom_Plane(gp_Pln(FormOf(end.face).frame).Translated(way * end.outwards.XYZ()))});
  if (!changes.empty()) return ReplaceSurfaces(form, changes);
  KernelResult same;
  same.shape = form;
  return same;
}

}  // namespace kernel
