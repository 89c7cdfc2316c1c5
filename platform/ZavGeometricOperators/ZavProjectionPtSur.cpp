/*
 * Intersects a surface with the unbounded line through the point, so places behind the point are
 * found as well as those ahead. Run fills the list of solutions anew each time, and GetSolutions
 * is of use only after it. The surface is held by reference and must outlive the object.
 */
#include "ZavProjectionPtSur.h"

#include <GeomAPI_IntCS.hxx>
#include <Geom_Line.hxx>
#include <algorithm>
#include <cmath>

#include "ZavHoxnull.h"
#include "ZavMathKernel.h"
#include "ZavSurfaceKernel.h"

ZavProjectionPtSur::ZavProjectionPtSur(const ZavMathPoint& point, const ZavSurface& surface,
                                       const ZavMathDirection& direction)
    : _Point(point), _Surface(surface), _Direction(direction) {}

HRESULT ZavProjectionPtSur::Run() {
  _Solutions.clear();
  const Handle(Geom_Curve) ray = new Geom_Line(KernelPoint(_Point), KernelVector(_Direction));
  const GeomAPI_IntCS crossing(ray, _Surface.GetKernel().surface);
  for (int i = 1; crossing.IsDone() && i <= crossing.NbPoints(); ++i) {
    double u, v, t;
    crossing.Parameters(i, u, v, t);
    // The line's direction has unit length, so its parameter t is already the signed distance from
    // the point.
    _Solutions.push_back({{u, v}, t});
  }
  // Ordered by size without sign: 5, -2 and 3 become -2, 3, 5. Of two equally far places the one
  // found first stays first.
  std::stable_sort(_Solutions.begin(), _Solutions.end(),
                   [](const Solution& a, const Solution& b) { return std::abs(a.distance) < std::abs(b.distance); });
  return _Solutions.empty() ? E_FAIL : S_OK;
}

std::unique_ptr<ZavProjectionPtSur> ZavCreateProjection(const ZavMathPoint& point, const ZavSurface* surface,
                                                        const ZavMathDirection& direction) {
  if (surface) return std::make_unique<ZavProjectionPtSur>(point, *surface, direction);
  ZavHoxnull();
  return nullptr;
}
