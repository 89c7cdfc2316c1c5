#pragma once
#include "HRESULT.h"
#include "ZavMathDirection.h"
#include "ZavMathPoint.h"

// An infinite line. Its parameter is the distance from the origin along the direction.
class ZavMathLine {
 public:
  ZavMathLine() = default;
  ZavMathLine(const ZavMathPoint& origin, const ZavMathVector& direction) : _Origin(origin), _Direction(direction) {}

  const ZavMathPoint& GetOrigin() const { return _Origin; }
  const ZavMathDirection& GetDirection() const { return _Direction; }
  HRESULT GetOrigin(ZavMathPoint& origin) const { return origin = _Origin, S_OK; }
  HRESULT GetDirection(ZavMathVector& direction) const { return direction = _Direction, S_OK; }
  HRESULT Set(const ZavMathPoint& origin, const ZavMathVector& direction);  // E_INVALIDARG for a null direction
  void SetOrigin(const ZavMathPoint& origin) { _Origin = origin; }
  void ReverseDirection() { _Direction = -_Direction; }

  ZavMathPoint EvalPoint(double at) const { return _Origin + _Direction * at; }
  double GetParam(const ZavMathPoint& point) const { return (point - _Origin).Dot(_Direction); }
  ZavMathPoint Project(const ZavMathPoint& point, double* at = nullptr) const;
  double DistanceTo(const ZavMathPoint& point) const { return std::sqrt(SquareDistanceTo(point)); }
  double SquareDistanceTo(const ZavMathPoint& point) const { return Project(point).SquareDistanceTo(point); }

  // Closest points of two lines by their parameters. Diagnosis: 0 parallel, 1 one closest pair, 2 the same line.
  double DistanceTo(const ZavMathLine& other, double& at, double& atOther, int& diagnosis) const;
  // True when the lines cross within the tolerance.
  bool Intersect(const ZavMathLine& other, double tolerance, double& at) const;

 private:
  ZavMathPoint _Origin;
  ZavMathDirection _Direction;
};
