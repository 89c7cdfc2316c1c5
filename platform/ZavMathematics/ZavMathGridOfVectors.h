#pragma once
#include "ZavListVal.h"
#include "ZavMathTransformation.h"

// Vectors in rows and columns, counted from 1: the poles of a free-form surface.
class ZavMathGridOfVectors {
 public:
  ZavMathGridOfVectors(int rows, int columns) : _Columns(columns) {
    for (int i = 0; i < rows * columns; ++i) _Vectors.Append(ZavMathVector());
  }
  int GetNbRows() const { return _Columns ? _Vectors.Size() / _Columns : 0; }
  int GetNbColumns() const { return _Columns; }
  ZavMathVector& operator()(int row, int column) { return _Vectors[(row - 1) * _Columns + column]; }
  const ZavMathVector& operator()(int row, int column) const { return _Vectors[(row - 1) * _Columns + column]; }

  // The vectors name places, so that the translation counts too.
  void ApplyTransformation(const ZavMathTransformation& transformation) {
    for (ZavMathVector& vector : _Vectors) vector = transformation * (ZavMathPoint() + vector) - ZavMathPoint();
  }

 private:
  int _Columns;
  ZavListValZavMathVector _Vectors;
};
