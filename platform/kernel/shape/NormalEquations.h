#pragma once
#include <Eigen/Dense>
#include <Eigen/Sparse>
#include <memory>
#include <vector>

inline namespace kernel {

// Least squares of many rows with few terms each. Three unknowns after each other move one point. Points that hang
// together are eliminated in groups, as dense blocks. From step to step the terms get other values, but stay in their
// places: what follows from these is worked out once. Fresh memory takes longer than the sums, so that little is used,
// by all systems of an edit in turn.
class NormalEquations {
 public:
  using Terms = std::vector<Eigen::Triplet<double>>;  // row by row, each column once in a row
  Eigen::VectorXd Solve(const Terms& terms, const std::vector<double>& wanted, int columns);

 private:
  struct Row {
    int first, end;  // of its terms
  };
  // Points go by their rank, the order in which they are eliminated.
  struct Group {
    std::vector<int> points;  // its own ones, then the later ones that they hang together with
    int own = 0;
    std::vector<int> rows, before;       // what adds to it: rows, and groups that were eliminated before
    size_t factor = 0;                   // where the columns of its own points are kept
    int Own() const { return 3 * own; }  // columns
    int Size() const { return 3 * int(points.size()) + 1; }
  };
  // None of it is needed from one Solve to the next.
  struct Room {
    std::vector<double> block;    // of the group at hand
    std::vector<double> rests;    // what groups have left for later ones, one after the other
    std::vector<double> factors;  // of all groups
  };
  using Matrix = Eigen::Map<Eigen::MatrixXd>;

  static std::shared_ptr<Room> SharedRoom();
  bool AreArranged(const Terms& terms) const;
  void Arrange(const Terms& terms, int points);
  std::vector<std::vector<int>> FindRows(const Terms& terms);
  std::vector<std::vector<int>> Rank(const std::vector<std::vector<int>>& pointsOfRows, int points);
  void FormGroups(std::vector<std::vector<int>> later);
  void Eliminate(Group& group, const Terms& terms, const std::vector<double>& wanted);
  void AddRows(Eigen::Ref<Eigen::MatrixXd> block, const Group& group, const Terms& terms,
               const std::vector<double>& wanted) const;
  void AddRests(Eigen::Ref<Eigen::MatrixXd> block, const Group& group);
  Matrix FactorOf(const Group& group) { return {&_Room->factors[group.factor], group.Size(), group.Own()}; }

  std::vector<int> _Columns;  // of the terms when they were arranged
  std::vector<Row> _Rows;
  std::vector<int> _Ranks;     // of the points
  std::vector<Group> _Groups;  // by the last of their own points; the others are empty
  size_t _Factors = 0;         // how much room they take
  std::vector<int> _Places;    // of points in the group at hand
  std::shared_ptr<Room> _Room = SharedRoom();
};

}  // namespace kernel
