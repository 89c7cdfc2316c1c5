/*
 * Describes a full circle by a plane, whose origin is the centre, and a radius, and evaluates
 * points on it by angle.
 */
#pragma once
#include "ZavMathPlane.h"

// A full circle: its centre, radius and plane.
class ZavMathCircle {
 public:
  ZavMathCircle() = default;
  ZavMathCircle(const ZavMathPoint& centre, double radius, const ZavMathVector& first, const ZavMathVector& second)
      : ZavMathCircle(ZavMathPlane(centre, first, second), radius) {}
  ZavMathCircle(const ZavMathPlane& plane, double radius) : _Plane(plane), _Radius(radius) {}

  const ZavMathPoint& GetCenter() const { return _Plane.GetOrigin(); }
  double GetRadius() const { return _Radius; }
  const ZavMathPlane& GetPlane() const { return _Plane; }
  const ZavMathDirection& GetNormal() const { return _Plane.GetNormal(); }
  // The angle is in radians, from the plane's first direction towards its second: 0 gives centre +
  // first * radius.
  ZavMathPoint EvalPoint(double angle) const {
    return _Plane.EvalPoint(_Radius * std::cos(angle), _Radius * std::sin(angle));
  }

 private:
  ZavMathPlane _Plane;
  double _Radius = 1;
};
