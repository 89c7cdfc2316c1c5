/*
 * Answers questions about one surface along two paths. Evaluation, projection and limits go
 * straight to the Open CASCADE geometry. The canonical type, the descriptions and the comparison
 * go through GetForm, which recognises planes, cylinders, cones, spheres and tori. GetType
 * therefore tells how the surface is stored, while GetCanonicalType tells what it amounts to.
 * Queries that return bool leave their output arguments untouched when they answer false.
 */
#include "ZavSurface.h"

#include <BRep_Builder.hxx>
#include <GeomLProp_SLProps.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_BezierSurface.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_OffsetSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_SurfaceOfLinearExtrusion.hxx>
#include <Geom_SurfaceOfRevolution.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <ShapeAnalysis_Surface.hxx>
#include <algorithm>
#include <cmath>
#include <optional>

#include "PointSearchKernel.h"
#include "ZavGeoFactoryKernel.h"
#include "ZavMathKernel.h"
#include "ZavSurfaceKernel.h"

// FormOf takes a face, so a temporary one is laid over the whole surface. The result is kept, and
// later calls return a reference to that same object.
const SurfaceForm& ZavSurface::Kernel::GetForm() const {
  if (!form) {
    TopoDS_Face face;
    BRep_Builder().MakeFace(face, surface, Precision::Confusion());
    form = FormOf(face);
  }
  return *form;
}

ZavSurface::ZavSurface(ZavGeoFactory* factory, unsigned long tag, std::unique_ptr<Kernel> kernel)
    : ZavGeometry(factory, tag), _Kernel(std::move(kernel)) {}
ZavSurface::~ZavSurface() = default;

int ZavSurface::GetType() const {
  static const std::pair<Handle(Standard_Type), int> types[] = {
      {STANDARD_TYPE(Geom_Plane), ZavTypeId_Plane},
      {STANDARD_TYPE(Geom_CylindricalSurface), ZavTypeId_Cylinder},
      {STANDARD_TYPE(Geom_ConicalSurface), ZavTypeId_Cone},
      {STANDARD_TYPE(Geom_SphericalSurface), ZavTypeId_Sphere},
      {STANDARD_TYPE(Geom_ToroidalSurface), ZavTypeId_Torus},
      {STANDARD_TYPE(Geom_SurfaceOfLinearExtrusion), ZavTypeId_ExtrusionSurface},
      {STANDARD_TYPE(Geom_SurfaceOfRevolution), ZavTypeId_RevolutionSurface},
      {STANDARD_TYPE(Geom_OffsetSurface), ZavTypeId_WrappingSurface},
  };
  for (const auto& [kind, type] : types)
    if (_Kernel->surface->IsKind(kind)) return type;
  // Bezier and B-spline surfaces end here, as does whatever class the table lacks. No class in the
  // table derives from another, so its order does not matter.
  return ZavTypeId_NurbsSurface;
}

ZavMathPoint ZavSurface::EvalPoint(const ZavSurParam& at) const {
  return FromKernel(_Kernel->surface->Value(at.GetParamU(), at.GetParamV()));
}

bool ZavSurface::EvalNormal(const ZavSurParam& at, ZavMathVector& normal) const {
  // Order 1 asks for first derivatives, which is all that a normal needs.
  const GeomLProp_SLProps properties(_Kernel->surface, at.GetParamU(), at.GetParamV(), 1, Precision::Confusion());
  if (!const_cast<GeomLProp_SLProps&>(properties).IsNormalDefined()) return false;
  normal = FromKernel(gp_Vec(const_cast<GeomLProp_SLProps&>(properties).Normal()));
  return true;
}

bool ZavSurface::GetParamOfPoint(const ZavMathPoint& point, ZavSurParam& at) const {
  // The projector is built anew for each call; to place many points on one surface, keep a single
  // projector, as LiesOn does.
  ShapeAnalysis_Surface projection(_Kernel->surface);
  const gp_Pnt2d found = projection.ValueOfUV(KernelPoint(point), Precision::Confusion());
  if (!std::isfinite(found.X()) || !std::isfinite(found.Y())) return false;
  at = {found.X(), found.Y()};
  return true;
}

ZavSurLimits ZavSurface::GetLimits() const {
  double uMin, uMax, vMin, vMax;
  _Kernel->surface->Bounds(uMin, uMax, vMin, vMax);
  // Bounds gives both ends of u and then both of v, but the limits take the two minima first.
  // Endless directions come out as plus or minus Precision::Infinite(), as for a plane.
  return {uMin, vMin, uMax, vMax};
}

ZavSurface* ZavSurface::GetBasicSurface() {
  const auto offset = Handle(Geom_OffsetSurface)::DownCast(_Kernel->surface);
  if (offset.IsNull()) return this;
  // The offset of a simple surface is a simple one.
  const Handle(Geom_Surface) simple = offset->Surface();
  // Surface() gives the equivalent elementary surface, or null when there is none. A cylinder of
  // radius 10 offset outwards by 2 thus yields the cylinder of radius 12, not the one of radius
  // 10; a free-form offset yields its basis.
  return GetFactory()->GetKernel().SurfaceOf(simple.IsNull() ? offset->BasisSurface() : simple);
}

// Whether points all over the one surface lie on the other.
static bool LiesOn(const Handle(Geom_Surface) & surface, const Handle(Geom_Surface) & on) {
  // Four steps make a grid of 5 by 5 points, borders included. An endless direction is cut to -100
  // to 100 and so sampled at -100, -50, 0, 50 and 100.
  constexpr int Steps = 4;
  constexpr double Reach = 100;  // of swept surfaces, which have no end
  const auto spline = Handle(Geom_BSplineSurface)::DownCast(on);
  std::optional<PointSearch> search;
  std::optional<ShapeAnalysis_Surface> projection;
  // Just one of the two is filled: the search for a spline, the projector for other surfaces.
  // Either then serves the whole grid.
  spline.IsNull() ? void(projection.emplace(on)) : void(search.emplace(spline));
  double u1, u2, v1, v2;
  surface->Bounds(u1, u2, v1, v2);
  for (double* end : {&u1, &u2, &v1, &v2})
    if (Precision::IsInfinite(*end)) *end = std::clamp(*end, -Reach, Reach);
  for (int i = 0; i <= Steps; ++i)
    for (int j = 0; j <= Steps; ++j) {
      const gp_Pnt point = surface->Value(u1 + (u2 - u1) * i / Steps, v1 + (v2 - v1) * j / Steps);
      if (search && !search->Find(point, LengthTolerance)) return false;
      // Gap() reports on the latest projection, so ValueOfUV has to run first.
      if (projection) projection->ValueOfUV(point, Precision::Confusion());
      if (projection && projection->Gap() > LengthTolerance) return false;
    }
  return true;
}

bool ZavSurface::IsSameAs(const ZavSurface* other, const ZavMathTransformation& transformation) const {
  if (!other) return false;
  // Throws for a transformation that scales unevenly, even if the two surfaces are the same
  // object.
  const gp_Trsf move = KernelTransformation(transformation);
  if (move.Form() == gp_Identity && other->_Kernel->surface == _Kernel->surface) return true;
  // A copy, because it is moved below and the cached form must stay as it is. The other form is
  // just read, so a reference will do.
  SurfaceForm moved = _Kernel->GetForm();
  const SurfaceForm& others = other->_Kernel->GetForm();
  if (moved.kind != others.kind) return false;
  if (moved.kind != SurfaceKind::Free) {
    moved.frame.Transform(move);
    // The scale factor is negative for a mirroring transformation, but radii stay positive: radius
    // 5 under factor -2 becomes 10. The half angle of a cone needs no change, since even scaling
    // keeps angles.
    moved.radius *= std::abs(move.ScaleFactor());
    moved.minorRadius *= std::abs(move.ScaleFactor());
    return SameSurface(moved, others);
  }
  // Transformed returns a new surface; the stored one, which others may share, does not move.
  const auto image = Handle(Geom_Surface)::DownCast(_Kernel->surface->Transformed(move));
  return LiesOn(image, other->_Kernel->surface) || LiesOn(other->_Kernel->surface, image);  // one may be longer
}

int ZavSurface::GetCanonicalType() const {
  switch (_Kernel->GetForm().kind) {
    case SurfaceKind::Plane:
      return ZavTypeId_Plane;
    case SurfaceKind::Cylinder:
      return ZavTypeId_Cylinder;
    case SurfaceKind::Cone:
      return ZavTypeId_Cone;
    case SurfaceKind::Sphere:
      return ZavTypeId_Sphere;
    case SurfaceKind::Torus:
      return ZavTypeId_Torus;
    case SurfaceKind::Free:
      break;
  }
  return 0;
}

bool ZavSurface::GetPlane(ZavMathPlane& plane) const {
  const SurfaceForm& form = _Kernel->GetForm();
  if (form.kind != SurfaceKind::Plane) return false;
  plane = PlaneFromKernel(form.frame);
  return true;
}

// Unlike GetPlane, this hands over all three directions as they are, so a left-handed frame stays
// left-handed.
bool ZavSurface::GetAxisSystem(ZavMathAxis& axis) const {
  const SurfaceForm& form = _Kernel->GetForm();
  if (form.kind == SurfaceKind::Free) return false;
  axis = FromKernel(form.frame);
  return true;
}

bool ZavSurface::GetRadius(double& radius) const {
  const SurfaceForm& form = _Kernel->GetForm();
  // A cone has no single radius and a torus has two, so they are refused here and have their own
  // queries.
  if (form.kind != SurfaceKind::Cylinder && form.kind != SurfaceKind::Sphere) return false;
  radius = form.radius;
  return true;
}

bool ZavSurface::GetCone(ZavMathPoint& apex, double& halfAngle) const {
  const SurfaceForm& form = _Kernel->GetForm();
  if (form.kind != SurfaceKind::Cone) return false;
  halfAngle = std::abs(form.halfAngle);
  // The form's radius is measured at the frame's origin, and the apex lies radius / tan(halfAngle)
  // away along the axis. Radius 10 at 45 degrees puts it 10 behind the origin; at -45 degrees the
  // tangent changes sign and it lies 10 ahead. So the signed angle is needed here, though the
  // caller gets the absolute one.
  const gp_Vec towardsApex = gp_Vec(form.frame.Direction()) * (-form.radius / std::tan(form.halfAngle));
  apex = FromKernel(form.frame.Location().Translated(towardsApex));
  return true;
}

bool ZavSurface::GetTorus(double& majorRadius, double& minorRadius) const {
  const SurfaceForm& form = _Kernel->GetForm();
  if (form.kind != SurfaceKind::Torus) return false;
  majorRadius = form.radius, minorRadius = form.minorRadius;
  return true;
}
