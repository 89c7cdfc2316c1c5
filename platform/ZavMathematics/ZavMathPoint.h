/*
 * Wraps the vector from the origin in a type of its own, so that places and shifts do not mix. The
 * difference of two points is a vector, a point moved by a vector is a point, and two points
 * cannot be added. Distances and middles are built on these operators.
 */
#pragma once
#include "ZavMathVector.h"

// A point in space; the origin by default.
class ZavMathPoint {
 public:
  ZavMathPoint() = default;
  ZavMathPoint(double x, double y, double z) : _FromOrigin(x, y, z) {}

  double GetX() const { return _FromOrigin.GetX(); }
  double GetY() const { return _FromOrigin.GetY(); }
  double GetZ() const { return _FromOrigin.GetZ(); }
  void GetCoord(double& x, double& y, double& z) const { _FromOrigin.GetCoord(x, y, z); }
  void GetCoord(double (&xyz)[3]) const { _FromOrigin.GetCoord(xyz); }
  void SetCoord(double x, double y, double z) { _FromOrigin.SetCoord(x, y, z); }
  double operator[](int i) const { return _FromOrigin[i]; }  // from 0

  ZavMathPoint& operator+=(const ZavMathVector& v) { return _FromOrigin += v, *this; }
  ZavMathPoint& operator-=(const ZavMathVector& v) { return _FromOrigin -= v, *this; }
  // The point is taken by value, so the operand stays as it was.
  friend ZavMathPoint operator+(ZavMathPoint point, const ZavMathVector& v) { return point += v; }
  friend ZavMathPoint operator-(ZavMathPoint point, const ZavMathVector& v) { return point -= v; }
  friend ZavMathVector operator-(const ZavMathPoint& to, const ZavMathPoint& from) {
    return to._FromOrigin - from._FromOrigin;
  }
  bool operator==(const ZavMathPoint&) const = default;

  double DistanceTo(const ZavMathPoint& other) const { return (other - *this).Norm(); }
  double SquareDistanceTo(const ZavMathPoint& other) const { return (other - *this).SquareNorm(); }
  // Goes half of the way to the other point: from 2 to 6 it is 2 + 4 * 0.5 = 4.
  ZavMathPoint GetMiddle(const ZavMathPoint& other) const { return *this + (other - *this) * 0.5; }

 private:
  ZavMathVector _FromOrigin;
};
