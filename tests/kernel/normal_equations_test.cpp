/*
 * Solves random least squares problems with NormalEquations and with a dense QR decomposition, and
 * compares the two. Rows holds a problem as terms of a sparse matrix and a right-hand side. The
 * tests use one solver for several problems in turn, so what it may keep from one must not spoil
 * the next.
 */
#include <gtest/gtest.h>

#include <random>

#include "NormalEquations.h"
#include "WorkOnce.h"

namespace {

constexpr int POINTS = 60;

// Points on a line: each is held softly, and rows go over up to four of them. The last ones lie apart from the others.
struct Rows {
  explicit Rows(int seed) {
    std::mt19937 random(seed);
    const auto number = [&] { return int(random() % 2000) / 1000. - 1; };
    const auto demand = [&](const std::vector<int>& columns) {
      for (int column : columns) terms.emplace_back(int(wanted.size()), column, number());
      wanted.push_back(number());
    };
    for (int point = 0; point < POINTS; point++) {
      // These weak rows give each unknown a term of its own, so the least squares have just one
      // solution.
      for (int axis : {0, 1, 2}) terms.emplace_back(int(wanted.size()), 3 * point + axis, 0.1), wanted.push_back(0);
      // The last such row starts at point 46 and reaches to 49; points 50 to 59 have nothing but
      // their weak rows.
      if (point + 3 < 50) demand({3 * point, 3 * point + 4, 3 * point + 9});
      if (point % 7 == 0 && point < 28) demand({3 * point + 2, 3 * (49 - point) + 1});
    }
  }
  // As a dense solver finds it.
  Eigen::VectorXd Expected() const {
    Eigen::MatrixXd matrix = Eigen::MatrixXd::Zero(wanted.size(), 3 * POINTS);
    for (const auto& term : terms) matrix(term.row(), term.col()) = term.value();
    return matrix.householderQr().solve(Eigen::Map<const Eigen::VectorXd>(wanted.data(), wanted.size()));
  }
  NormalEquations::Terms terms;
  std::vector<double> wanted;
};

TEST(NormalEquations, GiveTheLeastSquaresAlsoWhenTermsGetOtherValuesOrPlaces) {
  NormalEquations equations;
  for (int seed : {1, 2}) {
    const Rows rows(seed);
    EXPECT_LT((equations.Solve(rows.terms, rows.wanted, 3 * POINTS) - rows.Expected()).norm(), 1e-9) << seed;
  }
  // Column 175 belongs to point 58, so the new row joins what was separate before.
  Rows more(3);
  more.terms.emplace_back(int(more.wanted.size()), 3, 1), more.terms.emplace_back(int(more.wanted.size()), 175, -1);
  more.wanted.push_back(0.5);
  EXPECT_LT((equations.Solve(more.terms, more.wanted, 3 * POINTS) - more.Expected()).norm(), 1e-9);
}

TEST(NormalEquations, TakeTurnsInTheMemoryOfAnEdit) {
  const WorkOnce edit;
  NormalEquations first, second;
  for (int seed : {1, 2, 3}) {
    const Rows rows(seed), others(seed + 10);
    EXPECT_LT((first.Solve(rows.terms, rows.wanted, 3 * POINTS) - rows.Expected()).norm(), 1e-9) << seed;
    EXPECT_LT((second.Solve(others.terms, others.wanted, 3 * POINTS) - others.Expected()).norm(), 1e-9) << seed;
  }
}

}  // namespace
