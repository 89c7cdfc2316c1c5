#include "PatchKernel.h"

#include <BRepTools.hxx>
#include <BRep_Tool.hxx>
#include <BSplCLib.hxx>
#include <Eigen/Sparse>
#include <GeomConvert.hxx>
#include <GeomConvert_ApproxSurface.hxx>
#include <GeomLProp_SLProps.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <TColStd_Array1OfInteger.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <algorithm>
#include <cmath>
#include <functional>
#include <math_Matrix.hxx>
#include <numbers>
#include <optional>
#include <tuple>
#include <utility>

#include "ContactKernel.h"
#include "EditEffort.h"
#include "FaceRange.h"
#include "RolledRoundKernel.h"
#include "WorkTask.h"

inline namespace kernel {

namespace {

constexpr double STIFFNESS = 1e-3;  // of a patch against bending; touching counts 1
constexpr double STICKINESS = 1.5e-3;
constexpr double TOO_FAR = 0.4;  // of its size, for a patch
constexpr int HOPEFUL = 3;       // steps after which most of the way must be gone
constexpr int SPANS = 6;         // of a patch in each direction
constexpr int FINE_SPANS = 12;   // where these nearly do

// What the unknowns of a patch say about a place on it: the share of each in the point and in its derivatives.
struct Share {
  double value = 0, u = 0, v = 0;
};
using Shares = std::vector<std::pair<int, Share>>;

// The functions of an even cubic spline over 0 to 1: the first that counts at a place, and four values.
struct Cubic {
  int first;
  std::array<double, 4> values;
};
Cubic CubicAt(double place, int spans) {
  const double at = std::clamp(place, 0., 1.) * spans;
  const int span = std::min(int(at), spans - 1);
  const double t = at - span, s = 1 - t;
  return {span,
          {s * s * s / 6, (3 * t * t * t - 6 * t * t + 4) / 6, (3 * s * s * s - 6 * s * s + 4) / 6, t * t * t / 6}};
}

// A free-form face that bends as a coarse net says, whatever number of poles it has itself.
class Patch {
 public:
  Patch(FaceChanges& changes, int face, int spans);

  const Handle(Geom_BSplineSurface) & Old() const { return _Old; }
  int first = 0;  // of its unknowns among those of all patches

  Shares At(const gp_Pnt2d& place) const;
  double Reach() const { return _Reach; }    // a length of its size
  double Length() const { return _Length; }  // of its longest border
  Handle(Geom_BSplineSurface) Shaped(const Eigen::VectorXd& moves) const;

  int Spans() const { return _Spans; }
  int Net() const { return _Spans + 3; }  // rows of it
  int Unknowns() const { return Net() * Net(); }

 private:
  struct Pole {
    Cubic u, v;  // its place in the net
    double weight;
  };
  const Pole& At(int u, int v) const { return _Poles[(u - 1) * _Old->NbVPoles() + v - 1]; }
  Pole& At(int u, int v) { return _Poles[(u - 1) * _Old->NbVPoles() + v - 1]; }
  void CollectCollapsedSides();

  int _Spans;
  Handle(Geom_BSplineSurface) _Old;
  TColStd_Array1OfReal _UKnots, _VKnots;
  std::vector<Pole> _Poles;
  double _Reach = 0, _Length = 0;
};

// The range of a direction, a little beyond the face where the surface goes on.
std::pair<double, double> Around(double first, double last, double least, double most) {
  const double margin = 0.1 * (last - first);
  return {std::max(least, first - margin), std::min(most, last + margin)};
}

// Enough poles to bend with.
void Divide(const Handle(Geom_BSplineSurface) & surface, int spans) {
  surface->IncreaseDegree(std::max(3, surface->UDegree()), std::max(3, surface->VDegree()));
  double u1, u2, v1, v2;
  surface->Bounds(u1, u2, v1, v2);
  for (int i = 1; i < spans; i++) {
    surface->InsertUKnot(u1 + (u2 - u1) * i / spans, 1, (u2 - u1) / (4 * spans), false);
    surface->InsertVKnot(v1 + (v2 - v1) * i / spans, 1, (v2 - v1) / (4 * spans), false);
  }
}

TColStd_Array1OfReal KnotsOf(const Handle(Geom_BSplineSurface) & surface, bool inU) {
  TColStd_Array1OfReal knots(
      1, inU ? surface->NbUPoles() + surface->UDegree() + 1 : surface->NbVPoles() + surface->VDegree() + 1);
  inU ? surface->UKnotSequence(knots) : surface->VKnotSequence(knots);
  return knots;
}

Handle(Geom_BSplineSurface) PieceUnder(const TopoDS_Face& face, const Handle(Geom_Surface) & surface, int spans) {
  double u1, u2, v1, v2, least, most, low, high;
  BRepTools::UVBounds(face, u1, u2, v1, v2);
  surface->Bounds(least, most, low, high);
  const auto [fromU, toU] = surface->IsUPeriodic() ? std::pair{u1, u2} : Around(u1, u2, least, most);
  const auto [fromV, toV] = surface->IsVPeriodic() ? std::pair{v1, v2} : Around(v1, v2, low, high);
  const Handle(Geom_Surface) trimmed = new Geom_RectangularTrimmedSurface(surface, fromU, toU, fromV, toV);
  const bool isSpline = surface->IsKind(STANDARD_TYPE(Geom_BoundedSurface));
  // Others would get parameters of their own.
  const Handle(Geom_BSplineSurface) piece =
      isSpline
          ? GeomConvert::SurfaceToBSplineSurface(trimmed)
          : GeomConvert_ApproxSurface(trimmed, Precision::Confusion(), GeomAbs_C2, GeomAbs_C2, 8, 8, 100, 0).Surface();
  if (piece.IsNull()) throw KernelFailure("A patch has no spline.", {face});
  Divide(piece, spans);
  return piece;
}

Patch::Patch(FaceChanges& changes, int face, int spans)
    : _Spans(spans),
      _Old(PieceUnder(changes.graph.Face(face), changes.OldSheetOf(face).Surface(), spans)),
      _UKnots(KnotsOf(_Old, true)),
      _VKnots(KnotsOf(_Old, false)),
      _Reach(std::sqrt(MeasureArea(changes.graph.Face(face)).amount)) {
  const auto placeOf = [spans](int pole, int degree, const TColStd_Array1OfReal& knots) {
    double at = 0;
    for (int k = 1; k <= degree; k++) at += knots(pole + k) / degree;
    return CubicAt((at - knots.First()) / (knots.Last() - knots.First()), spans);
  };
  for (int u = 1; u <= _Old->NbUPoles(); u++)
    for (int v = 1; v <= _Old->NbVPoles(); v++)
      _Poles.push_back(
          {placeOf(u, _Old->UDegree(), _UKnots), placeOf(v, _Old->VDegree(), _VKnots), _Old->Weight(u, v)});
  CollectCollapsedSides();
  for (int link : changes.graph.LinksOf(face))
    _Length = std::max(_Length, MeasureLength(changes.Link(link).edge).amount);
}

// Poles on a side without length go together.
void Patch::CollectCollapsedSides() {
  const int us = _Old->NbUPoles(), vs = _Old->NbVPoles();
  const auto collect = [&](int count, const auto& at) {
    const auto [u, v] = at(1);
    for (int i = 2; i <= count; i++)
      if (const auto [s, t] = at(i); _Old->Pole(u, v).Distance(_Old->Pole(s, t)) > LengthTolerance) return;
    for (int i = 2; i <= count; i++) {
      const auto [s, t] = at(i);
      At(s, t).u = At(u, v).u, At(s, t).v = At(u, v).v;
    }
  };
  for (int u : {1, us}) collect(vs, [u](int v) { return std::pair{u, v}; });
  for (int v : {1, vs}) collect(us, [v](int u) { return std::pair{u, v}; });
}

Shares Patch::At(const gp_Pnt2d& place) const {
  const auto basis = [](int order, const TColStd_Array1OfReal& knots, double at, math_Matrix& values) {
    int first = 0;
    BSplCLib::EvalBsplineBasis(1, order, knots, std::clamp(at, knots.First(), knots.Last()), first, values);
    return first;
  };
  const int us = _Old->UDegree() + 1, vs = _Old->VDegree() + 1;
  math_Matrix u(1, 2, 1, us), v(1, 2, 1, vs);
  const int firstU = basis(us, _UKnots, place.X(), u), firstV = basis(vs, _VKnots, place.Y(), v);
  Share sum;
  for (int i = 1; i <= us; i++)
    for (int j = 1; j <= vs; j++) {
      const double weight = At(firstU + i - 1, firstV + j - 1).weight;
      sum.value += weight * u(1, i) * v(1, j), sum.u += weight * u(2, i) * v(1, j), sum.v += weight * u(1, i) * v(2, j);
    }
  std::map<int, Share> shares;
  for (int i = 1; i <= us; i++)
    for (int j = 1; j <= vs; j++) {
      const Pole& pole = At(firstU + i - 1, firstV + j - 1);
      const double value = pole.weight * u(1, i) * v(1, j) / sum.value;
      const double alongU = (pole.weight * u(2, i) * v(1, j) - value * sum.u) / sum.value,
                   alongV = (pole.weight * u(1, i) * v(2, j) - value * sum.v) / sum.value;
      for (int k = 0; k < 4; k++)
        for (int l = 0; l < 4; l++) {
          const double part = pole.u.values[k] * pole.v.values[l];
          Share& share = shares[(pole.u.first + k) * Net() + pole.v.first + l];
          share.value += part * value, share.u += part * alongU, share.v += part * alongV;
        }
    }
  return {shares.begin(), shares.end()};
}

Handle(Geom_BSplineSurface) Patch::Shaped(const Eigen::VectorXd& moves) const {
  const Handle(Geom_BSplineSurface) next = Handle(Geom_BSplineSurface)::DownCast(_Old->Copy());
  for (int u = 1; u <= _Old->NbUPoles(); u++)
    for (int v = 1; v <= _Old->NbVPoles(); v++) {
      const Pole& pole = At(u, v);
      gp_Vec move;
      for (int k = 0; k < 4; k++)
        for (int l = 0; l < 4; l++) {
          const int at = 3 * (first + (pole.u.first + k) * Net() + pole.v.first + l);
          move += gp_Vec(moves(at), moves(at + 1), moves(at + 2)) * (pole.u.values[k] * pole.v.values[l]);
        }
      next->SetPole(u, v, _Old->Pole(u, v).Translated(move));
    }
  return next;
}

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

// An edit shapes the same patches in many ways.
Patch PatchOf(FaceChanges& changes, int face, int spans) {
  constexpr size_t MOST = 40;
  const WorkTask task = WorkTask("PatchOf") << changes.graph.Face(face) << spans;
  auto patch = std::static_pointer_cast<Patch>(task.Kept());
  if (!patch) task.Keep(patch = std::make_shared<Patch>(changes, face, spans), MOST);
  return *patch;
}

using Shapes = std::map<int, Handle(Geom_BSplineSurface)>;  // by face

// Finds the shapes of patches that touch each other and the faces around them.
class Shaping {
 public:
  // `fine`: those of the patches that get a finer net.
  Shaping(FaceChanges& changes, const std::set<int>& patches, const std::set<int>& fine = {}) : _Changes(changes) {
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
  enum class Part { Value, U, V };
  void Term(int face, const Shares& shares, Part part, int axis, double factor);
  void Term(int face, const Shares& shares, Part part, const gp_Vec& direction, double factor);
  void Demand(double wanted);  // ends a row of terms
  void Touch(int link, int patch, int other);
  void Join(int link);
  void Meet(const TopoDS_Vertex& corner, int link, int patch);
  void ResistBending(const Patch& patch);
  void Gather();
  void Solve();
  bool AreTame() const;
  void Note(double gap, int link);

  static constexpr double FITS = LengthTolerance / 3, NEARLY = 5 * FITS, FITS_ANY_WAY = 0.0015;

  FaceChanges& _Changes;
  std::map<int, Patch> _Patches;
  Shapes _Shapes;
  std::map<std::tuple<int, int, double>, OldPlace> _OldPlaces;
  std::map<int, CurvePiece> _Guides;
  std::vector<Eigen::Triplet<double>> _Terms;
  std::vector<double> _Wanted;
  NormalEquations _Equations;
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
  const Patch& patch = _Patches.at(face);
  place.at = _Changes.OldParameter(link, face, fraction);
  patch.Old()->D1(place.at.X(), place.at.Y(), place.point, place.u, place.v);
  place.shares = patch.At(place.at);
  return place;
}

void Shaping::Term(int face, const Shares& shares, Part part, int axis, double factor) {
  const int first = _Patches.at(face).first;
  for (const auto& [unknown, each] : shares)
    _Terms.emplace_back(_Wanted.size(), 3 * (first + unknown) + axis,
                        factor * (part == Part::Value ? each.value
                                  : part == Part::U   ? each.u
                                                      : each.v));
}

void Shaping::Term(int face, const Shares& shares, Part part, const gp_Vec& direction, double factor) {
  for (int axis : {0, 1, 2}) Term(face, shares, part, axis, factor * direction.Coord(axis + 1));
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
  const Patch& patch = _Patches.at(face);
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
    Term(face, shares, Part::Value, foot.normal, 1);
    Demand(moved.Dot(foot.normal) - gap);
    Note(gap, link);
    if (!_Changes.IsSmooth(link)) {  // a free end would rather swing as the patch turns with its other borders
      constexpr double HOLD = 0.01;
      const gp_Ax2 across(point, foot.normal);
      if (!_Changes.Of(other))
        for (const gp_Dir& axis : {across.XDirection(), across.YDirection()}) {
          Term(face, shares, Part::Value, axis, HOLD);
          Demand(HOLD * moved.Dot(axis));
        }
      continue;
    }
    if (_Changes.OldSheetOf(face).Type() == GeomAbs_Cylinder) {  // it would rather slide along its sides
      constexpr double HOLD = 0.1;
      const gp_Ax2 across(point, before.normal);
      for (const gp_Dir& axis : {across.XDirection(), across.YDirection()}) {
        Term(face, shares, Part::Value, axis, HOLD);
        Demand(0);
      }
    }
    for (const auto& [part, old, next] : {std::tuple{Part::U, u, now.u}, std::tuple{Part::V, v, now.v}}) {
      if (old.Magnitude() < 1e-9) continue;
      const double bend = (next.Dot(foot.normal) - old.Dot(before.normal)) / old.Magnitude();
      const double factor = 0.1 * patch.Reach() / old.Magnitude();
      Term(face, shares, part, foot.normal, factor);
      Demand(factor * (next - old).Dot(foot.normal) - 0.1 * patch.Reach() * bend);
      _Bend = std::max(_Bend, std::abs(bend));
    }
  }
}

// Two patches stay together along their border and bend together across it.
void Shaping::Join(int link) {
  const int first = _Changes.Link(link).first, second = _Changes.Link(link).second;
  const Patch &one = _Patches.at(first), &two = _Patches.at(second);
  for (double fraction : FRACTIONS) {
    const OldPlace &placeOne = OldAt(link, first, fraction), &placeTwo = OldAt(link, second, fraction);
    const Shares &onOne = placeOne.shares, &onTwo = placeTwo.shares;
    const gp_Vec apart(At(first, placeOne.at).point, At(second, placeTwo.at).point);
    Note((apart - gp_Vec(placeOne.point, placeTwo.point)).Magnitude(), link);
    const gp_Vec &u = placeOne.u, &v = placeOne.v, &s = placeTwo.u, &t = placeTwo.v;
    for (int axis : {0, 1, 2}) {
      Term(first, onOne, Part::Value, axis, 1);
      Term(second, onTwo, Part::Value, axis, -1);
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
      Term(first, onOne, Part::U, axis, reach * inOne.X());
      Term(first, onOne, Part::V, axis, reach * inOne.Y());
      Term(second, onTwo, Part::U, axis, -reach * inTwo.X());
      Term(second, onTwo, Part::V, axis, -reach * inTwo.Y());
      Demand(0);
    }
  }
}

// Where two other faces run into each other smoothly, the patch has its corner on their border.
void Shaping::Meet(const TopoDS_Vertex& corner, int link, int face) {
  for (int border : _Changes.graph.LinksAt(corner)) {
    const FaceGraph::Link& edge = _Changes.Link(border);
    if (_Patches.contains(edge.first) || _Patches.contains(edge.second) || !_Changes.IsSmooth(border)) continue;
    const bool isChanged = _Changes.Of(edge.first) || _Changes.Of(edge.second);
    const auto [found, isNew] = _Guides.try_emplace(border);
    if (isNew) found->second = isChanged ? TouchingCurve(_Changes, border) : _Changes.OldCurve(border);
    const OldPlace& place = OldAt(link, face, _Changes.EndsOf(link)[0].IsSame(corner) ? 0 : 1);
    const gp_Pnt now = At(face, place.at).point;
    const gp_Pnt& old = place.point;
    gp_Pnt on;
    gp_Vec tangent;
    found->second.curve->D1(NearestParameter(found->second, now), on, tangent);
    // As far beside it as before.
    on.Translate(gp_Vec(_Changes.OldPoint(border, _Changes.EndsOf(border)[0].IsSame(corner) ? 0 : 1), old));
    const gp_Ax2 across(on, tangent);
    for (const gp_Dir& axis : {across.XDirection(), across.YDirection()}) {
      Term(face, place.shares, Part::Value, axis, 3);
      Demand(3 * gp_Vec(old, on).Dot(axis));
      Note(gp_Vec(now, on).Dot(axis), link);
    }
  }
}

void Shaping::Gather() {
  _Terms.clear(), _Wanted.clear();
  _Gap = _Bend = _Excess = 0, _Gaps.clear();
  for (const auto& [face, patch] : _Patches) {
    for (int link : _Changes.graph.LinksOf(face)) {
      const int other = _Changes.graph.Across(link, face);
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
void Shaping::ResistBending(const Patch& patch) {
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

void Shaping::Solve() {
  _Moves = _Equations.Solve(_Terms, _Wanted, 3 * _Count);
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

// Ever softer, until it gets no better.
bool Shaping::Run() {
  Shapes best;
  double gapBefore = 0, bendBefore = 0;
  for (int step = 0, worse = 0; step < 12 && worse < 2; step++) {
    EditEffort::RefuseWhenSpent();
    Gather();
    if (step == 0) _Push = _Gap;
    if (step == 0 &&
        std::ranges::any_of(_Patches, [&](const auto& each) { return _Gap > TOO_FAR * each.second.Length(); }))
      return false;
    if (step == HOPEFUL && _Gap > 0.05 * _Push) return false;
    worse = _Gap > 0.9 * _Least ? worse + 1 : 0;
    const bool areTame = AreTame();
    if (_Gap < _Least && _Bend < SmoothAngle && areTame)
      _Least = _Gap, _Left = _Excess, _LeastGaps = _Gaps, best = _Shapes;
    if (_Gap < LengthTolerance / 50 && _Bend < SmoothAngle / 10 && areTame) return true;
    const auto stays = [](double now, double before) { return std::abs(now - before) < 0.01 * now; };
    const bool isSettled = stays(_Gap, gapBefore) && stays(_Bend, bendBefore);
    if (step > HOPEFUL && (isSettled || (!areTame && _Gap < 1e-3 * _Push))) break;
    gapBefore = _Gap, bendBefore = _Bend;
    Solve();
    _Stiffness = std::max(STIFFNESS, _Stiffness * 0.1);
  }
  _Shapes = best;
  return _Left < FITS;
}

// Places all over a face, in the parameters of its surface.
std::vector<gp_Pnt2d> PlacesOn(const TopoDS_Face& face) {
  double u1, u2, v1, v2;
  BRepTools::UVBounds(face, u1, u2, v1, v2);
  std::vector<gp_Pnt2d> places;
  for (double u : {0.1, 0.3, 0.5, 0.7, 0.9})
    for (double v : {0.1, 0.3, 0.5, 0.7, 0.9}) places.emplace_back(u1 + u * (u2 - u1), v1 + v * (v2 - v1));
  return places;
}

// The radius of the ball that made a face, when it has the same one everywhere within a share.
std::optional<double> RadiusOf(const Handle(Geom_Surface) & surface, const std::vector<gp_Pnt2d>& places, double off) {
  double least = RealLast(), most = 0;
  for (const gp_Pnt2d& at : places) {
    GeomLProp_SLProps bend(surface, at.X(), at.Y(), 2, Precision::Confusion());
    if (!bend.IsCurvatureDefined()) return {};
    const double sharpest = std::max(std::abs(bend.MaxCurvature()), std::abs(bend.MinCurvature()));
    least = std::min(least, sharpest), most = std::max(most, sharpest);
    if (most > (1 + off) * least) return {};
  }
  return 2 / (least + most);
}

// The round along an edge that is neither straight nor a circle looks like a patch, but has a radius to keep: where it
// is rough, that of the exact round that it goes on from.
std::optional<double> RadiusToKeep(FaceChanges& changes, int face) {
  constexpr double ROUGH = 0.015, CONSTANT = 0.01, EXACT = 1e-3;
  if (changes.OldSheetOf(face).Type() == GeomAbs_Cylinder) return {};  // a bend of the wall that becomes a transition
  const auto radiusOf = [&](int round, double off) {
    return RadiusOf(changes.OldSheetOf(round).Surface(), PlacesOn(changes.graph.Face(round)), off);
  };
  const std::optional<double> own = radiusOf(face, ROUGH);
  if (!own || radiusOf(face, EXACT)) return own;
  for (const int link : changes.graph.LinksOf(face))
    if (const int other = changes.graph.Across(link, face); other >= 0 && changes.IsNearlySmooth(link))
      if (const std::optional<double> next = radiusOf(other, EXACT); next && std::abs(*next - *own) < ROUGH * *own)
        return next;
  return radiusOf(face, CONSTANT);
}

bool HasRadius(const FaceChanges& changes, int face, const Handle(Geom_Surface) & next, double radius) {
  constexpr double SAME = 0.2;  // what merely bulges evenly bends a little more or less
  const std::optional<double> now = RadiusOf(next, PlacesOn(changes.graph.Face(face)), SAME);
  return now && std::abs(*now - radius) < SAME * radius;
}

void Set(FaceChanges& changes, int face, const Handle(Geom_Surface) & next, bool isRolled) {
  const Sheet old = changes.OldSheetOf(face);
  const BorderPlaces known(changes, face);
  const auto carry = [old, next, known](const gp_Pnt& point) {
    const gp_Pnt2d at = old.FootOf(point, known.Nearest(point)).parameter;
    return next->Value(at.X(), at.Y());
  };
  changes.Set(face, {{next, {}}, carry, true, {}, true, isRolled});
}

// The balls that made some of the patches roll along their new sides. False: one could not, and has another size.
bool KeepRadii(FaceChanges& changes, const Shapes& shapes) {
  std::vector<std::pair<double, int>> rounds;
  for (const auto& [face, shape] : shapes)
    if (const std::optional<double> radius = RadiusToKeep(changes, face)) rounds.emplace_back(*radius, face);
  std::ranges::sort(rounds, std::greater());  // small ones run along large ones
  return std::ranges::all_of(rounds, [&](const auto& each) {
    const auto [radius, face] = each;
    const Handle(Geom_BSplineSurface)& shape = shapes.at(face);
    Handle(Geom_BSplineSurface) rolled;
    if (changes.rollsRounds) rolled = RolledAgain(changes, face, shape, radius);
    if (!rolled.IsNull()) Set(changes, face, rolled, true);
    return !rolled.IsNull() || HasRadius(changes, face, shape, radius);
  });
}

// A finer net costs many times as much: first only those patches get it that miss their neighbours.
std::optional<Shapes> FindFittingShapes(FaceChanges& changes, const std::set<int>& patches) {
  Shaping coarse(changes, patches);
  const bool fits = coarse.Run();
  if (fits && coarse.FitsAnyWay()) return coarse.Result();
  if (!fits && !coarse.HasNearlyFitted()) return {};
  const std::set<int> misfits = coarse.Misfits();
  for (const std::set<int>& refined : {misfits, patches}) {
    if (refined.empty()) continue;
    Shaping fine(changes, patches, refined);
    if (fine.Run()) return fine.Result();
    if (refined == patches) break;
  }
  return fits ? std::optional(coarse.Result()) : std::nullopt;
}

// All that decides about the shapes: what lies around the patches, before and after the change.
WorkTask TaskOf(FaceChanges& changes, const std::set<int>& patches) {
  WorkTask task("ShapePatches");
  std::set<int> around, borders;
  for (int patch : patches)
    for (int link : changes.graph.LinksOf(patch))
      for (const TopoDS_Vertex& end : changes.EndsOf(link))
        for (int border : changes.graph.LinksAt(end)) {
          borders.insert(border);
          around.insert({changes.Link(border).first, changes.Link(border).second});
        }
  for (int border : borders) task << changes.IsSmooth(border);
  for (int face : around) {
    if (face < 0) continue;
    const bool isPatch = patches.contains(face), isChanged = !isPatch && changes.Of(face);
    task << changes.graph.Face(face) << isPatch << isChanged;
    if (!isChanged) continue;
    for (const gp_Pnt2d& at : PlacesOn(changes.graph.Face(face))) {
      const gp_Pnt point = changes.SheetOf(face).Surface()->Value(at.X(), at.Y());
      task << point.X() << point.Y() << point.Z();
    }
  }
  return task;
}

// The ways of an edit bring the faces around the patches to the same places again and again.
std::optional<Shapes> FittingShapes(FaceChanges& changes, const std::set<int>& patches) {
  constexpr size_t MOST = 20;
  using Answer = std::optional<std::vector<Handle(Geom_BSplineSurface)>>;  // in the order of the patches
  const WorkTask task = TaskOf(changes, patches);
  auto answer = std::static_pointer_cast<Answer>(task.Kept());
  if (!answer) {
    answer = std::make_shared<Answer>();
    if (const std::optional<Shapes> found = FindFittingShapes(changes, patches)) {
      answer->emplace();
      for (const auto& [face, shape] : *found) (*answer)->push_back(shape);
    }
    task.Keep(answer, MOST);
  }
  if (!*answer) return {};
  Shapes shapes;
  for (auto shape = (*answer)->begin(); int face : patches)
    shapes[face] = Handle(Geom_BSplineSurface)::DownCast((*shape++)->Copy());
  return shapes;
}

// Rounds that were rolled lie beside the shapes that they had with the other patches: these fit themselves to them.
void FitToRolled(FaceChanges& changes, const std::set<int>& patches, const Shapes& shapes) {
  constexpr double SAME = LengthTolerance / 10;
  const auto isRolled = [&](int face) { return changes.Of(face)->isRolled; };
  const auto hasLeft = [&](int link) {
    const int first = changes.Link(link).first, second = changes.Link(link).second;
    if (!patches.contains(first) || !patches.contains(second) || isRolled(first) == isRolled(second)) return false;
    const auto [rolled, other] = isRolled(first) ? std::pair{first, second} : std::pair{second, first};
    return std::ranges::any_of(std::array{0., 0.5, 1.}, [&](double fraction) {
      const gp_Pnt2d at = changes.OldParameter(link, other, fraction);
      const gp_Pnt point = shapes.at(other)->Value(at.X(), at.Y());
      return std::abs(changes.SheetOf(rolled).FootNear(point, changes.HintFor(link, rolled, fraction)).distance) > SAME;
    });
  };
  std::set<int> others;
  bool haveLeft = false;
  for (int face : patches) {
    if (isRolled(face)) continue;
    others.insert(face);
    haveLeft = haveLeft || std::ranges::any_of(changes.graph.LinksOf(face), hasLeft);
  }
  if (!haveLeft) return;
  if (const std::optional<Shapes> fitting = FittingShapes(changes, others))
    for (const auto& [face, shape] : *fitting) Set(changes, face, shape, false);
}

// Whether a face at an angle ends a round anywhere but across it, and goes its own way.
bool CutsOff(FaceChanges& changes, int link, int face) {
  constexpr double STRAIGHT = 1e-3;
  const FaceRange range(changes.graph.Face(face));
  const gp_Pnt2d first = changes.OldParameter(link, face, 0), middle = changes.OldParameter(link, face, 0.5),
                 last = changes.OldParameter(link, face, 1);
  const auto isSame = [](double one, double other, double third, double length) {
    return std::max({one, other, third}) - std::min({one, other, third}) < STRAIGHT * length;
  };
  return !changes.IsNearlySmooth(link) && !isSame(first.X(), middle.X(), last.X(), range.u2 - range.u1) &&
         !isSame(first.Y(), middle.Y(), last.Y(), range.v2 - range.v1);
}

}  // namespace

bool ShapePatches(FaceChanges& changes, const std::set<int>& patches) {
  const std::optional<Shapes> shapes = FittingShapes(changes, patches);
  if (!shapes) return false;
  for (const auto& [face, shape] : *shapes) Set(changes, face, shape, false);
  if (!KeepRadii(changes, *shapes)) {
    for (int face : patches) changes.Drop(face);
    return false;
  }
  FitToRolled(changes, patches, *shapes);
  // Also where two meet at an angle.
  for (int face : patches)
    for (int link : changes.graph.LinksOf(face))
      if (!changes.Of(face)->isRolled || !CutsOff(changes, link, face)) changes.TakeAsSmooth(link);
  return true;
}

}  // namespace kernel
