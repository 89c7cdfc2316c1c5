#pragma once
#include "ZavMathVector.h"

// A vector of length 1, whatever it is made from; (1, 0, 0) by default and for a null vector.
class ZavMathDirection : public ZavMathVector {
 public:
  ZavMathDirection() : ZavMathVector(1, 0, 0) {}
  ZavMathDirection(double x, double y, double z) : ZavMathVector(x, y, z) { Normalize(); }
  ZavMathDirection(const ZavMathVector& vector) : ZavMathVector(vector) { Normalize(); }
  ZavMathDirection operator-() const { return ZavMathVector::operator-(); }

  void SetCoord(double x, double y, double z) { *this = ZavMathDirection(x, y, z); }
  ZavMathVector& operator+=(const ZavMathVector&) = delete;
  ZavMathVector& operator-=(const ZavMathVector&) = delete;
  ZavMathVector& operator*=(double) = delete;
};
