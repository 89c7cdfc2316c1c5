#include "NormalEquations.h"

#include <algorithm>
#include <utility>

#include "ResultKernel.h"

inline namespace kernel {

namespace {

// Calls `add(column, other, product)` for all pairs of terms in one row, `other` being no later column, and then
// `end(column)`.
template <class Add, class End>
void ForPairs(const Eigen::SparseMatrix<double>& matrix, const Add& add, const End& end) {
  const Eigen::SparseMatrix<double, Eigen::RowMajor> byRow = matrix;
  const int *columns = byRow.innerIndexPtr(), *starts = byRow.outerIndexPtr();
  const double* values = byRow.valuePtr();
  for (int column = 0; column < matrix.cols(); column++) {
    for (Eigen::SparseMatrix<double>::InnerIterator term(matrix, column); term; ++term)
      for (int other = starts[term.row()]; other < starts[term.row() + 1] && columns[other] <= column; other++)
        add(column, columns[other], term.value() * values[other]);
    end(column);
  }
}

// The upper half of the matrix times itself, without values yet.
Eigen::SparseMatrix<double> PlacesOfSquare(const Eigen::SparseMatrix<double>& matrix) {
  std::vector<int> seenBy(matrix.cols(), -1), places;
  Eigen::SparseMatrix<double> squared(matrix.cols(), matrix.cols());
  squared.reserve(4 * matrix.nonZeros());
  const auto add = [&](int column, int other, double) {
    if (std::exchange(seenBy[other], column) != column) places.push_back(other);
  };
  ForPairs(matrix, add, [&](int column) {
    std::ranges::sort(places);
    squared.startVec(column);
    for (int place : places) squared.insertBack(place, column) = 0;
    places.clear();
  });
  squared.finalize();
  return squared;
}

}  // namespace

bool NormalEquations::HasPlacesOf(const Eigen::SparseMatrix<double>& matrix) const {
  return matrix.rows() == _Matrix.rows() && matrix.cols() == _Matrix.cols() &&
         matrix.nonZeros() == _Matrix.nonZeros() &&
         std::equal(matrix.outerIndexPtr(), matrix.outerIndexPtr() + matrix.cols(), _Matrix.outerIndexPtr()) &&
         std::equal(matrix.innerIndexPtr(), matrix.innerIndexPtr() + matrix.nonZeros(), _Matrix.innerIndexPtr());
}

// Of points instead of unknowns, which is nearly as good and takes a tenth of the time.
void NormalEquations::FindOrder(const Terms& terms, int rows, int columns) {
  Terms ofPoints;
  ofPoints.reserve(terms.size());
  for (const Eigen::Triplet<double>& term : terms)
    if (term.col() % 3 == 0) ofPoints.emplace_back(term.row(), term.col() / 3, 1);
  Eigen::SparseMatrix<double> points(rows, columns / 3);
  points.setFromTriplets(ofPoints.begin(), ofPoints.end());
  Eigen::AMDOrdering<int>::PermutationType order;
  Eigen::AMDOrdering<int>()(PlacesOfSquare(points).selfadjointView<Eigen::Upper>(), order);
  _Order.resize(columns);
  for (int i = 0; i < columns; i++) _Order.indices()(3 * order.indices()(i / 3) + i % 3) = i;
}

void NormalEquations::Square(const Eigen::SparseMatrix<double>& matrix) {
  std::vector<double> sums(matrix.cols());
  ForPairs(
      matrix, [&](int, int other, double product) { sums[other] += product; },
      [&](int column) {
        for (Eigen::SparseMatrix<double>::InnerIterator sum(_Squared, column); sum; ++sum)
          sum.valueRef() = std::exchange(sums[sum.row()], 0);
      });
}

Eigen::VectorXd NormalEquations::Solve(Terms& terms, const std::vector<double>& wanted, int columns) {
  const int rows = int(wanted.size());
  if (_Order.size() != columns) FindOrder(terms, rows, columns);
  Eigen::VectorXd pull = Eigen::VectorXd::Zero(columns);
  for (Eigen::Triplet<double>& term : terms) {
    term = {term.row(), _Order.indices()(term.col()), term.value()};
    pull(term.col()) += term.value() * wanted[term.row()];
  }
  Eigen::SparseMatrix<double> matrix(rows, columns);
  matrix.setFromTriplets(terms.begin(), terms.end());
  if (!HasPlacesOf(matrix)) {
    Eigen::SparseMatrix<double> places = PlacesOfSquare(matrix);
    _Squared.swap(places);
    _Solver.analyzePattern(_Squared);
  }
  Square(matrix);
  _Matrix.swap(matrix);
  _Solver.factorize(_Squared);
  if (_Solver.info() != Eigen::Success) throw KernelFailure("The patches have no shape.");
  const Eigen::VectorXd solution = _Solver.solve(pull);
  return _Order.transpose() * solution;
}

}  // namespace kernel
