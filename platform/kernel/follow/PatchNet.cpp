/*
 * Turns the surface of a face into a spline whose poles follow a much coarser net of unknown
 * moves. Building a net cuts the old surface down to the face, adds knots, and fixes for each pole
 * which sixteen net points carry it and how much. From then on this is linear: one method tells
 * how much each unknown counts at a parameter place, for setting up equations, and another applies
 * the solved moves to the old poles. Both read the same pole table, so equations and resulting
 * shape agree.
 */
#include "PatchNet.h"

#include <BSplCLib.hxx>
#include <GeomConvert.hxx>
#include <GeomConvert_ApproxSurface.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <TColStd_Array1OfInteger.hxx>
#include <math_Matrix.hxx>

#include "GainKernel.h"
#include "KernelBasics.h"

inline namespace kernel {

namespace {

// Four neighbouring functions count at a place and their values add up to 1. With 6 spans, place
// 0.5 gives span 3, t = 0 and the values 1/6, 4/6, 1/6, 0.
Cubic CubicAt(double place, int spans) {
  const double at = std::clamp(place, 0., 1.) * spans;
  // Place 1 would otherwise begin a span beyond the last: with 6 spans it stays in span 5 with t =
  // 1, so the highest index is 8, the last of 9 rows.
  const int span = std::min(int(at), spans - 1);
  const double t = at - span, s = 1 - t;
  return {span,
          {s * s * s / 6, (3 * t * t * t - 6 * t * t + 4) / 6, (3 * s * s * s - 6 * s * s + 4) / 6, t * t * t / 6}};
}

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
    // A knot already within a quarter of a span is used instead of a new one, which avoids tiny
    // spans. Over 0 to 12 with 6 spans, knots go to 2, 4 and so on up to 10, with a tolerance of
    // 0.5.
    surface->InsertUKnot(u1 + (u2 - u1) * i / spans, 1, (u2 - u1) / (4 * spans), false);
    surface->InsertVKnot(v1 + (v2 - v1) * i / spans, 1, (v2 - v1) / (4 * spans), false);
  }
}

// Knots are repeated by their multiplicity, hence poles + degree + 1 of them, as the basis
// evaluation and the averages over knots need.
TColStd_Array1OfReal KnotsOf(const Handle(Geom_BSplineSurface) & surface, bool inU) {
  TColStd_Array1OfReal knots(
      1, inU ? surface->NbUPoles() + surface->UDegree() + 1 : surface->NbVPoles() + surface->VDegree() + 1);
  inU ? surface->UKnotSequence(knots) : surface->VKnotSequence(knots);
  return knots;
}

// A trimmed ring begins in the first turn of its surface, wherever its face does.
void KeepParameters(const Handle(Geom_BSplineSurface) & piece, double fromU, double toU, double fromV, double toV) {
  double u1, u2, v1, v2;
  piece->Bounds(u1, u2, v1, v2);
  if (std::abs(u1 - fromU) < 1 && std::abs(v1 - fromV) < 1) return;
  TColStd_Array1OfReal inU(1, piece->NbUKnots()), inV(1, piece->NbVKnots());
  piece->UKnots(inU), piece->VKnots(inV);
  // Stretches the knots linearly onto the wanted range; the poles stay, so the shape does too.
  BSplCLib::Reparametrize(fromU, toU, inU);
  BSplCLib::Reparametrize(fromV, toV, inV);
  piece->SetUKnots(inU), piece->SetVKnots(inV);
}

Handle(Geom_BSplineSurface) PieceUnder(const TopoDS_Face& face, const Handle(Geom_Surface) & surface, int spans) {
  double u1, u2, v1, v2, least, most, low, high;
  BRepTools::UVBounds(face, u1, u2, v1, v2);
  surface->Bounds(least, most, low, high);
  // A periodic direction keeps the face's own range, as it may run past the seam: a face from 5 to
  // 7 on a turn ending at 6.28 would be cut short by the limits.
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
  // Parameters of the old face are looked up on this piece later, so its range must match before
  // knots are added.
  if (!isSpline) KeepParameters(piece, fromU, toU, fromV, toV);
  Divide(piece, spans);
  return piece;
}

// The same from 0 to 1.
std::vector<double> SharesOfPoles(const Handle(Geom_BSplineSurface) & surface, bool inU) {
  const TColStd_Array1OfReal knots = KnotsOf(surface, inU);
  std::vector<double> shares = PlacesOfPoles(surface, inU);
  for (double& share : shares) share = (share - knots.First()) / (knots.Last() - knots.First());
  return shares;
}

// How wide a spline is at each row of poles, as a share of the most, when it comes to a tip; else all are one.
std::vector<double> WidthsOf(const Geom_BSplineSurface& surface, bool areInU) {
  const int rows = areInU ? surface.NbUPoles() : surface.NbVPoles();
  const int across = areInU ? surface.NbVPoles() : surface.NbUPoles();
  const auto pole = [&](int row, int i) { return areInU ? surface.Pole(row, i) : surface.Pole(i, row); };
  std::vector<double> widths(rows);
  for (int row = 1; row <= rows; row++)
    for (int i = 1; i < across; i++) widths[row - 1] += pole(row, i).Distance(pole(row, i + 1));
  // Only the first and last rows can be tips. Widths of 0, 5 and 10 become 0, 0.5 and 1.
  if (std::min(widths.front(), widths.back()) > LengthTolerance) return std::vector<double>(rows, 1);
  const double most = std::ranges::max(widths);
  for (double& width : widths) width /= most;
  return widths;
}

}  // namespace

std::vector<double> PlacesOfPoles(const Handle(Geom_BSplineSurface) & surface, bool inU) {
  const TColStd_Array1OfReal knots = KnotsOf(surface, inU);
  const int degree = inU ? surface->UDegree() : surface->VDegree();
  std::vector<double> places(inU ? surface->NbUPoles() : surface->NbVPoles());
  for (int pole = 1; pole <= int(places.size()); pole++)
    for (int k = 1; k <= degree; k++) places[pole - 1] += knots(pole + k) / degree;
  return places;
}

// Towards a tip the net gets as narrow as the patch: else poles that lie together there would part.
PatchNet::PatchNet(FaceChanges& changes, int face, int spans)
    : _Spans(spans),
      _Old(PieceUnder(changes.graph.Face(face), changes.OldSheetOf(face).Surface(), spans)),
      _UKnots(KnotsOf(_Old, true)),
      _VKnots(KnotsOf(_Old, false)),
      _Reach(std::sqrt(RoughAreaOf(changes.graph.Face(face)))) {
  const std::vector<double> us = SharesOfPoles(_Old, true), vs = SharesOfPoles(_Old, false),
                            widthsAtU = WidthsOf(*_Old, true), widthsAtV = WidthsOf(*_Old, false);
  // Shrinks towards the middle of the net: place 1 at width 0.5 becomes 0.75, and at width 0 all
  // places become 0.5, so the poles of a tip move as one.
  const auto narrowed = [&](double place, double width) { return CubicAt(0.5 + (place - 0.5) * width, spans); };
  for (size_t u = 0; u < us.size(); u++)
    for (size_t v = 0; v < vs.size(); v++)
      _Poles.push_back(
          {narrowed(us[u], widthsAtV[v]), narrowed(vs[v], widthsAtU[u]), _Old->Weight(int(u) + 1, int(v) + 1)});
  for (int link : changes.graph.LinksOf(face))
    _Length = std::max(_Length, MeasureLength(changes.Link(link).edge).amount);
}

// Unknowns are numbered within this patch; the caller adds `first`. The values add up to 1 and the
// derivatives to 0, so equal moves of all unknowns shift the patch without bending it.
Shares PatchNet::At(const gp_Pnt2d& place) const {
  const auto basis = [](int order, const TColStd_Array1OfReal& knots, double at, math_Matrix& values) {
    int first = 0;
    BSplCLib::EvalBsplineBasis(1, order, knots, std::clamp(at, knots.First(), knots.Last()), first, values);
    return first;
  };
  const int us = _Old->UDegree() + 1, vs = _Old->VDegree() + 1;
  math_Matrix u(1, 2, 1, us), v(1, 2, 1, vs);
  const int firstU = basis(us, _UKnots, place.X(), u), firstV = basis(vs, _VKnots, place.Y(), v);
  // The weighted sum and its derivatives must be complete before the second pass, which divides by
  // them.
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
      // The quotient rule for a rational surface: the change of the denominator is taken off in
      // the share of each pole.
      const double alongU = (pole.weight * u(2, i) * v(1, j) - value * sum.u) / sum.value,
                   alongV = (pole.weight * u(1, i) * v(2, j) - value * sum.v) / sum.value;
      for (int k = 0; k < 4; k++)
        for (int l = 0; l < 4; l++) {
          const double part = pole.u.values[k] * pole.v.values[l];
          // Neighbouring poles hang on the same unknowns, so their parts are summed; the map
          // leaves one entry for each, in rising order.
          Share& share = shares[(pole.u.first + k) * Net() + pole.v.first + l];
          share.value += part * value, share.u += part * alongU, share.v += part * alongV;
        }
    }
  return {shares.begin(), shares.end()};
}

// Moves count from the old shape, not from the last one, so repeated calls do not add up. Weights
// stay as they were, which keeps the shares valid.
Handle(Geom_BSplineSurface) PatchNet::Shaped(const Eigen::VectorXd& moves) const {
  const Handle(Geom_BSplineSurface) next = Handle(Geom_BSplineSurface)::DownCast(_Old->Copy());
  for (int u = 1; u <= _Old->NbUPoles(); u++)
    for (int v = 1; v <= _Old->NbVPoles(); v++) {
      const Pole& pole = At(u, v);
      gp_Vec move;
      for (int k = 0; k < 4; k++)
        for (int l = 0; l < 4; l++) {
          // Three coordinates for each unknown, in one vector for all patches. With `first` 81 and
          // 9 rows, net point (1, 1) is unknown 10 and begins at 3 * 91 = 273.
          const int at = 3 * (first + (pole.u.first + k) * Net() + pole.v.first + l);
          move += gp_Vec(moves(at), moves(at + 1), moves(at + 2)) * (pole.u.values[k] * pole.v.values[l]);
        }
      next->SetPole(u, v, _Old->Pole(u, v).Translated(move));
    }
  return next;
}

}  // namespace kernel
