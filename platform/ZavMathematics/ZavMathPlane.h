#pragma once
#include "ZavMathAxis.h"
#include "ZavMathLine.h"

// A plane with an orthonormal frame; the normal is first x second. By default the plane z = 0.
//
//   const ZavMathPlane middle(a.GetMiddle(b), b - a);
//   if (middle.SignedDistanceTo(point) > 0) ...  // on the side that the normal points to
class ZavMathPlane {
 public:
  ZavMathPlane() = default;
  // The frame depends on the normal alone, so that results repeat.
  ZavMathPlane(const ZavMathPoint& origin, const ZavMathVector& normal) : _Axis(origin, normal) {}
  // The second direction is made square to the first.
  ZavMathPlane(const ZavMathPoint& origin, const ZavMathVector& first, const ZavMathVector& second) {
    Set(origin, first, second);
  }
  static ZavMathPlane Through(const ZavMathPoint& a, const ZavMathPoint& b, const ZavMathPoint& c) {
    return {a, b - a, c - a};
  }

  const ZavMathPoint& GetOrigin() const { return _Axis.GetOrigin(); }
  const ZavMathDirection& GetFirstDirection() const { return _Axis.GetFirstDirection(); }
  const ZavMathDirection& GetSecondDirection() const { return _Axis.GetSecondDirection(); }
  const ZavMathDirection& GetNormal() const { return _Axis.GetThirdDirection(); }
  const ZavMathAxis& GetAxis() const { return _Axis; }
  HRESULT GetOrigin(ZavMathPoint& origin) const { return _Axis.GetOrigin(origin); }
  HRESULT GetDirections(ZavMathVector& first, ZavMathVector& second) const {
    return first = GetFirstDirection(), second = GetSecondDirection(), S_OK;
  }
  HRESULT GetNormal(ZavMathVector& normal) const { return normal = GetNormal(), S_OK; }
  // E_INVALIDARG, and nothing changed, for parallel directions.
  HRESULT Set(const ZavMathPoint& origin, const ZavMathVector& first, const ZavMathVector& second);
  void SetOrigin(const ZavMathPoint& origin) { _Axis.SetOrigin(origin); }
  void Translate(const ZavMathVector& by) { SetOrigin(GetOrigin() + by); }
  void ReverseNormal() { Set(GetOrigin(), GetSecondDirection(), GetFirstDirection()); }

  double SignedDistanceTo(const ZavMathPoint& point) const { return (point - GetOrigin()).Dot(GetNormal()); }
  double DistanceTo(const ZavMathPoint& point) const { return std::abs(SignedDistanceTo(point)); }
  ZavMathPoint Project(const ZavMathPoint& point) const { return point - GetNormal() * SignedDistanceTo(point); }
  ZavMathPoint EvalPoint(double u, double v) const {
    return GetOrigin() + GetFirstDirection() * u + GetSecondDirection() * v;
  }
  void GetParam(const ZavMathPoint& point, double& u, double& v) const {
    const ZavMathVector from = point - GetOrigin();
    u = from.Dot(GetFirstDirection()), v = from.Dot(GetSecondDirection());
  }

  // 1 when they cross in `line`, 0 when they are parallel and apart, 2 for the same plane.
  int Intersect(const ZavMathPlane& other, ZavMathLine& line) const;
  static int Intersect(const ZavMathPlane& a, const ZavMathPlane& b, ZavMathLine& line) { return a.Intersect(b, line); }
  // False when the line runs parallel to the plane.
  bool Intersect(const ZavMathLine& line, ZavMathPoint& point) const;

 private:
  ZavMathAxis _Axis;
};
