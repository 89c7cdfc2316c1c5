#pragma once
#include <memory>
#include <vector>

#include "ZavCurve.h"
#include "ZavSurface.h"

// Points where a curve meets a surface, in the order of the curve. Where the curve runs in the surface there is none.
class ZavIntersectionCrvSur {
 public:
  struct Point {
    ZavMathPoint point;
    double onCurve;
    ZavSurParam onSurface;
  };

  ZavIntersectionCrvSur(const ZavCurve& curve, const ZavSurface& surface);
  void SetLimits(const ZavCrvLimits& limits) { _CurveLimits = limits; }
  void SetLimits(const ZavSurLimits& limits) { _SurfaceLimits = limits; }

  int Run();  // 0 on success, also without points
  const std::vector<Point>& GetPoints() const { return _Points; }

 private:
  const ZavCurve& _Curve;
  const ZavSurface& _Surface;
  ZavCrvLimits _CurveLimits;
  ZavSurLimits _SurfaceLimits;
  std::vector<Point> _Points;
};

std::unique_ptr<ZavIntersectionCrvSur> ZavCreateIntersection(const ZavCurve* curve, const ZavSurface* surface);
