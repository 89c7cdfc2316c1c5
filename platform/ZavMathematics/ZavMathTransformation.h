#pragma once
#include "HRESULT.h"
#include "ZavMath3x3Matrix.h"
#include "ZavMathPlane.h"

class ZavHoxOutput;

// An affine transformation: a linear part, then a translation. The identity by default.
//
//   const ZavMathTransformation move(ZavMathVector(0, 0, 10)), turn(axisLine, angle);
//   ZavMathPoint image = (move * turn) * point;  // turns first
class ZavMathTransformation {
 public:
  ZavMathTransformation() = default;
  explicit ZavMathTransformation(const ZavMathVector& translation) : _Translation(translation) {}
  ZavMathTransformation(const ZavMath3x3Matrix& linear, const ZavMathVector& translation)
      : _Linear(linear), _Translation(translation) {}
  ZavMathTransformation(const ZavMathPoint& centre, double ratio);        // scaling
  ZavMathTransformation(const ZavMathLine& axis, double angle);           // rotation, in radians
  explicit ZavMathTransformation(const ZavMathPlane& mirror);             // reflection
  ZavMathTransformation(const ZavMathAxis& from, const ZavMathAxis& to);  // brings one system onto the other

  const ZavMath3x3Matrix& GetMatrix() const { return _Linear; }
  const ZavMathVector& GetTranslation() const { return _Translation; }
  // Three rows of the linear part, then the translation.
  HRESULT GetCoefficients(int count, double* coefficients) const;  // E_INVALIDARG unless count is 12
  HRESULT SetCoefficients(int count, const double* coefficients);

  ZavMathTransformation operator*(const ZavMathTransformation& first) const;  // the right one acts first
  HRESULT GetInverse(ZavMathTransformation& inverse) const;                   // E_FAIL when it flattens space
  ZavMathPoint operator*(const ZavMathPoint& point) const;
  ZavMathVector operator*(const ZavMathVector& vector) const { return _Linear * vector; }
  ZavMathLine operator*(const ZavMathLine& line) const {
    return {*this * line.GetOrigin(), _Linear * line.GetDirection()};
  }
  ZavMathPlane operator*(const ZavMathPlane& plane) const;
  ZavMathAxis operator*(const ZavMathAxis& axis) const;
  // Images with direct frames, also in a mirror: the third direction of an axis, the normal of a plane keeps its side.
  HRESULT ApplyToPlane(const ZavMathPlane& plane, ZavMathPlane& image) const { return image = *this * plane, S_OK; }
  HRESULT ApplyToAxis(const ZavMathAxis& axis, ZavMathAxis& image) const { return image = *this * axis, S_OK; }

  // What it is. Tolerances apply to the coefficients of the linear part.
  bool IsIdentity(double tolerance = 1e-9) const;
  bool IsTranslation(double tolerance = 1e-9) const;  // the linear part is the identity
  bool IsIsometry(double tolerance = 1e-6) const;     // keeps all distances; mirrors do
  bool IsMirroring() const { return _Linear.GetDeterminant() < 0; }
  // Uniform scaling about a point, by a ratio other than 1.
  bool IsScaling() const;
  bool IsScaling(ZavMathPoint& centre, double& ratio) const;
  // A pure turn about an axis, without shift along it. The angle lies between 0 and pi, around the axis' direction.
  bool IsRotation(double tolerance, ZavMathLine& axis) const;
  bool IsRotation(double tolerance, double& angle, ZavMathLine& axis) const;
  // See ZavMath3x3Matrix: 1, 1, 1 for a rigid move.
  void GetEigenValues(double (&values)[3]) const { _Linear.EigenVectors(values); }
  bool IsSameAs(const ZavMathTransformation& other, double tolerance = 1e-6) const;

  void Dump(ZavHoxOutput& output) const;

 private:
  ZavMath3x3Matrix _Linear;
  ZavMathVector _Translation;
};
