/*
 * Builds the orthonormal frame of a plane and intersects planes with planes and lines, by walking
 * from a known point until the signed distance is zero.
 */
#include "ZavMathPlane.h"

#include "ZavTolerance.h"

HRESULT ZavMathPlane::Set(const ZavMathPoint& origin, const ZavMathVector& first, const ZavMathVector& second) {
  if (first.Norm() == 0 || second.Norm() == 0 || first.IsParallel(second, 1e-12)) return E_INVALIDARG;
  const ZavMathDirection normal = first.Cross(second);
  // Built whole before it is assigned, since ReverseNormal passes in this plane's own origin and
  // directions.
  _Axis = ZavMathAxis(origin, first, normal.Cross(first), normal);
  return S_OK;
}

int ZavMathPlane::Intersect(const ZavMathPlane& other, ZavMathLine& line) const {
  if (GetNormal().IsParallel(other.GetNormal()))
    return DistanceTo(other.GetOrigin()) <= ZavGetDefaultTolerance().GetResolution() ? 2 : 0;
  const ZavMathDirection direction = GetNormal().Cross(other.GetNormal());
  const ZavMathVector across = direction.Cross(GetNormal());  // in this plane, towards the other one
  // For z = 0 and x = 3, across is (1, 0, 0), the distance is -3 and the step 3.
  const double step = -other.SignedDistanceTo(GetOrigin()) / across.Dot(other.GetNormal());
  line = ZavMathLine(GetOrigin() + across * step, direction);
  return 1;
}

bool ZavMathPlane::Intersect(const ZavMathLine& line, ZavMathPoint& point) const {
  const double slope = line.GetDirection().Dot(GetNormal());
  // The slope is the sine of the angle between line and plane.
  if (std::abs(slope) < 1e-9) return false;
  point = line.EvalPoint(-SignedDistanceTo(line.GetOrigin()) / slope);
  return true;
}
