/*
 * Free helper functions that classify, project, convert and intersect curves, surfaces and faces.
 * They share no state: each reads the Open CASCADE geometry behind its arguments, and just
 * ZavCreateCurveToCanonic asks the factory for something new. Results in output arguments count
 * only when the return value says so.
 */
#include "ZavGeometricTools.h"

#include <GProp_PEquation.hxx>
#include <GeomAPI_ProjectPointOnSurf.hxx>
#include <GeomLProp_SLProps.hxx>
#include <Geom_Circle.hxx>
#include <Geom_Line.hxx>
#include <IntCurvesFace_Intersector.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <algorithm>

#include "OrNoneKernel.h"
#include "ShapeQueriesKernel.h"
#include "TolerancesKernel.h"
#include "ZavBodyKernel.h"
#include "ZavGeoFactory.h"
#include "ZavHoxnull.h"
#include "ZavMathKernel.h"
#include "ZavSurfaceKernel.h"

int ZavCreateCurveAffineSupport(const ZavListPtr<ZavCurve>& curves, ZavMathPlane& plane) {
  constexpr int Steps = 16;
  std::vector<gp_Pnt> points;
  for (const ZavCurve* curve : curves) {
    if (!curve) continue;
    const ZavCrvLimits limits = curve->GetLimits();
    // An infinite line is known by any part of it.
    const double low = std::max(limits.GetLow(), -1e3), high = std::min(limits.GetHigh(), 1e3);
    // Seventeen points stand for each curve. An endless line is sampled from -1000 to 1000, one
    // point every 125.
    for (int i = 0; i <= Steps; ++i) points.push_back(curve->GetKernel().curve->Value(low + (high - low) * i / Steps));
  }
  if (points.empty()) return 0;
  // The array is a view of the vector's own memory, not a copy, so the vector must not grow while
  // it is in use. It also needs a first element, hence the test for empty before.
  const GProp_PEquation support(TColgp_Array1OfPnt(points.front(), 1, static_cast<int>(points.size())),
                                LengthTolerance);
  if (support.IsPlanar()) plane = PlaneFromKernel(support.Plane().Position());
  return support.IsPoint() ? 0 : support.IsLinear() ? 1 : support.IsPlanar() ? 2 : 3;
}

ZavSurLimits ZavExtandSurLimits(const ZavSurLimits& limits, double ratio) {
  double uMin, vMin, uMax, vMax;
  limits.GetExtremities(uMin, vMin, uMax, vMax);
  // The ratio applies to each side: 0 to 10 with ratio 0.1 becomes -1 to 11. A negative ratio
  // shrinks the limits.
  const double u = (uMax - uMin) * ratio, v = (vMax - vMin) * ratio;
  return {uMin - u, vMin - v, uMax + u, vMax + v};
}

bool ZavHoxCreateDistanceMinLim(const ZavMathPoint& point, const ZavSurface* surface, const ZavSurLimits& limits,
                                ZavSurParam& nearest) {
  if (!surface) return ZavHoxnull(), false;
  double uMin, vMin, uMax, vMax;
  limits.GetExtremities(uMin, vMin, uMax, vMax);
  const Handle(Geom_Surface)& geometry = surface->GetKernel().surface;
  // Finds the places within the limits where the line to the point is perpendicular to the
  // surface. There may be several, or none.
  const GeomAPI_ProjectPointOnSurf projection(KernelPoint(point), geometry, uMin, uMax, vMin, vMax);
  double best = Precision::Infinite();
  const auto offer = [&](double u, double v) {
    const double distance = geometry->Value(u, v).Distance(KernelPoint(point));
    // Of equally near places the first one offered stays, since the comparison is strict.
    if (distance < best) best = distance, nearest = {u, v};
  };
  for (int i = 1; projection.IsDone() && i <= projection.NbPoints(); ++i) {
    double u, v;
    projection.Parameters(i, u, v);
    offer(u, v);
  }
  // One perpendicular place is enough to finish; the border is sampled only when there was none.
  if (!Precision::IsInfinite(best)) return true;
  // Beyond the limits the nearest place lies on their border.
  constexpr int Steps = 64;
  // Walks all four sides at once, 65 samples on each. The result is the nearest sample, so its
  // accuracy depends on the size of the limits.
  for (int i = 0; i <= Steps; ++i) {
    const double u = uMin + (uMax - uMin) * i / Steps, v = vMin + (vMax - vMin) * i / Steps;
    offer(u, vMin), offer(u, vMax), offer(uMin, v), offer(uMax, v);
  }
  return !Precision::IsInfinite(best);
}

ZavCurve* ZavCreateCurveToCanonic(ZavGeoFactory* factory, ZavCurve* curve) {
  if (!factory || !curve) return ZavHoxnull(), nullptr;
  const Handle(Standard_Type)& type = curve->GetKernel().curve->DynamicType();
  // Compares the exact class, so a trimmed line or a spline shaped like a circle goes on to be
  // recognised below.
  if (type == STANDARD_TYPE(Geom_Line) || type == STANDARD_TYPE(Geom_Circle)) return curve;
  ZavMathCircle circle;
  // Just the plane and the radius are passed on; the limits of an arc are not.
  if (curve->GetCircle(circle)) return factory->CreateCircle(circle.GetPlane(), circle.GetRadius());
  ZavMathLine line;
  if (!curve->GetLine(line)) return nullptr;
  ZavMathPoint from, to;
  curve->Eval(curve->GetLimits().GetLow(), from);
  curve->Eval(curve->GetLimits().GetHigh(), to);
  return factory->CreateLine(from, to);
}

double ZavLocalMaxOffset(const ZavSurface* surface, const ZavSurParam& at, double distance) {
  if (!surface) return ZavHoxnull(), 0;
  // Order 2, because curvature needs second derivatives.
  GeomLProp_SLProps properties(surface->GetKernel().surface, at.GetParamU(), at.GetParamV(), 2, Precision::Confusion());
  if (!properties.IsCurvatureDefined()) return 0;
  // An offset degenerates in the centre of the sharpest bend on its side.
  const double bend = distance > 0 ? properties.MaxCurvature() : -properties.MinCurvature();
  const double most = bend > 1e-12 ? 1 / bend : Precision::Infinite();
  return distance > 0 ? std::min(distance, most) : std::max(distance, -most);
}

std::vector<double> ZavFindHits(const ZavMathLine& line, const ZavListPtrZavFace& faces) {
  // gp_Dir has length one, so the hits are distances from the line's origin, negative behind it.
  const gp_Lin ray(KernelPoint(line.GetOrigin()), gp_Dir(KernelVector(line.GetDirection())));
  const double reach = ZavGetDefaultTolerance().GetScale();
  std::vector<double> hits;
  for (const ZavFace* face : faces) {
    const TopoDS_Face shape = ZavFaceOf(*face);
    // A cheap test first, so that faces far from the line skip the costly intersection.
    if (WideBoxOf(shape).IsOut(ray)) continue;
    const std::vector<double> ofFace = OrNone([&] {
      IntCurvesFace_Intersector crossing(shape, LengthTolerance);
      crossing.Perform(ray, -reach, reach);
      std::vector<double> at;
      for (int i = 1; crossing.IsDone() && i <= crossing.NbPnt(); ++i) at.push_back(crossing.WParameter(i));
      return at;
    });
    hits.insert(hits.end(), ofFace.begin(), ofFace.end());
  }
  // Hits are gathered face by face and need sorting. Equal ones stay: a line through an edge
  // shared by two faces can be reported twice.
  std::sort(hits.begin(), hits.end());
  return hits;
}
