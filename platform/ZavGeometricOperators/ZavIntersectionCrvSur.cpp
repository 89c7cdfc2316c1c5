/*
 * Intersects a curve with a surface and keeps the points within the limits of both, sorted along
 * the curve. The limits begin as the full ranges of curve and surface, and Run reads them each
 * time, discarding its earlier points.
 */
#include "ZavIntersectionCrvSur.h"

#include <GeomAPI_IntCS.hxx>
#include <algorithm>

#include "ZavHoxnull.h"
#include "ZavMathKernel.h"
#include "ZavSurfaceKernel.h"

ZavIntersectionCrvSur::ZavIntersectionCrvSur(const ZavCurve& curve, const ZavSurface& surface)
    : _Curve(curve), _Surface(surface), _CurveLimits(curve.GetLimits()), _SurfaceLimits(surface.GetLimits()) {}

int ZavIntersectionCrvSur::Run() {
  _Points.clear();
  const GeomAPI_IntCS crossing(_Curve.GetKernel().curve, _Surface.GetKernel().surface);
  // A return of 1 means that the calculation failed; finding no points still returns 0.
  if (!crossing.IsDone()) return 1;
  // A small allowance in parameter space, so that rounding does not lose a hit right at an end or
  // border.
  const double slack = Precision::PConfusion();
  for (int i = 1; i <= crossing.NbPoints(); ++i) {
    double u, v, t;
    crossing.Parameters(i, u, v, t);
    if (t < _CurveLimits.GetLow() - slack || t > _CurveLimits.GetHigh() + slack) continue;
    // The place is passed as limits of zero extent, which turns Contains into a test for a single
    // point.
    if (!_SurfaceLimits.Contains({u, v, u, v}, slack)) continue;
    _Points.push_back({FromKernel(crossing.Point(i)), t, {u, v}});
  }
  std::sort(_Points.begin(), _Points.end(), [](const Point& a, const Point& b) { return a.onCurve < b.onCurve; });
  return 0;
}

std::unique_ptr<ZavIntersectionCrvSur> ZavCreateIntersection(const ZavCurve* curve, const ZavSurface* surface) {
  if (curve && surface) return std::make_unique<ZavIntersectionCrvSur>(*curve, *surface);
  ZavHoxnull();
  return nullptr;
}
