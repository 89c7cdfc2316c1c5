/*
 * Sets infinite lines, projects points onto them and finds where two of them come closest.
 * Intersect rests on DistanceTo, which gives both the gap and the kind of pair.
 */
#include "ZavMathLine.h"

#include "ZavTolerance.h"

HRESULT ZavMathLine::Set(const ZavMathPoint& origin, const ZavMathVector& direction) {
  // Tested before the assignment, because a direction made from a null vector silently becomes (1,
  // 0, 0).
  if (direction.Norm() == 0) return E_INVALIDARG;
  _Origin = origin;
  _Direction = direction;
  return S_OK;
}

ZavMathPoint ZavMathLine::Project(const ZavMathPoint& point, double* at) const {
  const double parameter = GetParam(point);
  if (at) *at = parameter;
  return EvalPoint(parameter);
}

double ZavMathLine::DistanceTo(const ZavMathLine& other, double& at, double& atOther, int& diagnosis) const {
  const ZavMathVector between = other._Origin - _Origin;
  if (_Direction.IsParallel(other._Direction)) {
    at = GetParam(other._Origin);
    atOther = 0;
    const double distance = DistanceTo(other._Origin);
    diagnosis = distance <= ZavGetDefaultTolerance().GetResolution() ? 2 : 0;
    return distance;
  }
  const ZavMathVector normal = _Direction.Cross(other._Direction);
  // For the x axis and a line along y through (3, 4, 5), at is 3, atOther is -4 and the distance
  // 5.
  at = between.Cross(other._Direction).Dot(normal) / normal.SquareNorm();
  atOther = between.Cross(_Direction).Dot(normal) / normal.SquareNorm();
  diagnosis = 1;
  return EvalPoint(at).DistanceTo(other.EvalPoint(atOther));
}

bool ZavMathLine::Intersect(const ZavMathLine& other, double tolerance, double& at) const {
  double atOther;
  int diagnosis;
  // The call comes first, as it fills in the diagnosis; coinciding lines do not count as crossing.
  return DistanceTo(other, at, atOther, diagnosis) <= tolerance && diagnosis == 1;
}
