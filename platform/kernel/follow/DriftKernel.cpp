/*
 * Sees round faces as balls rolling along a spine and uses that view to shift, widen or thicken
 * them. TubeAt finds the ball at a point; BulgesOut compares its centre with the outward normal,
 * and Drifted moves points away from that centre. Drifted returns the new surface together with a
 * function that carries old points onto it, so both have to apply the same shift, widening and
 * thickening. The old sheet stays unchanged, since the work is done on a copy.
 */
#include "DriftKernel.h"

#include <ElCLib.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_ToroidalSurface.hxx>

#include "CrossingKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"

inline namespace kernel {

gp_Vec AwayFrom(const gp_Ax1& axis, const gp_Pnt& point) {
  const gp_Vec away = FromAxis(axis, point);
  // Normalized() throws on a null vector, so a point on the axis has to be caught first.
  return away.Magnitude() > 1e-12 ? away.Normalized() : gp_Vec();
}

Tube TubeAt(const Sheet& sheet, const gp_Pnt& point) {
  const GeomAdaptor_Surface& surface = sheet.Adaptor();
  if (sheet.Type() == GeomAbs_Cylinder) {
    const gp_Lin axis(surface.Cylinder().Axis());
    return {ElCLib::Value(ElCLib::Parameter(axis, point), axis), axis.Direction(), surface.Cylinder().Radius()};
  }
  if (sheet.Type() == GeomAbs_Cone) {
    const gp_Cone cone = surface.Cone();
    const gp_Lin axis(cone.Axis());
    // The centre lies where the cone's normal through the point meets the axis, not level with the
    // point. With a semi-angle of 45° and a reference radius of 10, a point at height 0 has its
    // centre at 10 and a ball of radius 14.14.
    const double along = ElCLib::Parameter(axis, point) + axis.Distance(point) * std::tan(cone.SemiAngle());
    const double radius = cone.RefRadius() * std::cos(cone.SemiAngle()) + along * std::sin(cone.SemiAngle());
    // Beyond the tip the signed radius turns negative.
    return {ElCLib::Value(along, axis), axis.Direction(), std::abs(radius)};
  }
  if (sheet.Type() == GeomAbs_Sphere) return {surface.Sphere().Location(), {}, surface.Sphere().Radius()};
  if (sheet.Type() == GeomAbs_Torus) {
    const gp_Torus torus = surface.Torus();
    gp_Vec away = AwayFrom(torus.Axis(), point);
    // Where a ball is larger than its way round, it reaches over the axis.
    const auto off = [&](double side) {  // of a point on the surface, or in the middle of the tube
      const double distance = torus.Location().Translated(away * side * torus.MajorRadius()).Distance(point);
      return std::min(distance, std::abs(distance - torus.MinorRadius()));
    };
    // With radii 2 and 5, a point 1 off the axis and 4 up is 5 from the centre on the far side, so
    // it belongs to that tube.
    if (torus.MinorRadius() > torus.MajorRadius() && off(-1) < off(1)) away.Reverse();
    return {torus.Location().Translated(away * torus.MajorRadius()), gp_Vec(torus.Axis().Direction()).Crossed(away),
            torus.MinorRadius()};
  }
  return {point, {}, 0};
}

bool BulgesOut(const TopoDS_Face& round) {
  const gp_Pnt inside = InnerPoint(round);
  const gp_Vec out(TubeAt(Sheet(WholeSurfaceOf(round)), inside).centre, inside);
  // In a hole the normal points to the axis, which makes this negative; a flat face gives a null
  // vector and so false.
  return out.Dot(OutwardNormal(round, inside)) > 0;
}

double SlantOf(const Sheet& sheet) {
  return sheet.Type() == GeomAbs_Cone ? std::cos(sheet.Adaptor().Cone().SemiAngle()) : 1;
}

gp_Vec Across(const Sheet& sheet, const gp_Vec& shift) {
  if (sheet.Type() != GeomAbs_Cylinder && sheet.Type() != GeomAbs_Cone) return shift;
  const gp_Vec axis = sheet.Type() == GeomAbs_Cone ? sheet.Adaptor().Cone().Axis().Direction()
                                                   : sheet.Adaptor().Cylinder().Axis().Direction();
  return shift - axis * axis.Dot(shift);
}

bool IsSameAxis(const gp_Ax1& a, const gp_Ax1& b) {
  // IsCoaxial heeds the sense of direction, hence the second try with one axis reversed.
  return a.IsCoaxial(b, 1e-6, LengthTolerance / 100) || a.IsCoaxial(b.Reversed(), 1e-6, LengthTolerance / 100);
}

FaceChange Drifted(const Sheet& old, const Drift& drift) {
  Handle(Geom_Surface) surface = Handle(Geom_Surface)::DownCast(old.Surface()->Copy());
  surface->Translate(drift.shift);
  const auto changed = [&](double radius, double change) {
    // A radius that does not change passes, however small it is.
    if (change && radius + change < 1e-6) throw KernelFailure("A round face would shrink to nothing.");
    return radius + change;
  };
  const auto thicker = [&](double radius) { return changed(radius, drift.thickening); };
  if (drift.thickening) {
    if (auto cylinder = Handle(Geom_CylindricalSurface)::DownCast(surface))
      cylinder->SetRadius(thicker(cylinder->Radius()));
    // Thickening counts along the normal, the reference radius across the axis: at a semi-angle of
    // 60°, 1 mm thicker takes 2 mm more radius.
    if (auto cone = Handle(Geom_ConicalSurface)::DownCast(surface))
      cone->SetRadius(std::max(0., cone->RefRadius() + drift.thickening / std::cos(cone->SemiAngle())));
    if (auto sphere = Handle(Geom_SphericalSurface)::DownCast(surface)) sphere->SetRadius(thicker(sphere->Radius()));
  }
  if (drift.thickening || drift.widening)
    if (auto torus = Handle(Geom_ToroidalSurface)::DownCast(surface))  // its setters know only rings
      surface = new Geom_ToroidalSurface(torus->Position(), changed(torus->MajorRadius(), drift.widening),
                                         thicker(torus->MinorRadius()));
  // Takes points from before the change, and holds copies because it outlives this call. Widening
  // is for a torus only, as its axis is asked for here.
  const auto carry = [old, drift](const gp_Pnt& point) {
    gp_Vec move = drift.shift;
    if (drift.widening) move += AwayFrom(old.Adaptor().Torus().Axis(), point) * drift.widening;
    const Tube tube = TubeAt(old, point);
    // On the surface the vector is as long as the radius, so 1 mm on a radius of 5 adds a fifth of
    // it, just 1 mm.
    if (drift.thickening && tube.radius) move += gp_Vec(tube.centre, point) * (drift.thickening / tube.radius);
    return point.Translated(move);
  };
  std::shared_ptr<gp_Trsf> motion;
  // Only a pure shift of a plane, cylinder, cone, sphere or torus gets a motion; TaperRoundEnds
  // gives up when a change has none.
  if (!drift.widening && !drift.thickening && old.Type() < GeomAbs_BezierSurface) {
    motion = std::make_shared<gp_Trsf>();
    motion->SetTranslation(drift.shift);
  }
  return {{surface, {}}, carry, true, motion};
}

}  // namespace kernel
