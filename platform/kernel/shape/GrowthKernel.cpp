/*
 * Moves surfaces along their normals by changing what defines them, poles or a swept curve, so
 * that the parameters stay as they were. GrownPlainForm sends a spline, or a Bezier patch turned
 * into one, to GrownSpline, and the curve of a swept surface to GrownProfile. GrownSpline has the
 * form recognised, tries the pole moves for it and keeps the first result that passes HasGrown. A
 * null handle means that the surface does not fit, while a round form that would vanish throws.
 */
#include "GrowthKernel.h"

#include <BRepBuilderAPI_MakeFace.hxx>
#include <GeomConvert.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_BezierSurface.hxx>
#include <Geom_Circle.hxx>
#include <Geom_Line.hxx>
#include <Geom_SurfaceOfLinearExtrusion.hxx>
#include <Geom_SurfaceOfRevolution.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <Precision.hxx>
#include <array>
#include <cmath>
#include <functional>
#include <optional>

#include "ResultKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

constexpr double EXACT = 1e-6;

// Gives the unit normal and sets `at` to the point. Nothing where the derivatives are parallel or
// one vanishes, as at the pole of a sphere, since no direction can be told there.
std::optional<gp_Vec> NormalAt(const Geom_Surface& surface, double u, double v, gp_Pnt& at) {
  gp_Vec du, dv;
  surface.D1(u, v, at, du, dv);
  const gp_Vec normal = du.Crossed(dv);
  if (normal.Magnitude() < 1e-12 * (1 + du.Magnitude() * dv.Magnitude())) return {};
  return normal.Normalized();
}

// Whether each point has gone where its normal points, and as far.
bool HasGrown(const Geom_Surface& from, const Geom_Surface& to, double growth) {
  double u1, u2, v1, v2;
  from.Bounds(u1, u2, v1, v2);
  // Compares sixteen places at the same parameters of both surfaces. A place without a normal is
  // passed over, not counted as a failure.
  for (const double i : {0.05, 0.37, 0.71, 0.95})
    for (const double j : {0.05, 0.37, 0.71, 0.95}) {
      gp_Pnt at;
      const double u = u1 + i * (u2 - u1), v = v1 + j * (v2 - v1);
      const auto normal = NormalAt(from, u, v, at);
      if (normal && to.Value(u, v).Distance(at.Translated(*normal * growth)) > EXACT) return false;
    }
  return true;
}

// Where the poles of a round form go. They lie beyond it, the further the larger its arcs are.
using PoleMove = std::function<gp_Pnt(const Geom_BSplineSurface&, int, int)>;

// `outwards` is the growth away from the axis or centre, and along a plane's normal.
std::vector<PoleMove> PoleMoves(const SurfaceForm& form, double outwards) {
  const gp_Pnt origin = form.frame.Location();
  const gp_Vec axis(form.frame.Direction());
  const auto height = [=](const gp_Pnt& pole) { return gp_Vec(origin, pole).Dot(axis); };
  const auto across = [=](const gp_Pnt& pole) { return gp_Vec(origin, pole) - height(pole) * axis; };
  switch (form.kind) {
    case SurfaceKind::Plane:
      return {[=](const auto& s, int i, int j) { return s.Pole(i, j).Translated(axis * outwards); }};
    case SurfaceKind::Cylinder:
      // A pole moves in proportion to its distance from the axis. With radius 10 and growth 1, a
      // corner pole at 14.142 moves by 1.414 to 15.556, which is 11 times the root of 2.
      return {[=](const auto& s, int i, int j) {
        return s.Pole(i, j).Translated(across(s.Pole(i, j)) * (outwards / form.radius));
      }};
    case SurfaceKind::Sphere:
      return {[=](const auto& s, int i, int j) {
        return s.Pole(i, j).Translated(gp_Vec(origin, s.Pole(i, j)) * (outwards / form.radius));
      }};
    case SurfaceKind::Cone:
      return {[=](const auto& s, int i, int j) {
        const gp_Pnt pole = s.Pole(i, j);
        // The radius of the cone at the height of this pole. Dividing by it gives a pole on the
        // cone a step along the normal, and a pole beyond the cone a longer step away from the
        // axis.
        const double radius = form.radius + height(pole) * std::tan(form.halfAngle);
        return pole.Translated((across(pole) * (std::cos(form.halfAngle) / radius) - std::sin(form.halfAngle) * axis) *
                               outwards);
      }};
    case SurfaceKind::Torus: {
      // The first pole of each row around the axis lies in it, whichever way the rows run.
      const auto move = [=](const gp_Pnt& pole, const gp_Pnt& first) {
        // The first pole tells the true radius of its row. With a main radius of 10, a tube of 2
        // and growth 1, the row at radius 12 has ratio 0.5: its poles on the circle go out by 1, a
        // corner pole at 16.97 by 1.414.
        const double ratio = outwards / form.minorRadius, radius = across(first).Magnitude();
        return pole.Translated(across(pole) * ((radius - form.radius) * ratio / radius) + height(pole) * ratio * axis);
      };
      // Either u or v may run around the axis, so there is a move for both, and the caller tests
      // which one is right.
      return {[=](const auto& s, int i, int j) { return move(s.Pole(i, j), s.Pole(1, j)); },
              [=](const auto& s, int i, int j) { return move(s.Pole(i, j), s.Pole(i, 1)); }};
    }
    default:
      return {};
  }
}

// From the axis, the centre or the middle of a tube to a point; the normal of a plane.
gp_Vec Outwards(const SurfaceForm& form, const gp_Pnt& at) {
  const gp_Vec axis(form.frame.Direction()), from(form.frame.Location(), at);
  const gp_Vec across = from - from.Dot(axis) * axis;
  if (form.kind == SurfaceKind::Plane) return axis;
  if (form.kind == SurfaceKind::Sphere) return from;
  return form.kind == SurfaceKind::Torus ? from - across.Normalized() * form.radius : across;
}

Handle(Geom_Surface) GrownSpline(const Handle(Geom_BSplineSurface) & spline, double growth) {
  const BRepBuilderAPI_MakeFace whole(spline, Precision::Confusion());
  if (!whole.IsDone()) return {};
  const SurfaceForm form = FormOf(whole.Face(), EXACT);
  if (form.kind == SurfaceKind::Free) return {};
  double u1, u2, v1, v2;
  spline->Bounds(u1, u2, v1, v2);
  gp_Pnt at;
  const auto normal = NormalAt(*spline, 0.55 * u1 + 0.45 * u2, 0.55 * v1 + 0.45 * v2, at);
  if (!normal) return {};
  // The normal may point towards the axis, as on the wall of a bore: there a growth of 1 turns a
  // radius of 5 into 4.
  const double outwards = normal->Dot(Outwards(form, at)) < 0 ? -growth : growth;
  const double radius = form.kind == SurfaceKind::Torus ? form.minorRadius : form.radius;
  // A plane has no radius and that of a cone changes with the height, so both are left out.
  if (form.kind != SurfaceKind::Plane && form.kind != SurfaceKind::Cone && radius + outwards < EXACT)
    throw KernelFailure("A round face would shrink to nothing.");
  // The tube must not reach the axis: a main radius of 10 with a tube of 8 cannot take 2 more.
  if (form.kind == SurfaceKind::Torus && form.radius - radius - outwards < EXACT)
    throw KernelFailure("A round face would run into itself.");
  for (const PoleMove& move : PoleMoves(form, outwards)) {
    const Handle(Geom_BSplineSurface) grown = Handle(Geom_BSplineSurface)::DownCast(spline->Copy());
    // Poles are read from the old spline, since the move for a torus needs the first pole of a row
    // unmoved. Weights and knots come with the copy.
    for (int i = 1; i <= spline->NbUPoles(); i++)
      for (int j = 1; j <= spline->NbVPoles(); j++) grown->SetPole(i, j, move(*spline, i, j));
    if (HasGrown(*spline, *grown, growth)) return Handle(Geom_Surface)(grown);
  }
  return {};
}

// The line or arc that a swept surface is made of, after it has grown. Null for other curves.
Handle(Geom_Curve) GrownProfile(const Handle(Geom_SweptSurface) & swept, double growth) {
  Handle(Geom_Curve) curve = swept->BasisCurve();
  while (const auto trimmed = Handle(Geom_TrimmedCurve)::DownCast(curve)) curve = trimmed->BasisCurve();
  const bool isTurned = swept->IsKind(STANDARD_TYPE(Geom_SurfaceOfRevolution));
  constexpr double Somewhere = 0.3;
  gp_Pnt at;
  // The normal is taken on the basis curve itself, which lies at u = 0 of a turned surface and at
  // v = 0 of an extruded one, so `at` can be measured from the centre of the circle.
  const auto normal = isTurned ? NormalAt(*swept, 0, Somewhere, at) : NormalAt(*swept, Somewhere, 0, at);
  if (!normal) return {};
  if (curve->IsKind(STANDARD_TYPE(Geom_Line))) return Handle(Geom_Curve)::DownCast(curve->Translated(*normal * growth));
  const auto circle = Handle(Geom_Circle)::DownCast(curve->Copy());
  if (circle.IsNull()) return {};
  const double outwards = normal->Dot(gp_Vec(circle->Location(), at)) < 0 ? -growth : growth;
  if (circle->Radius() + outwards < EXACT) throw KernelFailure("A round face would shrink to nothing.");
  circle->SetRadius(circle->Radius() + outwards);
  return Handle(Geom_Curve)(circle);
}

}  // namespace

Handle(Geom_Surface) GrownPlainForm(const Handle(Geom_Surface) & surface, double growth) {
  if (const auto spline = Handle(Geom_BSplineSurface)::DownCast(surface)) return GrownSpline(spline, growth);
  if (surface->IsKind(STANDARD_TYPE(Geom_BezierSurface)))
    return GrownSpline(GeomConvert::SurfaceToBSplineSurface(surface), growth);
  const auto swept = Handle(Geom_SweptSurface)::DownCast(surface);
  const Handle(Geom_Curve) profile = swept.IsNull() ? Handle(Geom_Curve)() : GrownProfile(swept, growth);
  if (profile.IsNull()) return {};
  const Handle(Geom_SweptSurface) grown = Handle(Geom_SweptSurface)::DownCast(swept->Copy());
  if (const auto turned = Handle(Geom_SurfaceOfRevolution)::DownCast(grown))
    turned->SetBasisCurve(profile);
  else
    Handle(Geom_SurfaceOfLinearExtrusion)::DownCast(grown)->SetBasisCurve(profile);
  gp_Pnt at;  // an arc that is swept along a slanted way is no cylinder
  // A line that is turned askew to the axis fails here too. Unlike in HasGrown, a missing normal
  // also gives null.
  for (const double u : {0.2, 1.4})
    for (const double v : {0.1, 0.8})
      if (const auto normal = NormalAt(*surface, u, v, at);
          !normal || grown->Value(u, v).Distance(at.Translated(*normal * growth)) > EXACT)
        return {};
  return Handle(Geom_Surface)(grown);
}

}  // namespace kernel
