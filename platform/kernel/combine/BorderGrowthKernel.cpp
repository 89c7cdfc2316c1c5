/*
 * Finds the curve on which a free edge comes to lie when it moves by a signed length along the
 * surface of its face. The edge's middle is walked over the surface first. For simple pairs of
 * surface and curve, a limiting plane or cylinder through the point reached is then crossed with
 * the surface, and the crossing nearest to that point is the new border. For others, points all
 * along the edge are walked, and the curve through them is drawn out beyond its ends. Faces with
 * enlarged surfaces are made on demand and kept by face number.
 */
#include "BorderGrowthKernel.h"

#include <GeomLib.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_BezierSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_SurfaceOfLinearExtrusion.hxx>
#include <Geom_TrimmedCurve.hxx>

#include "CrossingKernel.h"
#include "KernelBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// A free-form curve that has ends goes on straight beyond them. Null for others.
Handle(Geom_Curve) LongerCurve(const Handle(Geom_Curve) & curve, double length, int continuity) {
  // Works on a copy, because the extension below changes the curve it is given and the original
  // still belongs to a face.
  Handle(Geom_BoundedCurve) longer = Handle(Geom_BoundedCurve)::DownCast(curve->Copy());
  if (longer.IsNull() || longer->IsClosed()) return {};
  for (const bool after : {false, true}) {
    gp_Pnt end;
    gp_Vec along;
    longer->D1(after ? longer->LastParameter() : longer->FirstParameter(), end, along);
    // The derivative points towards growing parameters, so the way out at the first end is against
    // it: for a length of 5 that end moves by -5 along its tangent, the last one by 5.
    const gp_Vec ahead = along.Normalized() * (after ? length : -length);
    GeomLib::ExtendCurveToPoint(longer, end.Translated(ahead), continuity, after);
  }
  return longer;
}

}  // namespace

Handle(Geom_Surface) SurfaceAround(const TopoDS_Face& face, double length, int continuity) {
  const Handle(Geom_Surface) whole = WholeSurfaceOf(face);
  // An extrusion is endless along its direction, so only its basis curve needs to grow. If that
  // curve is closed or of no bounded kind, the surface comes back unchanged further down.
  if (const auto drawnOut = Handle(Geom_SurfaceOfLinearExtrusion)::DownCast(whole); !drawnOut.IsNull())
    if (const auto longer = LongerCurve(drawnOut->BasisCurve(), length, continuity); !longer.IsNull())
      return new Geom_SurfaceOfLinearExtrusion(longer, drawnOut->Direction());
  Handle(Geom_BoundedSurface) surface = Handle(Geom_BSplineSurface)::DownCast(whole);
  if (surface.IsNull()) surface = Handle(Geom_BezierSurface)::DownCast(whole);
  if (surface.IsNull()) return whole;
  // The surface is shared with the face and must not grow itself.
  surface = Handle(Geom_BoundedSurface)::DownCast(surface->Copy());
  // A direction in which the surface closes has no end to extend.
  for (const bool inU : {true, false})
    if (!(inU ? surface->IsUClosed() : surface->IsVClosed()))
      for (const bool after : {true, false}) GeomLib::ExtendSurfByLength(surface, length, continuity, inU, after);
  return surface;
}

const TopoDS_Face& BorderGrowth::GroundOf(int face) {
  // References into a std::map stay valid when entries are added, so a ground that was handed out
  // survives calls for other faces.
  TopoDS_Face& ground = _Grounds[face];
  if (!ground.IsNull()) return ground;
  ground = _Graph.Face(face);
  // Half the length is left over beyond what a walk by the full length needs: a length of -4 gives
  // 6 on each open side.
  const Handle(Geom_Surface) surface = SurfaceAround(ground, 1.5 * std::abs(_Length), _Growth.continuity);
  if (!surface->IsKind(STANDARD_TYPE(Geom_BoundedSurface))) return ground;
  // MakeFace leaves the face forward. Without setting the old orientation again, normals taken on
  // the ground of a reversed face would point into the material.
  const TopAbs_Orientation orientation = ground.Orientation();
  BRep_Builder().MakeFace(ground, surface, BRep_Tool::Tolerance(_Graph.Face(face)));
  ground.Orientation(orientation);
  return ground;
}

Handle(Geom_Curve) BorderGrowth::Lengthened(const Handle(Geom_Curve) & curve, double first, double last) const {
  if (!IsFree(curve)) return curve;
  // Trimming first makes the extensions start at the ends of the piece and not at those of the
  // whole curve.
  Handle(Geom_BoundedCurve) longer = new Geom_TrimmedCurve(curve, first, last);
  for (const bool after : {false, true}) {
    gp_Pnt end;
    gp_Vec along;
    longer->D1(after ? longer->LastParameter() : longer->FirstParameter(), end, along);
    const double more = (after ? 4 : -4) * std::abs(_Length);
    GeomLib::ExtendCurveToPoint(longer, end.Translated(along.Normalized() * more), 1, after);
  }
  return longer;
}

Handle(Geom_Curve) BorderGrowth::GoneOn(const CurvePiece& piece, const TopoDS_Face& ground) const {
  constexpr double MostTurn = 1.2;
  const Handle(Geom_Curve) longer = Lengthened(piece.curve, piece.first, piece.last);
  const Handle(Geom_Surface) surface = WholeSurfaceOf(ground);
  if (!Handle(Geom_Plane)::DownCast(surface).IsNull()) return longer;
  const gp_Pnt start = piece.curve->Value(piece.first), end = piece.curve->Value(piece.last);
  const gp_Pnt middle = piece.curve->Value((piece.first + piece.last) / 2);
  const gp_Dir up = OutwardNormal(ground, middle);
  // The curve is swept along the normal at its middle. Where the surface has turned by more than
  // 1.2 radians, about 69 degrees, it runs nearly along that sweep, and the crossing would be
  // badly defined.
  if (up.Angle(OutwardNormal(ground, start)) > MostTurn || up.Angle(OutwardNormal(ground, end)) > MostTurn) return {};
  // The crossing brings the straight ends back onto the surface. It may consist of several curves,
  // so the one through the start, middle and end of the piece is picked.
  return CurveOver({start, middle, end}, CrossingsOf(surface, new Geom_SurfaceOfLinearExtrusion(longer, up),
                                                     RegionAround({start, middle, end})));
}

Bnd_Box BorderGrowth::RegionAround(const std::vector<gp_Pnt>& points) const {
  Bnd_Box region;
  for (const gp_Pnt& point : points) region.Add(point);
  // As far as Lengthened draws a free curve out, so that the crossing is not cut off before its
  // ends.
  region.Enlarge(4 * std::abs(_Length));
  return region;
}

Handle(Geom_Curve) BorderGrowth::CurveOver(const std::vector<gp_Pnt>& points,
                                           const std::vector<Handle(Geom_Curve)>& curves) {
  // Takes the first curve that fits, not the best one; without points the very first would do.
  for (const Handle(Geom_Curve) & curve : curves)
    if (std::ranges::all_of(
            points, [&](const gp_Pnt& point) { return ParameterOn(curve, point, LengthTolerance).has_value(); }))
      return curve;
  return {};
}

CurvePiece BorderGrowth::Beside(const TopoDS_Edge& edge, int face, const SurfaceForm& form, double length) {
  const TopoDS_Face& old = _Graph.Face(face);
  // Walks on the grown surface, where there is room beyond the edge, while the normals below come
  // from the old face, on which the edge has its parameters.
  const Sheet sheet(WholeSurfaceOf(GroundOf(face)));
  return CurveThrough([&](double s) {
    const double at = ParameterAt(edge, s);
    const gp_Pnt point = BRepAdaptor_Curve(edge).Value(at);
    return Walked(form, sheet, point,
                  gp_Vec(TangentAt(edge, at)).Crossed(OutwardNormal(old, ParameterOn(old, edge, at))), length);
  });
}

Advance BorderGrowth::AdvanceOf(const TopoDS_Edge& edge, int face, double length) {
  const Handle(Geom_Surface) surface = WholeSurfaceOf(GroundOf(face));
  const SurfaceForm form = FormOf(_Graph.Face(face));
  const CurveForm curve = FormOf(edge);
  const BRepAdaptor_Curve adaptor(edge);
  const gp_Pnt middle = MiddlePoint(edge);
  const gp_Dir normal = OutwardNormal(_Graph.Face(face), middle);
  const gp_Dir along = TangentAt(edge, (adaptor.FirstParameter() + adaptor.LastParameter()) / 2);
  const gp_Vec out = along.Crossed(normal);
  Advance advance;
  advance.reached = Walked(form, Sheet(surface), middle, out, length);
  Handle(Geom_Surface) limit;  // the face ends where its surface meets this
  if (form.kind == SurfaceKind::Plane && curve.kind == CurveKind::Circle) {
    const double radius = curve.frame.Location().Distance(advance.reached);
    // When the circle shrinks, the length must stay below its radius: with a radius of 5, a length
    // of 3 leaves a circle of 2, but 5 leaves none.
    if (gp_Vec(curve.frame.Location(), middle).Dot(out) * length < 0 && std::abs(length) >= curve.radius)
      throw KernelFailure("the border closes before that length", {edge});
    limit = new Geom_CylindricalSurface(gp_Ax3(curve.frame), radius);
  } else if (form.kind == SurfaceKind::Cylinder && curve.kind == CurveKind::Line) {
    const gp_Vec radius(form.frame.Location(), advance.reached);
    // The plane holds the axis and the point reached. Crossing with the axis removes whatever part
    // of the radius runs along it.
    limit = new Geom_Plane(advance.reached, gp_Vec(form.frame.Direction()).Crossed(radius));
  } else if (curve.kind == CurveKind::Circle && (form.kind == SurfaceKind::Sphere || IsAround(curve, form))) {
    // By symmetry all points of the circle move alike, so the new border lies in a plane parallel
    // to the old one.
    limit = new Geom_Plane(advance.reached, curve.frame.Direction());
  } else if (curve.kind == CurveKind::Circle && IsAcrossBend(curve, form)) {
    // Only the sign of this counts: it tells whether moving outwards turns forwards or backwards
    // about the axis. With a bend radius of 10 and a length of 5 the angle is 0.5, or -0.5 when
    // the sign is negative.
    const double turn = gp_Vec(form.frame.Location(), curve.frame.Location()).Crossed(out).Dot(form.frame.Direction());
    gp_Trsf way;
    way.SetRotation(form.frame.Axis(), std::copysign(length / form.radius, turn * length));
    // Replaces the walked point, since the length is measured along the middle of the pipe here
    // and not on its skin.
    advance.reached = middle.Transformed(way);
    limit = new Geom_Plane(advance.reached, curve.frame.Direction().Transformed(way));
  } else {
    advance.border = GoneOn(Beside(edge, face, form, length), GroundOf(face));
    if (advance.border.IsNull()) throw KernelFailure("the surface does not go on like that", {edge});
    return advance;
  }
  Bnd_Box region = BoxOf(edge);
  region.Enlarge(2 * std::abs(length));
  // A plane through the axis of a cylinder cuts it in two lines, for example; the point reached
  // tells which of them is meant.
  advance.border = NearestCurve(CrossingsOf(surface, limit, region), advance.reached, edge);
  return advance;
}

bool BorderGrowth::IsAround(const CurveForm& curve, const SurfaceForm& form) {
  return (form.kind == SurfaceKind::Cylinder || form.kind == SurfaceKind::Cone || form.kind == SurfaceKind::Torus) &&
         curve.frame.Direction().IsParallel(form.frame.Direction(), 1e-6) &&
         gp_Lin(form.frame.Location(), form.frame.Direction()).Distance(curve.frame.Location()) < LengthTolerance;
}

bool BorderGrowth::IsAcrossBend(const CurveForm& curve, const SurfaceForm& form) {
  return form.kind == SurfaceKind::Torus && curve.frame.Direction().IsNormal(form.frame.Direction(), 1e-6) &&
         std::abs(form.frame.Location().Distance(curve.frame.Location()) - form.radius) < LengthTolerance;
}

gp_Pnt BorderGrowth::Walked(const SurfaceForm& form, const Sheet& sheet, const gp_Pnt& from, const gp_Vec& out,
                            double length) {
  if (form.kind == SurfaceKind::Plane) return from.Translated(out * length);
  if (form.kind == SurfaceKind::Cylinder) {
    const gp_Dir axis = form.frame.Direction();
    const gp_Vec rise = gp_Vec(axis) * out.Dot(axis);
    const gp_Vec radius(form.frame.Location(), from);
    // The cross product grows with the radius, hence the division by its square. For a radius of 2
    // and a direction straight around, it gives 2 / 4 = 0.5 radians per unit of length, an arc of
    // exactly 1.
    const double turn = (radius - gp_Vec(axis) * radius.Dot(axis)).Crossed(out).Dot(axis) / (form.radius * form.radius);
    return from.Translated(rise * length).Rotated(form.frame.Axis(), turn * length);
  }
  if (form.kind == SurfaceKind::Sphere) {
    const gp_Vec radius(form.frame.Location(), from);
    return from.Rotated(gp_Ax1(form.frame.Location(), radius.Crossed(out)), length / form.radius);
  }
  Sheet::Foot at = sheet.FootOf(from, {});
  // The sign goes into the direction here, as the steps below have a positive size.
  gp_Vec way = length < 0 ? -out : out;
  constexpr int Steps = 16;
  const double step = std::abs(length) / Steps;
  for (int i = 0; i < Steps; i++) {
    Sheet::Foot next = sheet.FootOf(at.point.Translated(way * step), at.parameter);
    // A foot that no longer moves means that the surface ends here. The walk stops short, and no
    // direction is taken from two equal points.
    if (next.point.Distance(at.point) < 1e-12) break;
    // The step is meant as an arc, but points are set by their chord, which is shorter by about
    // the bend squared over 24: a bend of 0.2 gives 0.9983 of the step. The second foot uses this
    // corrected distance.
    const double bend = gp_Vec(at.normal).Angle(next.normal), chord = step * (1 - bend * bend / 24);
    next = sheet.FootOf(at.point.Translated(gp_Vec(at.point, next.point).Normalized() * chord), next.parameter);
    way = gp_Vec(at.point, next.point).Normalized();
    at = next;
  }
  return at.point;
}

Handle(Geom_Curve) BorderGrowth::NearestCurve(const std::vector<Handle(Geom_Curve)>& curves, const gp_Pnt& point,
                                              const TopoDS_Edge& culprit) {
  Handle(Geom_Curve) nearest;
  // Shrinks with each find, so a later curve is taken only if it comes within the distance of the
  // best one so far.
  double least = 10 * LengthTolerance;
  for (const Handle(Geom_Curve) & curve : curves)
    if (const auto t = ParameterOn(curve, point, least)) {
      least = curve->Value(*t).Distance(point);
      nearest = curve;
    }
  if (nearest.IsNull()) throw KernelFailure("the surface does not go on that far", {culprit});
  return nearest;
}

}  // namespace kernel
