/*
 * Gives flat counterparts of the vector and the point in space, with the same split: points differ
 * by a vector and move by a vector. The hull in ZavMathOBB.cpp is built from them.
 */
#pragma once
#include <cmath>

// A vector in a plane, and a point in it.
class ZavMathVector2D {
 public:
  ZavMathVector2D(double x = 0, double y = 0) : _X(x), _Y(y) {}
  double GetX() const { return _X; }
  double GetY() const { return _Y; }
  void GetCoord(double& x, double& y) const { x = _X, y = _Y; }
  void SetCoord(double x, double y) { _X = x, _Y = y; }
  double Dot(const ZavMathVector2D& v) const { return _X * v._X + _Y * v._Y; }
  // Positive when v lies counterclockwise from this vector, negative when clockwise, 0 when
  // parallel: (1, 0) with (0, 1) gives 1. The hull depends on this sign.
  double Cross(const ZavMathVector2D& v) const { return _X * v._Y - _Y * v._X; }
  double Norm() const { return std::hypot(_X, _Y); }
  friend ZavMathVector2D operator+(const ZavMathVector2D& a, const ZavMathVector2D& b) {
    return {a._X + b._X, a._Y + b._Y};
  }
  friend ZavMathVector2D operator-(const ZavMathVector2D& a, const ZavMathVector2D& b) {
    return {a._X - b._X, a._Y - b._Y};
  }
  friend ZavMathVector2D operator*(const ZavMathVector2D& v, double factor) { return {v._X * factor, v._Y * factor}; }
  // Compares the coordinates exactly, without a tolerance.
  bool operator==(const ZavMathVector2D&) const = default;

 private:
  double _X, _Y;
};

// A place rather than a shift: it has no length or products, and only a vector can be added to it.
class ZavMathPoint2D {
 public:
  ZavMathPoint2D(double x = 0, double y = 0) : _X(x), _Y(y) {}
  double GetX() const { return _X; }
  double GetY() const { return _Y; }
  void GetCoord(double& x, double& y) const { x = _X, y = _Y; }
  void SetCoord(double x, double y) { _X = x, _Y = y; }
  double DistanceTo(const ZavMathPoint2D& other) const { return (other - *this).Norm(); }
  friend ZavMathPoint2D operator+(const ZavMathPoint2D& p, const ZavMathVector2D& v) {
    return {p._X + v.GetX(), p._Y + v.GetY()};
  }
  friend ZavMathVector2D operator-(const ZavMathPoint2D& to, const ZavMathPoint2D& from) {
    return {to._X - from._X, to._Y - from._Y};
  }
  bool operator==(const ZavMathPoint2D&) const = default;

 private:
  double _X, _Y;
};
