/*
 * Does the arithmetic of vectors in space on three doubles. The operators rest on a few methods: *
 * between two vectors is Dot, ^ is Cross, and sums and scalings change a copy through the compound
 * operators. Comparison with == is exact, whereas IsParallel and IsOrthogonal allow for an angle.
 */
#pragma once
#include <cmath>

// A vector in space; (0, 0, 0) by default.
class ZavMathVector {
 public:
  ZavMathVector() = default;
  ZavMathVector(double x, double y, double z) : _X(x), _Y(y), _Z(z) {}

  double GetX() const { return _X; }
  double GetY() const { return _Y; }
  double GetZ() const { return _Z; }
  void GetCoord(double& x, double& y, double& z) const { x = _X, y = _Y, z = _Z; }
  void GetCoord(double (&xyz)[3]) const { GetCoord(xyz[0], xyz[1], xyz[2]); }
  void SetCoord(double x, double y, double z) { _X = x, _Y = y, _Z = z; }
  // Unchecked: an index other than 0 and 1 gives Z.
  double operator[](int i) const { return i == 0 ? _X : i == 1 ? _Y : _Z; }  // from 0

  ZavMathVector operator-() const { return {-_X, -_Y, -_Z}; }
  ZavMathVector& operator+=(const ZavMathVector& v) { return _X += v._X, _Y += v._Y, _Z += v._Z, *this; }
  ZavMathVector& operator-=(const ZavMathVector& v) { return _X -= v._X, _Y -= v._Y, _Z -= v._Z, *this; }
  ZavMathVector& operator*=(double factor) { return _X *= factor, _Y *= factor, _Z *= factor, *this; }
  friend ZavMathVector operator+(ZavMathVector a, const ZavMathVector& b) { return a += b; }
  friend ZavMathVector operator-(ZavMathVector a, const ZavMathVector& b) { return a -= b; }
  friend ZavMathVector operator*(ZavMathVector v, double factor) { return v *= factor; }
  friend ZavMathVector operator*(double factor, ZavMathVector v) { return v *= factor; }
  // Multiplies by the reciprocal, so the last digit can differ from that of a true division.
  friend ZavMathVector operator/(ZavMathVector v, double divisor) { return v *= 1 / divisor; }
  friend double operator*(const ZavMathVector& a, const ZavMathVector& b) { return a.Dot(b); }
  // C++ ranks ^ below + and ==, so a product in a sum needs brackets: a ^ b + c means a ^ (b + c).
  friend ZavMathVector operator^(const ZavMathVector& a, const ZavMathVector& b) { return a.Cross(b); }
  bool operator==(const ZavMathVector&) const = default;

  double Dot(const ZavMathVector& v) const { return _X * v._X + _Y * v._Y + _Z * v._Z; }
  // Right-handed: (1, 0, 0) with (0, 1, 0) gives (0, 0, 1), and swapping the two flips the sign.
  ZavMathVector Cross(const ZavMathVector& v) const {
    return {_Y * v._Z - _Z * v._Y, _Z * v._X - _X * v._Z, _X * v._Y - _Y * v._X};
  }
  double SquareNorm() const { return Dot(*this); }
  double Norm() const { return std::sqrt(SquareNorm()); }
  void Normalize();  // to length 1; a null vector becomes (1, 0, 0)
  ZavMathVector Normalized() const {
    ZavMathVector unit = *this;
    unit.Normalize();
    return unit;
  }

  double GetAngleTo(const ZavMathVector& v) const;  // 0 to pi; 0 when one of the two is null
  // 0 to 2 pi, counted around the normal.
  double GetAngleTo(const ZavMathVector& v, const ZavMathVector& normal) const;
  // The bound grows with both lengths, so only directions matter; a null vector is parallel and
  // orthogonal to every finite one.
  bool IsParallel(const ZavMathVector& v, double angle = 1e-6) const;  // opposite directions are parallel too
  bool IsOrthogonal(const ZavMathVector& v, double angle = 1e-6) const;

 private:
  double _X = 0, _Y = 0, _Z = 0;
};
