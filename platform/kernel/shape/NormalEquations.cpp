/*
 * Solves sparse least squares through the normal equations, with a Cholesky factorization in dense
 * blocks. `Solve` first looks whether the terms are still in their places; if not, `Arrange` finds
 * the rows, ranks the points and gathers them in groups. `Eliminate` starts at the groups that
 * nothing follows, does those before them first, and hands on what is left through a stack. The
 * unknowns then follow from the last group back to the first. The arrangement stays with the
 * object, while blocks, rests and factors lie in the shared room.
 */
#include "NormalEquations.h"

#include <algorithm>
#include <utility>

#include "ResultKernel.h"
#include "WorkTask.h"

inline namespace kernel {

// Systems that find the same room overwrite each other's numbers in it, so one `Solve` has to end
// before the next begins.
std::shared_ptr<NormalEquations::Room> NormalEquations::SharedRoom() {
  const WorkTask task("NormalEquations");
  auto room = std::static_pointer_cast<Room>(task.Kept());
  if (!room) task.Keep(room = std::make_shared<Room>());
  return room;
}

// Values do not matter here. The first and last term of a row are enough to compare, as terms come
// row by row. Row numbers may differ from before, since `AddRows` reads them anew.
bool NormalEquations::AreArranged(const Terms& terms) const {
  const auto isSame = [](const Eigen::Triplet<double>& term, int column) { return term.col() == column; };
  const auto isWhole = [&](const Row& row) { return terms[row.first].row() == terms[row.end - 1].row(); };
  return std::ranges::equal(terms, _Columns, isSame) && std::ranges::all_of(_Rows, isWhole);
}

// Finds an order that lets few points hang together. Tells for each rank the later ones that share a row with it.
std::vector<std::vector<int>> NormalEquations::Rank(const std::vector<std::vector<int>>& pointsOfRows, int points) {
  std::vector<std::vector<int>> rowsOf(points), beside(points), later(points);
  for (int row = 0; row < int(pointsOfRows.size()); row++)
    for (int point : pointsOfRows[row]) rowsOf[point].push_back(row);
  // The mark is the point at hand, so nothing has to be cleared in between. A point with rows also
  // finds itself, which fills the diagonal of `pairs`.
  std::vector<int> seenBy(points, -1);
  Eigen::SparseMatrix<double> pairs(points, points);
  for (int point = 0; point < points; point++) {
    for (int row : rowsOf[point])
      for (int other : pointsOfRows[row])
        if (std::exchange(seenBy[other], point) != point) beside[point].push_back(other);
    // `insertBack` needs the entries of a column in rising order.
    std::ranges::sort(beside[point]);
    pairs.startVec(point);
    for (int other : beside[point]) pairs.insertBack(other, point) = 1;
  }
  pairs.finalize();
  Eigen::AMDOrdering<int>::PermutationType order;
  Eigen::AMDOrdering<int>()(pairs.selfadjointView<Eigen::Upper>(), order);
  _Ranks.resize(points);
  for (int rank = 0; rank < points; rank++) _Ranks[order.indices()(rank)] = rank;
  for (int point = 0; point < points; point++)
    for (int other : beside[point])
      if (_Ranks[other] > _Ranks[point]) later[_Ranks[point]].push_back(_Ranks[other]);
  return later;
}

// The points of each row, but for rows with the same ones as the row before.
std::vector<std::vector<int>> NormalEquations::FindRows(const Terms& terms) {
  _Columns.clear(), _Rows.clear();
  for (int term = 0; term < int(terms.size()); term++) {
    _Columns.push_back(terms[term].col());
    if (term == 0 || terms[term].row() != terms[term - 1].row()) _Rows.push_back({term, term});
    _Rows.back().end = term + 1;
  }
  std::vector<std::vector<int>> pointsOfRows;
  for (const Row& row : _Rows) {
    std::vector<int> together;
    // Columns 3, 4, 5 and 9 name points 1 and 3.
    for (int term = row.first; term < row.end; term++) together.push_back(terms[term].col() / 3);
    std::ranges::sort(together);
    together.erase(std::unique(together.begin(), together.end()), together.end());
    if (pointsOfRows.empty() || pointsOfRows.back() != together) pointsOfRows.push_back(std::move(together));
  }
  return pointsOfRows;
}

// `later`: for each point those after it that it hangs together with, without those by way of points before it.
void NormalEquations::FormGroups(std::vector<std::vector<int>> later) {
  constexpr size_t MORE = 4;  // points that a group may hang together with needlessly: large blocks are quick
  const int points = int(later.size());
  _Groups.assign(points, {});
  std::vector<int> seenBy(points, -1);
  const auto restOf = [&](int group) { return _Groups[group].points.size() - _Groups[group].own; };
  for (int point = 0; point < points; point++) {
    std::vector<int>& others = later[point];
    std::vector<int> before = std::move(_Groups[point].before);  // those that hang together with this point next
    seenBy[point] = point;
    for (int other : others) seenBy[other] = point;
    // Eliminating a group ties all points that it leaves to each other, so this point, the first
    // of them, takes over the others.
    for (int group : before)
      for (size_t i = _Groups[group].own; i < _Groups[group].points.size(); i++)
        if (const int other = _Groups[group].points[i]; std::exchange(seenBy[other], point) != point)
          others.push_back(other);
    std::ranges::sort(others);
    Group group;
    // What the earlier group leaves includes this point. If that is 3 points and 6 others follow
    // here, 3 + 4 > 6 joins the two, with four needless points; with 7 others they stay apart.
    if (const auto last = std::ranges::max_element(before, {}, restOf);
        last != before.end() && restOf(*last) + MORE > others.size()) {
      group = std::exchange(_Groups[*last], {});
      before.erase(last);
    }
    // Cuts off what the joined group had left, so that this point follows its own ones. Ranks rise
    // through the whole list.
    group.points.resize(group.own++);
    group.points.push_back(point);
    group.points.insert(group.points.end(), others.begin(), others.end());
    group.before.insert(group.before.end(), before.begin(), before.end());
    _Groups[point] = std::move(group);
    if (!others.empty()) _Groups[others.front()].before.push_back(point);
  }
}

void NormalEquations::Arrange(const Terms& terms, int points) {
  FormGroups(Rank(FindRows(terms), points));
  std::vector<int> groupOf(points);
  for (int last = 0; last < points; last++)
    for (int i = 0; i < _Groups[last].own; i++) groupOf[_Groups[last].points[i]] = last;
  // A row goes to the group that eliminates its earliest point: it is needed there first, and that
  // block has places for all its other points.
  for (int row = 0; row < int(_Rows.size()); row++) {
    int first = points;
    for (int term = _Rows[row].first; term < _Rows[row].end; term++)
      first = std::min(first, _Ranks[terms[term].col() / 3]);
    _Groups[groupOf[first]].rows.push_back(row);
  }
  _Places.assign(points, 0);
  size_t factors = 0;
  // With two own points of five, a group takes 16 * 6 = 96 numbers. One that was joined to another
  // has no columns and takes none.
  for (Group& group : _Groups) group.factor = std::exchange(factors, factors + size_t(group.Size()) * group.Own());
  _Factors = factors;
}

void NormalEquations::AddRows(Eigen::Ref<Eigen::MatrixXd> block, const Group& group, const Terms& terms,
                              const std::vector<double>& wanted) const {
  std::vector<std::pair<int, double>> row;  // by place
  for (int index : group.rows) {
    const auto [first, end] = _Rows[index];
    row.clear();
    for (int term = first; term < end; term++)
      row.emplace_back(_Places[_Ranks[terms[term].col() / 3]] + terms[term].col() % 3, terms[term].value());
    row.emplace_back(int(block.cols()) - 1, wanted[terms[first].row()]);
    std::ranges::sort(row, {}, &std::pair<int, double>::first);
    // Adds the products of the row with itself. A term of 2 at place 3 with 10 wanted adds 4 at
    // (3, 3), 20 in the last row of that column and 100 in the last corner.
    for (auto one = row.begin(); one != row.end(); ++one) {
      double* column = &block(0, one->first);
      for (auto other = one; other != row.end(); ++other) column[other->first] += one->second * other->second;
    }
  }
}

// The groups before it have left theirs at the end, the last one last.
void NormalEquations::AddRests(Eigen::Ref<Eigen::MatrixXd> block, const Group& group) {
  std::vector<double>& rests = _Room->rests;
  std::vector<int> places;
  for (size_t i = group.before.size(); i-- > 0;) {
    const Group& before = _Groups[group.before[i]];
    places.clear();
    for (size_t other = before.own; other < before.points.size(); other++)
      for (int axis : {0, 1, 2}) places.push_back(_Places[before.points[other]] + axis);
    places.push_back(int(block.cols()) - 1);
    const size_t size = places.size();
    const double* rest = rests.data() + rests.size() - size * size;
    // Places rise with the ranks in both blocks, so the lower half of a rest lands in the lower
    // half here.
    for (size_t column = 0; column < size; column++)
      for (size_t row = column; row < size; row++) block(places[row], places[column]) += rest[column * size + row];
    rests.resize(rests.size() - size * size);
  }
}

// Of each block only the lower half counts. What is wanted comes along as one more unknown, the last one.
void NormalEquations::Eliminate(Group& group, const Terms& terms, const std::vector<double>& wanted) {
  // These come first because they use the same `_Places` and the same block, which would overwrite
  // what is set up below.
  for (int before : group.before) Eliminate(_Groups[before], terms, wanted);
  const int size = group.Size(), own = group.Own(), others = size - own;
  for (size_t i = 0; i < group.points.size(); i++) _Places[group.points[i]] = 3 * int(i);
  _Room->block.assign(size_t(size) * size, 0);
  Matrix block(_Room->block.data(), size, size);
  AddRows(block, group, terms, wanted);
  AddRests(block, group);
  auto head = block.topLeftCorner(own, own);
  auto below = block.bottomLeftCorner(others, own);
  const Eigen::LLT<Eigen::Ref<Eigen::MatrixXd>> root(head);
  // The root fails where the sums are not positive definite, as when the rows leave a point free
  // to move.
  if (root.info() != Eigen::Success) throw KernelFailure("The patches have no shape.");
  // What is wanted is the last row of `below`, so this step also does the forward half of the
  // solution; `Solve` only has to go back.
  head.triangularView<Eigen::Lower>().transpose().solveInPlace<Eigen::OnTheRight>(below);
  FactorOf(group) = block.leftCols(own);
  std::vector<double>& rests = _Room->rests;
  // The memory may move here, so `rest` is mapped afterwards. A group that nothing follows leaves
  // a single number, which no other group takes.
  rests.resize(rests.size() + size_t(others) * others);
  Matrix rest(rests.data() + rests.size() - size_t(others) * others, others, others);
  rest = block.bottomRightCorner(others, others);
  rest.selfadjointView<Eigen::Lower>().rankUpdate(below, -1);
}

Eigen::VectorXd NormalEquations::Solve(const Terms& terms, const std::vector<double>& wanted, int columns) {
  if (!AreArranged(terms)) Arrange(terms, columns / 3);
  _Room->rests.clear();
  // Old numbers may stay in it: each group writes all its columns before they are read.
  _Room->factors.resize(_Factors);
  for (Group& group : _Groups)
    if (group.own > 0 && int(group.points.size()) == group.own) Eliminate(group, terms, wanted);  // nothing follows it
  Eigen::VectorXd byRank(columns), solution(columns);
  // Points that a group hangs together with have later ranks than its own, so going backwards they
  // are known by now.
  for (size_t i = _Groups.size(); i-- > 0;) {
    const Group& group = _Groups[i];
    if (group.own == 0) continue;
    const int own = group.Own(), others = group.Size() - 1 - own;
    const Matrix factor = FactorOf(group);
    Eigen::VectorXd known(others);
    for (int other = 0; other < others; other++)
      known(other) = byRank(3 * group.points[group.own + other / 3] + other % 3);
    Eigen::VectorXd moves = factor.bottomRows(1).transpose();
    moves -= factor.middleRows(own, others).transpose() * known;
    factor.topRows(own).triangularView<Eigen::Lower>().transpose().solveInPlace(moves);
    for (int each = 0; each < own; each++) byRank(3 * group.points[each / 3] + each % 3) = moves(each);
  }
  // Column 7 is axis 1 of point 2; if that has rank 5, it is read from place 16.
  for (int column = 0; column < columns; column++) solution(column) = byRank(3 * _Ranks[column / 3] + column % 3);
  return solution;
}

}  // namespace kernel
