#pragma once
#include <Eigen/Sparse>
#include <vector>

inline namespace kernel {

// Least squares of many rows with few terms each. Three unknowns after each other move one point. From step to step the
// terms get other values, but stay in their places: what follows from these is worked out once. Fresh memory takes
// longer than the sums, so that nothing is copied without need.
class NormalEquations {
 public:
  using Terms = std::vector<Eigen::Triplet<double>>;
  // Leaves the terms in another order of columns.
  Eigen::VectorXd Solve(Terms& terms, const std::vector<double>& wanted, int columns);

 private:
  bool HasPlacesOf(const Eigen::SparseMatrix<double>& matrix) const;
  void FindOrder(const Terms& terms, int rows, int columns);
  void Square(const Eigen::SparseMatrix<double>& matrix);

  Eigen::PermutationMatrix<Eigen::Dynamic, Eigen::Dynamic, int> _Order;  // in which unknowns are eliminated
  Eigen::SparseMatrix<double> _Matrix, _Squared;                         // of the latter the upper half
  Eigen::SimplicialLDLT<Eigen::SparseMatrix<double>, Eigen::Upper, Eigen::NaturalOrdering<int>> _Solver;
};

}  // namespace kernel
