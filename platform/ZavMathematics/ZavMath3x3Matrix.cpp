/*
 * Does the arithmetic of 3x3 matrices, stored by row but constructed from columns. Products and
 * transposes are put together column by column, while determinant, inverse, stretches and main
 * directions are computed by Eigen on a copy. The results of Eigen are then adjusted in sign to
 * keep what the header promises.
 */
#include "ZavMath3x3Matrix.h"

#include <Eigen/Dense>

namespace {

Eigen::Matrix3d ToEigen(const ZavMath3x3Matrix& matrix) {
  Eigen::Matrix3d result;
  for (int row = 0; row < 3; ++row)
    for (int column = 0; column < 3; ++column) result(row, column) = matrix(row, column);
  return result;
}

// Turned so that its longest coordinate, the first of equals, is positive.
ZavMathVector WithFixedSign(const ZavMathVector& v) {
  int longest = 0;
  // The margin keeps rounding from choosing between equal lengths: (-3, 3, 0) stays with the first
  // coordinate and becomes (3, -3, 0).
  for (int i = 1; i < 3; ++i)
    if (std::abs(v[i]) > std::abs(v[longest]) + 1e-9) longest = i;
  return v[longest] < 0 ? -v : v;
}

}  // namespace

ZavMath3x3Matrix::ZavMath3x3Matrix(const ZavMathVector& firstColumn, const ZavMathVector& secondColumn,
                                   const ZavMathVector& thirdColumn) {
  for (int row = 0; row < 3; ++row)
    _Values[row][0] = firstColumn[row], _Values[row][1] = secondColumn[row], _Values[row][2] = thirdColumn[row];
}

ZavMathVector ZavMath3x3Matrix::operator*(const ZavMathVector& v) const {
  const auto row = [&](int i) { return _Values[i][0] * v[0] + _Values[i][1] * v[1] + _Values[i][2] * v[2]; };
  return {row(0), row(1), row(2)};
}

ZavMath3x3Matrix ZavMath3x3Matrix::operator*(const ZavMath3x3Matrix& right) const {
  const auto column = [&](int i) { return *this * ZavMathVector(right(0, i), right(1, i), right(2, i)); };
  return {column(0), column(1), column(2)};
}

double ZavMath3x3Matrix::GetDeterminant() const {
  return ToEigen(*this).determinant();
}

ZavMath3x3Matrix ZavMath3x3Matrix::GetTransposed() const {
  const auto row = [&](int i) { return ZavMathVector(_Values[i][0], _Values[i][1], _Values[i][2]); };
  // The rows go in as columns, which is the transposition.
  return {row(0), row(1), row(2)};
}

bool ZavMath3x3Matrix::GetInverse(ZavMath3x3Matrix& inverse) const {
  const Eigen::Matrix3d matrix = ToEigen(*this);
  const double size = matrix.norm();
  // The determinant grows with the cube of the size, so the bound does too and scaling the matrix
  // does not change the answer. Written as a negation, it also refuses a zero matrix and NaN; the
  // output then stays untouched.
  if (!(std::abs(matrix.determinant()) > 1e-15 * size * size * size)) return false;
  const Eigen::Matrix3d inverted = matrix.inverse();
  for (int row = 0; row < 3; ++row)
    for (int column = 0; column < 3; ++column) inverse(row, column) = inverted(row, column);
  return true;
}

void ZavMath3x3Matrix::EigenVectors(double (&values)[3]) const {
  // Singular values come sorted from the largest and are never negative, so mirroring has to be
  // put back by hand: diagonal 2, 3, -1 gives 3, 2, 1 and then 3, 2, -1.
  const Eigen::Vector3d stretches = Eigen::JacobiSVD<Eigen::Matrix3d>(ToEigen(*this)).singularValues();
  for (int i = 0; i < 3; ++i) values[i] = stretches[i];
  if (GetDeterminant() < 0) values[2] = -values[2];
}

void ZavMath3x3Matrix::EigenVectors(ZavMathVector (&vectors)[3], int (&flags)[3], int) const {
  const Eigen::SelfAdjointEigenSolver<Eigen::Matrix3d> solver(ToEigen(*this));
  const Eigen::Vector3d values = solver.eigenvalues();
  const double same = 1e-9 * values.cwiseAbs().maxCoeff();
  for (int i = 0; i < 3; ++i) {
    const Eigen::Vector3d v = solver.eigenvectors().col(i);
    vectors[i] = WithFixedSign({v.x(), v.y(), v.z()});
    // A direction is fixed only if its eigenvalue differs from both neighbours: 1, 1, 5 gives
    // flags 0, 0, 1.
    flags[i] = (i == 0 || values[i] - values[i - 1] > same) && (i == 2 || values[i + 1] - values[i] > same);
  }
  // Fixing the signs one by one may leave a left-handed set, so the third follows from the first
  // two.
  vectors[2] = vectors[0].Cross(vectors[1]);
}
