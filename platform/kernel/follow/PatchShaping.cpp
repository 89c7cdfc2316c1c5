#include "PatchShaping.h"

#include <Eigen/Dense>
#include <Eigen/Sparse>
#include <numeric>
#include <tuple>

#include "ContactKernel.h"
#include "EditEffort.h"
#include "KernelBasics.h"
#include "PatchNet.h"
#include "VainWork.h"
#include "WorkTask.h"

inline namespace kernel {

namespace {

constexpr double STIFFNESS = 1e-3;  // of a patch against bending; touching counts 1
constexpr double STICKINESS = 1.5e-3;
constexpr double TOO_FAR = 0.4;  // of its size, for a patch
constexpr int HOPEFUL = 3;       // steps after which most of the way must be gone
constexpr double SHARP = 0.3;    // of a bend between a patch and its neighbour
constexpr int SPANS = 6;         // of a patch in each direction
constexpr int FINE_SPANS = 12;   // where these nearly do

// An edit shapes the same patches in many ways.
PatchNet PatchOf(FaceChanges& changes, int face, int spans) {
  constexpr size_t MOST = 40;
  const WorkTask task = WorkTask("PatchOf") << changes.graph.Face(face) << spans;
  auto patch = std::static_pointer_cast<PatchNet>(task.Kept());
  if (!patch) task.Keep(patch = std::make_shared<PatchNet>(changes, face, spans), MOST);
  return *patch;
}

// Finds the shapes of patches that touch each other and the faces around them.
class Shaping {
 public:
  // `all` are shaped, but only `patches` here; `fine`: those of them that get a finer net.
  Shaping(FaceChanges& changes, const std::set<int>& patches, const std::set<int>& all, const std::set<int>& fine = {})
      : _Changes(changes), _All(all) {
    for (int face : patches) {
      const int spans = fine.contains(face) ? FINE_SPANS : SPANS;
      const auto [added, isNew] = _Patches.emplace(face, PatchOf(changes, face, spans));
      added->second.first = _Count;
      _Count += added->second.Unknowns();
      _Shapes[face] = added->second.Old();
    }
    _Moves = Eigen::VectorXd::Zero(3 * _Count);
    _Terms.reserve(400 * size_t(_Count));  // more than there are
  }
  bool Run();
  // Not only on a short way, where any net does: a finer one would give another shape, and both must not take turns.
  bool FitsAnyWay() const { return _Least < FITS_ANY_WAY * _Push; }
  bool HasNearlyFitted() const { return _Left < std::max(NEARLY, 0.005 * _Push); }  // so that a finer net may do
  std::set<int> Misfits() const;  // patches on whose account it does not
  const Shapes& Result() const { return _Shapes; }

 private:
  struct Place {
    gp_Pnt point;
    gp_Vec u, v;
  };
  Place At(int face, const gp_Pnt2d& at) const {
    Place place;
    _Shapes.at(face)->D1(at.X(), at.Y(), place.point, place.u, place.v);
    return place;
  }
  // A place on the border of a patch, as it was.
  struct OldPlace : Place {
    gp_Pnt2d at;
    Shares shares;
    std::optional<Sheet::Foot> beside;  // on the neighbour that is no patch
  };
  OldPlace& OldAt(int link, int face, double fraction);
  // How much a place and its derivatives count in a row, along an axis or a direction.
  void Term(int face, const Shares& shares, const Share& factor, int axis);
  void Term(int face, const Shares& shares, const Share& factor, const gp_Vec& direction);
  void Demand(double wanted);  // ends a row of terms
  void Touch(int link, int patch, int other);
  void Join(int link);
  void Meet(const TopoDS_Vertex& corner, int link, int patch);
  void ResistBending(const PatchNet& patch);
  void Gather();
  bool AreTooFarOff() const;
  void GoAlong();
  void Arrange();
  void Solve();
  double CostOfStep() const;
  bool AreTame() const;
  void Note(double gap, int link);

  static constexpr double FITS = LengthTolerance / 3, NEARLY = 5 * FITS, FITS_ANY_WAY = 0.0015;

  FaceChanges& _Changes;
  const std::set<int>& _All;
  std::map<int, PatchNet> _Patches;
  Shapes _Shapes;
  std::map<std::tuple<int, int, double>, OldPlace> _OldPlaces;
  std::map<int, CurvePiece> _Guides;
  std::vector<Eigen::Triplet<double>> _Terms;
  std::vector<double> _Wanted;
  std::vector<int> _Arranged;  // the columns of the terms that the equations are arranged for
  Eigen::SparseMatrix<double> _Squares;
  Eigen::SimplicialLDLT<Eigen::SparseMatrix<double>> _Solver;
  Eigen::VectorXd _Moves;
  int _Count = 0;
  double _Stiffness = 1;
  double _Gap = 0, _Bend = 0;               // the worst that is left
  std::map<int, double> _Gaps, _LeastGaps;  // of each patch, now and in the best shapes
  double _Excess = 0;                       // of a gap over what its border allowed before
  double _Left = RealLast();                // of that, in the best shapes
  double _Least = RealLast();               // the gap in these
  double _Push = 0;                         // the first gap: how far the neighbours have gone
};

Shaping::OldPlace& Shaping::OldAt(int link, int face, double fraction) {
  const auto [found, isNew] = _OldPlaces.try_emplace({link, face, fraction});
  OldPlace& place = found->second;
  if (!isNew) return place;
  const PatchNet& patch = _Patches.at(face);
  place.at = _Changes.OldParameter(link, face, fraction);
  patch.Old()->D1(place.at.X(), place.at.Y(), place.point, place.u, place.v);
  place.shares = patch.At(place.at);
  return place;
}

void Shaping::Term(int face, const Shares& shares, const Share& factor, int axis) {
  const int first = _Patches.at(face).first;
  for (const auto& [unknown, each] : shares)
    _Terms.emplace_back(_Wanted.size(), 3 * (first + unknown) + axis,
                        factor.value * each.value + factor.u * each.u + factor.v * each.v);
}

void Shaping::Term(int face, const Shares& shares, const Share& factor, const gp_Vec& direction) {
  for (int axis : {0, 1, 2}) {
    const double along = direction.Coord(axis + 1);
    Term(face, shares, {along * factor.value, along * factor.u, along * factor.v}, axis);
  }
}

void Shaping::Note(double gap, int link) {
  _Gap = std::max(_Gap, std::abs(gap));
  _Excess = std::max(_Excess, std::abs(gap) - BRep_Tool::Tolerance(_Changes.Link(link).edge));
  for (int face : {_Changes.Link(link).first, _Changes.Link(link).second})
    _Gaps[face] = std::max(_Gaps[face], std::abs(gap));
}

std::set<int> Shaping::Misfits() const {
  std::set<int> misfits;
  for (const auto& [face, gap] : _LeastGaps)
    if (_Patches.contains(face) && gap >= FITS_ANY_WAY * _Push) misfits.insert(face);
  return misfits;
}

void Shaping::Demand(double wanted) {
  _Wanted.push_back(wanted);
}

constexpr std::array FRACTIONS = {0., 0.04, 0.12, 0.21, 0.3, 0.4, 0.5, 0.6, 0.7, 0.79, 0.88, 0.96, 1.};

// The patch touches its neighbour as well as it did before. Where they meet at an angle only the border counts.
void Shaping::Touch(int link, int face, int other) {
  const PatchNet& patch = _Patches.at(face);
  for (double fraction : FRACTIONS) {
    OldPlace& place = OldAt(link, face, fraction);
    const auto& [point, u, v] = static_cast<const Place&>(place);
    if (!place.beside)
      place.beside = _Changes.OldSheetOf(other).FootNear(point, _Changes.OldParameter(link, other, fraction));
    const Place now = At(face, place.at);
    const Sheet::Foot &before = *place.beside,
                      foot = _Changes.SheetOf(other).FootNear(now.point, _Changes.HintFor(link, other, fraction));
    const Shares& shares = place.shares;
    const gp_Vec moved(point, now.point);
    const double gap = foot.distance - before.distance;
    Term(face, shares, {1, 0, 0}, foot.normal);
    Demand(moved.Dot(foot.normal) - gap);
    Note(gap, link);
    if (!_Changes.IsSmooth(link)) {  // a free end would rather swing as the patch turns with its other borders
      constexpr double HOLD = 0.01;
      const gp_Ax2 across(point, foot.normal);
      if (!_Changes.Of(other))
        for (const gp_Dir& axis : {across.XDirection(), across.YDirection()}) {
          Term(face, shares, {HOLD, 0, 0}, axis);
          Demand(HOLD * moved.Dot(axis));
        }
      continue;
    }
    if (_Changes.OldSheetOf(face).Type() == GeomAbs_Cylinder) {  // it would rather slide along its sides
      constexpr double HOLD = 0.1;
      const gp_Ax2 across(point, before.normal);
      for (const gp_Dir& axis : {across.XDirection(), across.YDirection()}) {
        Term(face, shares, {HOLD, 0, 0}, axis);
        Demand(0);
      }
    }
    for (const auto& [isU, old, next] : {std::tuple{true, u, now.u}, std::tuple{false, v, now.v}}) {
      if (old.Magnitude() < 1e-9) continue;
      const double bend = (next.Dot(foot.normal) - old.Dot(before.normal)) / old.Magnitude();
      const double factor = 0.1 * patch.Reach() / old.Magnitude();
      Term(face, shares, {0, isU ? factor : 0, isU ? 0 : factor}, foot.normal);
      Demand(factor * (next - old).Dot(foot.normal) - 0.1 * patch.Reach() * bend);
      _Bend = std::max(_Bend, std::abs(bend));
    }
  }
}

// Two patches stay together along their border and bend together across it.
void Shaping::Join(int link) {
  const int first = _Changes.Link(link).first, second = _Changes.Link(link).second;
  const PatchNet &one = _Patches.at(first), &two = _Patches.at(second);
  for (double fraction : FRACTIONS) {
    const OldPlace &placeOne = OldAt(link, first, fraction), &placeTwo = OldAt(link, second, fraction);
    const Shares &onOne = placeOne.shares, &onTwo = placeTwo.shares;
    const gp_Vec apart(At(first, placeOne.at).point, At(second, placeTwo.at).point);
    Note((apart - gp_Vec(placeOne.point, placeTwo.point)).Magnitude(), link);
    const gp_Vec &u = placeOne.u, &v = placeOne.v, &s = placeTwo.u, &t = placeTwo.v;
    for (int axis : {0, 1, 2}) {
      Term(first, onOne, {1, 0, 0}, axis);
      Term(second, onTwo, {-1, 0, 0}, axis);
      Demand(0);
    }
    if (!_Changes.IsNearlySmooth(link)) continue;
    // A direction across the border, in the parameters of both.
    const gp_Vec normal = u.Crossed(v);
    const double near = std::max(0., fraction - 0.01), far = std::min(1., fraction + 0.01);
    const gp_Vec along(_Changes.OldPoint(link, near), _Changes.OldPoint(link, far));
    if (normal.Magnitude() < 1e-12 || s.Crossed(t).Magnitude() < 1e-12) continue;  // at a tip
    const gp_Vec across = normal.Normalized().Crossed(along).Normalized();
    const auto inParameters = [&](const gp_Vec& a, const gp_Vec& b) {
      const double aa = a.Dot(a), ab = a.Dot(b), bb = b.Dot(b), determinant = aa * bb - ab * ab;
      const double onA = across.Dot(a), onB = across.Dot(b);
      return gp_Vec2d((bb * onA - ab * onB) / determinant, (aa * onB - ab * onA) / determinant);
    };
    const gp_Vec2d inOne = inParameters(u, v), inTwo = inParameters(s, t);
    const double reach = 0.1 * std::min(one.Reach(), two.Reach());
    for (int axis : {0, 1, 2}) {
      Term(first, onOne, {0, reach * inOne.X(), reach * inOne.Y()}, axis);
      Term(second, onTwo, {0, -reach * inTwo.X(), -reach * inTwo.Y()}, axis);
      Demand(0);
    }
  }
}

// Where two other faces run into each other smoothly, the patch has its corner on their border.
void Shaping::Meet(const TopoDS_Vertex& corner, int link, int face) {
  for (int border : _Changes.graph.LinksAt(corner)) {
    const FaceGraph::Link& edge = _Changes.Link(border);
    if (_All.contains(edge.first) || _All.contains(edge.second) || !_Changes.IsSmooth(border)) continue;
    const bool isChanged = _Changes.Of(edge.first) || _Changes.Of(edge.second);
    const auto [found, isNew] = _Guides.try_emplace(border);
    if (isNew) found->second = isChanged ? TouchingCurve(_Changes, border) : _Changes.OldCurve(border);
    const OldPlace& place = OldAt(link, face, _Changes.EndAt(link, corner));
    const gp_Pnt now = At(face, place.at).point;
    const gp_Pnt& old = place.point;
    gp_Pnt on;
    gp_Vec tangent;
    found->second.curve->D1(NearestParameter(found->second, now), on, tangent);
    // As far beside it as before.
    on.Translate(gp_Vec(_Changes.OldPoint(border, _Changes.EndAt(border, corner)), old));
    const gp_Ax2 across(on, tangent);
    for (const gp_Dir& axis : {across.XDirection(), across.YDirection()}) {
      Term(face, place.shares, {3, 0, 0}, axis);
      Demand(3 * gp_Vec(old, on).Dot(axis));
      Note(gp_Vec(now, on).Dot(axis), link);
    }
  }
}

void Shaping::Gather() {
  _Terms.clear(), _Wanted.clear();
  _Gap = _Bend = _Excess = 0, _Gaps.clear();
  for (const auto& [face, patch] : _Patches) {
    for (const auto [link, other] : _Changes.Around(face)) {
      if (!_Patches.contains(other)) {
        Touch(link, face, other);
        for (const TopoDS_Vertex& end : _Changes.EndsOf(link)) Meet(end, link, face);
      } else if (_Changes.Link(link).first == face) {
        Join(link);
      }
    }
    ResistBending(patch);
  }
}

// No row of the net bends needlessly, and from step to step nothing goes far: a patch could slide along its neighbours.
void Shaping::ResistBending(const PatchNet& patch) {
  const int net = patch.Net();
  const double stiffness = _Stiffness * patch.Spans() * patch.Spans() / net,
               stickiness = std::max(0.1 * _Stiffness, STICKINESS) / net;
  for (int i = 0; i < net; i++)
    for (int j = 0; j < net; j++)
      for (int axis : {0, 1, 2}) {
        const int at = 3 * (patch.first + i * net + j) + axis;
        for (const auto& [place, next] : {std::pair{i, 3 * net}, std::pair{j, 3}}) {
          if (place == 0 || place == net - 1) continue;
          for (const auto& [column, share] : {std::pair{at - next, 1}, std::pair{at, -2}, std::pair{at + next, 1}})
            _Terms.emplace_back(_Wanted.size(), column, stiffness * share);
          Demand(0);
        }
        _Terms.emplace_back(_Wanted.size(), at, stickiness);
        Demand(stickiness * _Moves(at));
      }
}

// Where rows have their terms stays the same from step to step: what follows from that is worked out once.
void Shaping::Arrange() {
  const auto columnOf = [](const auto& term) { return term.col(); };
  if (std::ranges::equal(_Terms, _Arranged, {}, columnOf)) return;
  _Arranged.resize(_Terms.size());
  std::ranges::transform(_Terms, _Arranged.begin(), columnOf);
  Eigen::SparseMatrix<double> rows(int(_Wanted.size()), 3 * _Count);
  rows.setFromTriplets(_Terms.begin(), _Terms.end());
  _Squares = rows.transpose() * rows;
  _Solver.analyzePattern(_Squares);
}

// What one step takes: to solve dense equations takes longest.
double Shaping::CostOfStep() const {
  const auto filled = static_cast<double>(_Solver.matrixL().nestedExpression().nonZeros());
  return 5e-10 * filled * filled / (3 * _Count);
}

// Least squares. Eigen's own product would look for the places of all sums again, and take longer than the rest.
void Shaping::Solve() {
  Arrange();
  const int columns = 3 * _Count;
  std::vector<int> rowAt(_Wanted.size() + 1), columnAt(columns + 1), byColumn(_Terms.size());
  for (const auto& term : _Terms) rowAt[term.row() + 1]++, columnAt[term.col() + 1]++;
  std::partial_sum(rowAt.begin(), rowAt.end(), rowAt.begin());
  std::partial_sum(columnAt.begin(), columnAt.end(), columnAt.begin());
  std::vector<int> next = columnAt;
  for (size_t i = 0; i < _Terms.size(); i++) byColumn[next[_Terms[i].col()]++] = int(i);
  Eigen::VectorXd sums = Eigen::VectorXd::Zero(columns), wanted = sums;
  for (int column = 0; column < columns; column++) {
    for (int i = columnAt[column]; i < columnAt[column + 1]; i++) {
      const auto& own = _Terms[byColumn[i]];
      wanted(column) += own.value() * _Wanted[own.row()];
      for (int j = rowAt[own.row()]; j < rowAt[own.row() + 1]; j++)
        sums(_Terms[j].col()) += own.value() * _Terms[j].value();
    }
    for (Eigen::SparseMatrix<double>::InnerIterator it(_Squares, column); it; ++it)
      it.valueRef() = std::exchange(sums(it.row()), 0);
  }
  _Solver.factorize(_Squares);
  if (_Solver.info() != Eigen::Success) throw KernelFailure("The patches have no shape.");
  EditEffort::Spend(CostOfStep());
  _Moves = _Solver.solve(wanted);
  for (const auto& [face, patch] : _Patches) _Shapes[face] = patch.Shaped(_Moves);
}

// No patch folds or bulges, or swings farther out than its neighbours have pushed it.
bool Shaping::AreTame() const {
  constexpr int TRIED = 9;
  const double farthest = 2.5 * _Push + LengthTolerance;
  for (const auto& [face, patch] : _Patches) {
    double u1, u2, v1, v2;
    patch.Old()->Bounds(u1, u2, v1, v2);
    for (int i = 0; i < TRIED * TRIED; i++) {
      const gp_Pnt2d at(u1 + (u2 - u1) * (i % TRIED + 0.5) / TRIED, v1 + (v2 - v1) * (i / TRIED + 0.5) / TRIED);
      gp_Pnt point;
      gp_Vec u, v;
      patch.Old()->D1(at.X(), at.Y(), point, u, v);
      const Place now = At(face, at);
      const gp_Vec before = u.Crossed(v), after = now.u.Crossed(now.v);
      if (after.Dot(before) < 0.8 * after.Magnitude() * before.Magnitude()) return false;
      if (std::abs(gp_Vec(point, now.point).Dot(before)) > farthest * before.Magnitude()) return false;
    }
  }
  return true;
}

bool Shaping::AreTooFarOff() const {
  return std::ranges::any_of(_Patches, [&](const auto& each) { return _Gap > TOO_FAR * each.second.Length(); });
}

// Where the neighbours have gone farther than the patches are wide, these start from there: as they were, in the place
// where they miss the neighbours least.
void Shaping::GoAlong() {
  constexpr int Steps = 4;                   // flat neighbours tell at once
  std::vector<std::pair<int, int>> borders;  // with the patch
  gp_Vec way;
  int count = 0;
  for (const auto& [face, patch] : _Patches)
    for (const auto [link, other] : _Changes.Around(face)) {
      if (other < 0 || _All.contains(other)) continue;
      borders.emplace_back(link, face);
      if (!_Changes.Of(other)) continue;
      way += gp_Vec(_Changes.OldPoint(link, 0.5), _Changes.CarriedPoint(link, other, 0.5)), count++;
    }
  if (count > 0) way /= count;
  for (int step = 0; step < Steps; step++) {
    Eigen::Matrix3d squares = Eigen::Matrix3d::Zero();
    Eigen::Vector3d wanted = Eigen::Vector3d::Zero();
    for (const auto& [link, face] : borders)
      for (const double fraction : {0., 0.5, 1.}) {
        const int other = _Changes.graph.Across(link, face);
        const gp_Pnt now = OldAt(link, face, fraction).point.Translated(way);
        const Sheet::Foot foot = _Changes.SheetOf(other).FootNear(now, _Changes.HintFor(link, other, fraction));
        const Eigen::Vector3d normal(foot.normal.X(), foot.normal.Y(), foot.normal.Z());
        squares += normal * normal.transpose();
        wanted -= normal * foot.distance;
      }
    const Eigen::Vector3d further = squares.completeOrthogonalDecomposition().solve(wanted);
    way += gp_Vec(further.x(), further.y(), further.z());
  }
  for (int i = 0; i < _Count; i++)
    for (const int axis : {0, 1, 2}) _Moves(3 * i + axis) = way.Coord(axis + 1);
  for (const auto& [face, patch] : _Patches) _Shapes[face] = patch.Shaped(_Moves);
}

// Ever softer, until it gets no better.
bool Shaping::Run() {
  constexpr int Steps = 12;
  Shapes best;
  double gapBefore = 0, bendBefore = 0;
  for (int step = 0, worse = 0; step < Steps && worse < 2; step++) {
    EditEffort::RefuseWhenSpent();
    Gather();
    if (step == 0) _Push = _Gap;
    if (step == 0 && AreTooFarOff()) {
      GoAlong();
      Gather();
      if (AreTooFarOff()) return false;
    }
    if (step == HOPEFUL && _Gap > 0.05 * _Push) return false;
    worse = _Gap > 0.9 * _Least ? worse + 1 : 0;
    if (worse > 0 && _Left < FITS && FitsAnyWay()) break;  // a little closer would make no difference
    const bool areTame = AreTame();
    if (_Gap < _Least && _Bend < SmoothAngle && areTame)
      _Least = _Gap, _Left = _Excess, _LeastGaps = _Gaps, best = _Shapes;
    if (_Gap < LengthTolerance / 50 && _Bend < SmoothAngle / 10 && areTame) return true;
    const auto stays = [](double now, double before) { return std::abs(now - before) < 0.01 * now; };
    const bool isSettled = stays(_Gap, gapBefore) && stays(_Bend, bendBefore);
    if (step > HOPEFUL && (isSettled || (!areTame && _Gap < 1e-3 * _Push))) break;
    // Going on at this pace, the last step would still be bent. The first one is stiff, and tells only of sharp bends;
    // while the gap still closes fast, the bend follows later.
    const bool isClosing = step > 1 && _Gap < 0.3 * gapBefore;
    const bool isSlow = (step > 1 || (step == 1 && _Bend > SHARP)) && !isClosing && _Bend < bendBefore &&
                        _Bend * std::pow(_Bend / bendBefore, Steps - 1 - step) > SmoothAngle;
    if (isSlow) break;
    gapBefore = _Gap, bendBefore = _Bend;
    Solve();
    _Stiffness = std::max(STIFFNESS, _Stiffness * 0.1);
  }
  _Shapes = best;
  return _Left < FITS;
}

// What the shapes of patches depend on: where the faces around them go, and which borders are smooth.
WorkTask TaskOf(FaceChanges& changes, const std::set<int>& patches, const std::set<int>& all) {
  WorkTask task("FindFittingShapes");
  std::set<int> links;
  for (const int patch : patches) {
    task << changes.graph.Face(patch);
    for (const int link : changes.graph.LinksOf(patch))
      for (const TopoDS_Vertex& end : changes.EndsOf(link))
        for (const int border : changes.graph.LinksAt(end)) links.insert(border);
  }
  for (const int link : links) {
    task << link << changes.IsSmooth(link);
    for (const int face : changes.SidesOf(link)) {
      task << all.contains(face);
      if (all.contains(face) || FaceChanges::IsWall(face) || !changes.Of(face)) continue;
      for (const double fraction : {0., 0.5, 1.}) {
        const gp_Pnt place = changes.CarriedPoint(link, face, fraction);
        const Sheet::Foot foot = changes.SheetOf(face).FootNear(place, changes.HintFor(link, face, fraction));
        for (int axis : {1, 2, 3}) task << foot.point.Coord(axis) << foot.normal.Coord(axis);
      }
    }
  }
  return task;
}

// A finer net costs many times as much: first only those patches get it that miss their neighbours.
std::optional<Shapes> FindFittingShapes(FaceChanges& changes, const std::set<int>& patches, const std::set<int>& all) {
  Shaping coarse(changes, patches, all);
  const bool fits = coarse.Run();
  if (fits && coarse.FitsAnyWay()) return coarse.Result();
  if (!fits && !coarse.HasNearlyFitted()) return {};
  const std::set<int> misfits = coarse.Misfits();
  for (const std::set<int>& refined : {misfits, patches}) {
    if (refined.empty()) continue;
    Shaping fine(changes, patches, all, refined);
    if (fine.Run()) return fine.Result();
    if (refined == patches) break;
  }
  return fits ? std::optional(coarse.Result()) : std::nullopt;
}

// Large groups take longest, and hardly ever fit after others have not.
std::optional<Shapes> ShapesInTime(FaceChanges& changes, const std::set<int>& patches, const std::set<int>& all) {
  constexpr double InVain = 1.5;
  EditEffort::RefuseWhenSpent();
  VainWork time("FittingShapes", InVain);
  try {
    auto shapes = FindFittingShapes(changes, patches, all);
    if (shapes) time.Succeeds();
    return shapes;
  } catch (const KernelFailure&) {
    if (!EditEffort::IsSpent()) throw;
    return {};
  }
}

}  // namespace

// One group that shares borders after the other: the first that finds no shapes ends the search, and only those that
// need a finer net get one.
std::optional<Shapes> FittingShapes(FaceChanges& changes, const std::set<int>& patches) {
  Shapes all;
  std::vector<bool> arePatches(changes.graph.NbFaces());
  for (const int patch : patches) arePatches[patch] = true;
  for (const std::vector<int>& together : PiecesAmong(changes.graph, arePatches)) {
    constexpr size_t Most = 40;
    const std::set<int> group(together.begin(), together.end());
    const WorkTask task = TaskOf(changes, group, patches);  // most ways of an edit come to the same ones
    auto shapes = std::static_pointer_cast<std::optional<Shapes>>(task.Kept());
    if (!shapes) {
      shapes = std::make_shared<std::optional<Shapes>>(ShapesInTime(changes, group, patches));
      task.Keep(shapes, Most);
    }
    if (!*shapes) return {};
    all.insert((*shapes)->begin(), (*shapes)->end());
  }
  return all;
}

}  // namespace kernel
