#pragma once
#include "ZavMathVector.h"

// A matrix with three rows and columns; the identity by default.
class ZavMath3x3Matrix {
 public:
  ZavMath3x3Matrix() = default;
  ZavMath3x3Matrix(const ZavMathVector& firstColumn, const ZavMathVector& secondColumn,
                   const ZavMathVector& thirdColumn);

  double operator()(int row, int column) const { return _Values[row][column]; }  // from 0
  double& operator()(int row, int column) { return _Values[row][column]; }
  ZavMathVector operator*(const ZavMathVector& v) const;
  ZavMath3x3Matrix operator*(const ZavMath3x3Matrix& right) const;
  bool operator==(const ZavMath3x3Matrix&) const = default;

  double GetDeterminant() const;
  ZavMath3x3Matrix GetTransposed() const;
  bool GetInverse(ZavMath3x3Matrix& inverse) const;  // false for a matrix that flattens space

  // By how much the matrix stretches space, the strongest first; the last is negative when it mirrors, so that the
  // product is the determinant. A rotation gives 1, 1, 1.
  void EigenVectors(double (&values)[3]) const;
  // Main directions of a symmetric matrix, by rising eigenvalue; right-handed, and repeatable in order and sign. A flag
  // is 0 where equal eigenvalues leave the direction open.
  void EigenVectors(ZavMathVector (&vectors)[3], int (&flags)[3], int = 1) const;

 private:
  double _Values[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
};
