#include "SheetKernel.h"

#include <Eigen/Dense>
#include <ElCLib.hxx>
#include <ElSLib.hxx>
#include <Geom2dAPI_Interpolate.hxx>
#include <Geom2d_BSplineCurve.hxx>
#include <Geom2d_Line.hxx>
#include <GeomAPI_Interpolate.hxx>
#include <GeomAPI_ProjectPointOnCurve.hxx>
#include <GeomAPI_ProjectPointOnSurf.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_Circle.hxx>
#include <Geom_Conic.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Line.hxx>
#include <Geom_OffsetSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_SurfaceOfRevolution.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <TColStd_HArray1OfReal.hxx>
#include <TColgp_Array1OfVec.hxx>
#include <TColgp_HArray1OfPnt.hxx>
#include <TColgp_HArray1OfPnt2d.hxx>
#include <gce_MakeCirc.hxx>

#include "CrossingKernel.h"
#include "EditEffort.h"
#include "GuardedKernel.h"
#include "ResultKernel.h"
#include "ShapeBasics.h"
#include "TolerancesKernel.h"
#include "WorkTask.h"

inline namespace kernel {

namespace {

constexpr double EXACT = 1e-8;      // up to here a simple curve stands for the true one
constexpr double SPLINE = 2e-7;     // how far a spline may stay from the true curve
constexpr int SPLINE_POINTS = 513;  // at most
constexpr double SHORTEST_SPAN = 1. / (SPLINE_POINTS - 1);
constexpr double BESIDE_POLE = 5e-4;  // where curves that should end in a pole miss it

Handle(Geom_Surface) Untrimmed(Handle(Geom_Surface) surface) {
  while (auto trimmed = Handle(Geom_RectangularTrimmedSurface)::DownCast(surface)) surface = trimmed->BasisSurface();
  return surface;
}

// Halfway between two places it is always the later one, so that all borders of a face that has turned half round
// agree.
double PeriodsTo(double value, double hint, double period) {
  return period * std::floor((hint - value) / period + 0.5 + 1e-9);
}

// Exact on all shapes with a normal; the poles of others have none.
gp_Dir NormalOf(const gp_Vec& u, const gp_Vec& v, const gp_Vec& instead) {
  const gp_Vec normal = u.Crossed(v);
  if (normal.Magnitude() > 1e-12 * (1 + u.Magnitude() * v.Magnitude())) return gp_Dir(normal);
  return instead.Magnitude() > 1e-12 ? gp_Dir(instead) : gp::DZ();
}

template <class Curve, class Points>
std::optional<Curve> Simple(const Points& points, const Curve& curve) {
  for (const gp_Pnt& point : points)
    if (curve.Distance(point) > EXACT) return {};
  return curve;
}

std::optional<CurvePiece> ArcThrough(const std::vector<gp_Pnt>& points) {
  const gp_Pnt &from = points.front(), &over = points[points.size() / 2], &to = points.back();
  const gp_Vec chord(from, to), half(from, over);
  if (chord.Magnitude() <= EXACT || chord.Crossed(half).Magnitude() <= EXACT * chord.Magnitude())
    return {};  // closed, or an S
  gce_MakeCirc maker(from, over, to);
  if (!maker.IsDone() || maker.Value().Radius() > 1e6) return {};
  const auto circle = Simple(points, maker.Value());
  return circle ? PieceOf(new Geom_Circle(*circle), from, over, to) : std::nullopt;
}

gp_Vec SlopeAt(const std::function<gp_Pnt(double)>& at, double s) {
  const double step = s > 0.5 ? -1e-4 : 1e-4;
  const gp_Pnt here = at(s);
  return (gp_Vec(here, at(s + step)) * 4 - gp_Vec(here, at(s + 2 * step))) / (2 * step);
}

// Points are added only where it strays: the kernel takes long with splines of many, which just one bend would ask for.
CurvePiece SplineThrough(const std::function<gp_Pnt(double)>& at, double within) {
  constexpr int FEWEST = 16;
  std::map<double, gp_Pnt> known;
  const auto pointAt = [&](double share) {
    const auto [found, isNew] = known.try_emplace(share);
    if (isNew) found->second = at(share);
    return found->second;
  };
  const gp_Vec first = SlopeAt(at, 0), last = SlopeAt(at, 1);
  std::vector<double> shares;
  for (int i = 0; i <= FEWEST; i++) shares.push_back(double(i) / FEWEST);
  while (true) {
    const int count = int(shares.size());
    Handle(TColgp_HArray1OfPnt) points = new TColgp_HArray1OfPnt(1, count);
    Handle(TColStd_HArray1OfReal) parameters = new TColStd_HArray1OfReal(1, count);
    for (int i = 0; i < count; i++) parameters->SetValue(i + 1, shares[i]), points->SetValue(i + 1, pointAt(shares[i]));
    GeomAPI_Interpolate interpolation(points, parameters, false, 1e-9);
    interpolation.Load(first, last, false);
    interpolation.Perform();
    if (!interpolation.IsDone()) throw KernelFailure("No curve runs where two faces should meet.");
    Handle(Geom_BSplineCurve) curve = interpolation.Curve();
    std::vector<double> next = {0};
    for (int i = 1; i < count; i++) {
      const double middle = (shares[i - 1] + shares[i]) / 2;
      if (shares[i] - shares[i - 1] > SHORTEST_SPAN && curve->Value(middle).Distance(pointAt(middle)) >= within)
        next.push_back(middle);
      next.push_back(shares[i]);
    }
    if (next.size() == shares.size()) return {curve, 0, 1};
    shares = next;
  }
}

// How far a curve goes on as it ends: splines as the surfaces do that they lie on.
double Beyond(const Geom_Curve& curve) {
  constexpr double SHARE = 0.5;
  const double length = curve.LastParameter() - curve.FirstParameter();
  return curve.IsKind(STANDARD_TYPE(Geom_BSplineCurve)) ? SHARE * length : 0;
}

// The foot of a point that has moved a little since it had its foot at `before`.
std::optional<double> ParameterNear(const Geom_Curve& curve, const gp_Pnt& point, double before) {
  double at = before;
  const double beyond = Beyond(curve);
  for (int step = 0; step < 10; step++) {
    gp_Pnt on;
    gp_Vec along, bend;
    curve.D2(at, on, along, bend);
    const gp_Vec off(point, on);
    const double slope = along.SquareMagnitude() + off.Dot(bend);
    if (slope <= 0.1 * along.SquareMagnitude()) return {};  // as far from the curve as it is round
    const double way = off.Dot(along) / slope;
    at -= way;
    if (at < curve.FirstParameter() - beyond || at > curve.LastParameter() + beyond) return {};
    if (std::abs(way) * along.Magnitude() < 1e-12) return at;
  }
  return {};
}

// Where a spline of many pieces is nearest to a point, roughly: its poles lie beside it.
double NearestPole(const Geom_BSplineCurve& curve, const gp_Pnt& point) {
  const TColgp_Array1OfPnt& poles = curve.Poles();
  int nearest = 1;
  double least = point.SquareDistance(poles(nearest));
  for (int i = 2; i <= poles.Length(); i++)
    if (const double distance = point.SquareDistance(poles(i)); distance < least) least = distance, nearest = i;
  double at = 0;
  for (int i = 1; i <= curve.Degree(); i++) at += curve.KnotSequence()(nearest + i) / curve.Degree();
  return at;
}

// The kernel's search goes through every piece of a spline, which takes long.
std::optional<double> ParameterOnSpline(const Geom_BSplineCurve& curve, const gp_Pnt& point) {
  const int steps = std::clamp(2 * curve.NbKnots(), 32, 256);
  const double first = curve.FirstParameter(), step = (curve.LastParameter() - first) / steps;
  if (curve.NbPoles() > 16 && !curve.IsRational() && !curve.IsPeriodic()) {
    const double near = NearestPole(curve, point);
    const std::optional<double> foot = ParameterNear(curve, point, near);
    if (foot && std::abs(*foot - near) <= 2 * step) return foot;
  }
  int nearest = 0;
  double least = RealLast();
  for (int i = 0; i <= steps; i++)
    if (const double distance = point.SquareDistance(curve.Value(first + i * step)); distance < least)
      least = distance, nearest = i;
  const std::optional<double> foot = ParameterNear(curve, point, first + nearest * step);
  return foot && std::abs(*foot - first - nearest * step) <= step ? foot : std::nullopt;
}

}  // namespace

CurvePiece PieceOf(const TopoDS_Edge& edge) {
  CurvePiece piece;
  piece.curve = BRep_Tool::Curve(edge, piece.first, piece.last);
  return piece;
}

ImagePiece ImageOn(const TopoDS_Face& face, const TopoDS_Edge& edge) {
  ImagePiece piece;
  piece.curve = BRep_Tool::CurveOnSurface(edge, face, piece.first, piece.last);
  return piece;
}

double NearestParameter(const CurvePiece& piece, const gp_Pnt& point) {
  if (auto line = Handle(Geom_Line)::DownCast(piece.curve)) return ElCLib::Parameter(line->Lin(), point);
  if (auto circle = Handle(Geom_Circle)::DownCast(piece.curve)) return ElCLib::Parameter(circle->Circ(), point);
  if (auto spline = Handle(Geom_BSplineCurve)::DownCast(piece.curve))
    if (const std::optional<double> foot = ParameterOnSpline(*spline, point)) return *foot;
  if (Precision::IsInfinite(piece.first) || Precision::IsInfinite(piece.last))  // a search would not end
    return *ParameterOn(piece.curve, point, RealLast());
  const GeomAPI_ProjectPointOnCurve foot(point, piece.curve);
  const double start = point.Distance(piece.curve->Value(piece.first)),
               end = point.Distance(piece.curve->Value(piece.last));
  // A bent curve can have its only foot far away on the other side.
  if (foot.NbPoints() && foot.LowerDistance() <= std::min(start, end)) return foot.LowerDistanceParameter();
  return end < start ? piece.last : piece.first;
}

Sheet::Sheet(const Handle(Geom_Surface) & surface) : _Surface(Untrimmed(surface)), _Adaptor(_Surface) {}

gp_Pnt2d Sheet::Near(gp_Pnt2d parameter, const gp_Pnt2d& hint) const {
  if (_Adaptor.IsUPeriodic()) parameter.SetX(parameter.X() + PeriodsTo(parameter.X(), hint.X(), _Adaptor.UPeriod()));
  if (_Adaptor.IsVPeriodic()) parameter.SetY(parameter.Y() + PeriodsTo(parameter.Y(), hint.Y(), _Adaptor.VPeriod()));
  return parameter;
}

// Where parallels to free forms hardly meet, they are asked for minutes where their border could run.
static void SpendForParallel(const Sheet& sheet, double work) {
  if (sheet.Type() != GeomAbs_OffsetSurface) return;
  EditEffort::Spend(work);
  EditEffort::RefuseWhenSpent();
}

// Other sheets of the edit may have sampled the same surface.
void Sheet::LookEverywhere(const gp_Pnt& point) const {
  constexpr size_t MOST = 16;
  SpendForParallel(*this, 1e-3);
  if (_Everywhere) return _Everywhere->Perform(point);
  const WorkTask task = WorkTask("LookEverywhere") << _Surface;
  if ((_Everywhere = std::static_pointer_cast<GeomAPI_ProjectPointOnSurf>(task.Kept())))
    return _Everywhere->Perform(point);
  _Everywhere = std::make_shared<GeomAPI_ProjectPointOnSurf>(point, _Surface);
  task.Keep(_Everywhere, MOST);
}

std::optional<gp_Pnt2d> FootOnSimple(const GeomAdaptor_Surface& surface, const gp_Pnt& point) {
  double u = 0, v = 0;
  switch (surface.GetType()) {
    case GeomAbs_Plane:
      ElSLib::Parameters(surface.Plane(), point, u, v);
      break;
    case GeomAbs_Cylinder:
      ElSLib::Parameters(surface.Cylinder(), point, u, v);
      break;
    case GeomAbs_Cone:
      ElSLib::Parameters(surface.Cone(), point, u, v);
      break;
    case GeomAbs_Sphere:
      ElSLib::Parameters(surface.Sphere(), point, u, v);
      break;
    case GeomAbs_Torus:
      ElSLib::Parameters(surface.Torus(), point, u, v);
      break;
    default:
      return {};
  }
  return gp_Pnt2d(u, v);
}

// A ring narrower than its tube runs through itself, as the arc of a screw's head does that has its centre just beyond
// the axis. Its two sides may lie so close that a point off both is nearer to the wrong one: that of the hint counts.
static gp_Pnt2d FootOnSide(const gp_Torus& torus, const gp_Pnt& point, const gp_Pnt2d& hint) {
  const gp_Ax3& frame = torus.Position();
  const gp_Vec from(frame.Location(), point);
  const int side = torus.MajorRadius() + torus.MinorRadius() * std::cos(hint.Y()) < 0 ? -1 : 1;
  const double x = side * from.Dot(frame.XDirection()), y = side * from.Dot(frame.YDirection());
  return {std::atan2(y, x), std::atan2(from.Dot(frame.Direction()), side * std::hypot(x, y) - torus.MajorRadius())};
}

Sheet::Foot Sheet::FootOf(const gp_Pnt& point, const gp_Pnt2d& hint) const {
  double u = 0, v = 0;
  const bool hasSides = Type() == GeomAbs_Torus && _Adaptor.Torus().MajorRadius() < _Adaptor.Torus().MinorRadius();
  if (hasSides && hint.Distance({}) > 0) {  // without one, the nearest place is meant
    FootOnSide(_Adaptor.Torus(), point, hint).Coord(u, v);
  } else if (const std::optional<gp_Pnt2d> simple = FootOnSimple(_Adaptor, point)) {
    simple->Coord(u, v);
  } else {
    if (auto found = SearchInside(point, hint)) return *found;
    LookEverywhere(point);
    if (!_Everywhere->NbPoints()) throw KernelFailure("A point has no nearest place on a surface.");
    _Everywhere->LowerDistanceParameters(u, v);
  }
  Foot foot;
  gp_Vec du, dv;
  foot.parameter = Near({u, v}, hint);
  _Surface->D1(u, v, foot.point, du, dv);
  if (Type() == GeomAbs_Sphere) {  // its parameters tell no normal beside a pole
    const gp_Ax3 frame = _Adaptor.Sphere().Position();
    foot.normal = gp_Dir(gp_Vec(frame.Location(), foot.point) * (frame.Direct() ? 1 : -1));
  } else {
    foot.normal = NormalOf(du, dv, gp_Vec(foot.point, point));
  }
  foot.distance = gp_Vec(foot.point, point).Dot(foot.normal);
  return foot;
}

static Sheet::Foot FootAt(const Geom_Surface& surface, const gp_Pnt& point, const gp_Pnt2d& at) {
  Sheet::Foot foot;
  gp_Vec u, v;
  foot.parameter = at;
  surface.D1(at.X(), at.Y(), foot.point, u, v);
  foot.normal = NormalOf(u, v, gp_Vec(foot.point, point));
  foot.distance = gp_Vec(foot.point, point).Dot(foot.normal);
  return foot;
}

// Newton's steps, shortened while they lead away from the point. A point in the centre of a bend is as far from all of
// it: then the search may end where it stands.
std::optional<Sheet::Foot> Sheet::Search(const gp_Pnt& point, gp_Pnt2d from) const try {
  gp_Pnt on;
  gp_Vec u, v, uu, vv, uv;
  constexpr int LAST = 20;
  constexpr double ASTRAY = 1e4;  // times the surface's size: from there a parallel to a free form may never answer
  const double farU = ASTRAY * (_Adaptor.LastUParameter() - _Adaptor.FirstUParameter()),
               farV = ASTRAY * (_Adaptor.LastVParameter() - _Adaptor.FirstVParameter());
  SpendForParallel(*this, 5e-5);
  _Surface->D2(from.X(), from.Y(), on, u, v, uu, vv, uv);
  for (int step = 0; step <= LAST; step++) {
    const gp_Vec away(point, on);
    const double fu = away.Dot(u), fv = away.Dot(v);
    double a = u.Dot(u) + away.Dot(uu), b = u.Dot(v) + away.Dot(uv), c = v.Dot(v) + away.Dot(vv);
    if (a <= 0 || a * c - b * b <= 1e-12 * a * std::abs(c)) a = u.Dot(u), b = u.Dot(v), c = v.Dot(v);  // not near yet
    const double determinant = a * c - b * b;
    if (determinant < 1e-30) return {};
    double du = (b * fv - c * fu) / determinant, dv = (b * fu - a * fv) / determinant;
    if (!(std::abs(du) < farU && std::abs(dv) < farV)) return {};
    const bool isThere = (u * du + v * dv).Magnitude() <= (step == LAST ? 1e-6 : 1e-11);
    if (isThere) return FootAt(*_Surface, point, {from.X() + du, from.Y() + dv});
    const double farthest = away.SquareMagnitude() * (1 + 1e-12) + 1e-22;
    for (int half = 0;; half++, du /= 2, dv /= 2) {
      _Surface->D2(from.X() + du, from.Y() + dv, on, u, v, uu, vv, uv);
      if (half == 8 || on.SquareDistance(point) <= farthest) break;
    }
    from.SetCoord(from.X() + du, from.Y() + dv);
  }
  return {};
} catch (const Standard_Failure& failure) {  // a parallel to a free form may have no normal there
  Heed(failure);
  return {};
}

// How far parameters lie beyond the ends of a surface that is not closed.
gp_Pnt2d Sheet::Beyond(const gp_Pnt2d& at) const {
  const auto beyond = [](double value, double first, double last) {
    return value < first ? value - first : value > last ? value - last : 0;
  };
  return {_Adaptor.IsUPeriodic() ? 0 : beyond(at.X(), _Adaptor.FirstUParameter(), _Adaptor.LastUParameter()),
          _Adaptor.IsVPeriodic() ? 0 : beyond(at.Y(), _Adaptor.FirstVParameter(), _Adaptor.LastVParameter())};
}

// A surface may turn back soon after its end, so that a point has a second foot there. The one on this side counts.
std::optional<Sheet::Foot> Sheet::SearchInside(const gp_Pnt& point, const gp_Pnt2d& from) const {
  constexpr double JUST_BEYOND = 1e-3, SAME = 1e-6;
  const std::optional<Foot> found = Search(point, from);
  if (!found) return {};
  const gp_Pnt2d beyond = Beyond(found->parameter);
  const double way = beyond.Distance({});
  if (way < JUST_BEYOND) return found;
  const auto other = Search(point, found->parameter.XY() - 2 * beyond.XY());
  const bool isBetter = other && Beyond(other->parameter).Distance({}) < way / 2 &&
                        std::abs(other->distance) < std::abs(found->distance) + SAME;
  return isBetter ? other : found;
}

Sheet::Foot Sheet::FootNear(const gp_Pnt& point, const gp_Pnt2d& hint) const {
  if (_Adaptor.GetType() < GeomAbs_BezierSurface) return FootOf(point, hint);
  if (auto found = Search(point, hint)) return *found;
  return FootAt(*_Surface, point, hint);
}

std::optional<CurvePiece> PieceOf(const Handle(Geom_Curve) & curve, const gp_Pnt& from, const gp_Pnt& over,
                                  const gp_Pnt& to) {
  Handle(Geom_Curve) basis = curve;
  while (auto trimmed = Handle(Geom_TrimmedCurve)::DownCast(basis)) basis = trimmed->BasisCurve();
  const auto parameterOf = [](const Handle(Geom_Curve) & on, const gp_Pnt& point) -> std::optional<double> {
    if (auto line = Handle(Geom_Line)::DownCast(on)) return ElCLib::Parameter(line->Lin(), point);
    if (auto circle = Handle(Geom_Circle)::DownCast(on)) return ElCLib::Parameter(circle->Circ(), point);
    GeomAPI_ProjectPointOnCurve foot(point, on);
    if (foot.NbPoints() && foot.LowerDistance() < 1e-6) return foot.LowerDistanceParameter();
    for (double end : {on->FirstParameter(), on->LastParameter()})
      if (std::abs(end) < 1e99 && on->Value(end).Distance(point) < 1e-6) return end;
    return {};
  };
  auto first = parameterOf(basis, from), middle = parameterOf(basis, over), last = parameterOf(basis, to);
  if (!first || !middle || !last) return {};
  // The mouth of a hole in a shaft is one closed spline, which may begin on the way.
  const bool isOutside = (*middle - *first) * (*last - *middle) < 0;
  if (isOutside) basis = GoingRound(basis);
  if (basis->IsPeriodic()) {
    const double period = basis->Period();
    const auto after = [&](double value, double start) {
      return value - period * std::floor((value - start) / period + 1e-12);
    };
    if (after(*middle, *first) > after(*last, *first)) {  // the other way round
      first = basis->ReversedParameter(*first), last = basis->ReversedParameter(*last);
      basis = basis->Reversed();
    }
    last = after(*last, *first);
    const double shift = after(*first, basis->FirstParameter()) - *first;
    return CurvePiece{PartOf(basis, *first + shift, *last + shift), *first + shift, *last + shift};
  }
  if (*last < *first) {
    const Handle(Geom_Curve) forward = basis;
    basis = forward->Reversed();
    first = forward->ReversedParameter(*first), last = forward->ReversedParameter(*last);
  }
  return CurvePiece{basis, *first, *last};
}

CurvePiece CurveThrough(const std::function<gp_Pnt(double)>& at, double within) {
  std::vector<gp_Pnt> points;
  for (int i = 0; i <= 8; i++) points.push_back(at(i / 8.));
  const gp_Vec chord(points.front(), points.back());
  if (chord.Magnitude() > 1e-9)
    if (const auto line = Simple(points, gp_Lin(points.front(), chord)))
      return {new Geom_Line(*line), 0, chord.Magnitude()};
  if (auto arc = ArcThrough(points)) return *arc;
  return SplineThrough(at, within);
}

namespace {

// Finds the parameters on a surface of places on a curve.
class ImageSampler {
 public:
  // The hint lies near the image of the curve's middle.
  ImageSampler(const Sheet& sheet, const CurvePiece& piece, const gp_Pnt2d& hint)
      : _Sheet(sheet),
        _Piece(piece),
        _Hint(hint),
        _HasPole(sheet.Type() == GeomAbs_Sphere || sheet.Type() == GeomAbs_Cone) {
    if (sheet.Type() != GeomAbs_BezierSurface && sheet.Type() != GeomAbs_BSplineSurface) return;
    double u1, u2, v1, v2;
    sheet.Surface()->Bounds(u1, u2, v1, v2);
    _LeastU = LengthTolerance / 2 / (u2 - u1), _LeastV = LengthTolerance / 2 / (v2 - v1);
  }

  std::vector<double> Evenly(int count) const {
    const double length = _Piece.last - _Piece.first;
    std::vector<double> at(count);
    for (int i = 0; i < count; i++) at[i] = i + 1 == count ? _Piece.last : _Piece.first + length * i / (count - 1);
    return at;
  }

  // From the middle outwards, so that the parameters run on over the period.
  std::vector<gp_Pnt2d> Follow(const std::vector<double>& at) const {
    const int count = int(at.size()), middle = count / 2;
    std::vector<gp_Pnt2d> image(count);
    const auto place = [&](int i, const gp_Pnt2d& near) {
      image[i] = _Sheet.FootOf(_Piece.curve->Value(at[i]), near).parameter;
    };
    place(middle, _Hint);
    for (int i = middle + 1; i < count; i++) place(i, image[i - 1]);
    for (int i = middle - 1; i >= 0; i--) place(i, image[i + 1]);
    // Run straight into a pole.
    for (auto [end, next, second] : {std::array{0, 1, 2}, std::array{count - 1, count - 2, count - 3}}) {
      const auto [u, v] = DerivativesAt(image[end]);
      const double share = (at[end] - at[next]) / (at[next] - at[second]);
      if (u.Magnitude() < std::max(AtPole(), _LeastU))
        image[end].SetX(image[next].X() + share * (image[next].X() - image[second].X()));
      if (v.Magnitude() < std::max(1e-5, _LeastV))
        image[end].SetY(image[next].Y() + share * (image[next].Y() - image[second].Y()));
    }
    return image;
  }

  // Whether an image misses the curve there. The curve itself may lie a little beside the surface.
  bool Strays(const gp_Pnt2d& image, double at) const {
    const gp_Pnt point = _Piece.curve->Value(at);
    const double off = _Sheet.Surface()->Value(image.X(), image.Y()).Distance(point);
    return off > SPLINE && off > SPLINE + std::abs(_Sheet.FootNear(point, image).distance) &&
           !(_HasPole && DerivativesAt(image).first.Magnitude() < AtPole());
  }

 private:
  // Around a pole the surface's parameters say nothing.
  double AtPole() const { return _HasPole ? BESIDE_POLE : 1e-5; }
  std::pair<gp_Vec, gp_Vec> DerivativesAt(const gp_Pnt2d& at) const {
    gp_Pnt point;
    std::pair<gp_Vec, gp_Vec> derivatives;
    _Sheet.Surface()->D1(at.X(), at.Y(), point, derivatives.first, derivatives.second);
    return derivatives;
  }

  const Sheet& _Sheet;
  const CurvePiece& _Piece;
  const gp_Pnt2d _Hint;
  const bool _HasPole;
  double _LeastU = 0, _LeastV = 0;  // free forms that are no wider than this there come to a tip, if not exactly
};

// A line with the curve's parameters; null when the evenly spread places lie on none.
Handle(Geom2d_Curve) LineThrough(const std::vector<gp_Pnt2d>& image, const CurvePiece& piece) {
  const gp_Vec2d run(image.front(), image.back());
  const double steps = double(image.size() - 1);
  for (size_t i = 1; i + 1 < image.size(); i++)
    if (image[i].Distance(image.front().Translated(run * (double(i) / steps))) >= 1e-9 * (1 + run.Magnitude()))
      return {};
  if (run.Magnitude() <= 1e-12) return {};
  if (std::abs(run.Magnitude() / (piece.last - piece.first) - 1) < 1e-9)
    return new Geom2d_Line(image.front().Translated(gp_Vec2d(gp_Dir2d(run)) * -piece.first), gp_Dir2d(run));
  TColgp_Array1OfPnt2d poles(1, 2);
  poles(1) = image.front(), poles(2) = image.back();
  TColStd_Array1OfReal knots(1, 2);
  knots(1) = piece.first, knots(2) = piece.last;
  TColStd_Array1OfInteger multiplicities(1, 2);
  multiplicities.Init(2);
  return new Geom2d_BSplineCurve(poles, knots, multiplicities, 1);
}

Handle(Geom2d_BSplineCurve) CurveThroughImage(const std::vector<gp_Pnt2d>& image, const std::vector<double>& at) {
  const int count = int(image.size());
  Handle(TColgp_HArray1OfPnt2d) points = new TColgp_HArray1OfPnt2d(1, count);
  Handle(TColStd_HArray1OfReal) parameters = new TColStd_HArray1OfReal(1, count);
  for (int i = 0; i < count; i++) points->SetValue(i + 1, image[i]), parameters->SetValue(i + 1, at[i]);
  Geom2dAPI_Interpolate interpolation(points, parameters, false, 1e-12);
  interpolation.Perform();
  if (!interpolation.IsDone()) throw KernelFailure("An edge has no image on its face.");
  return interpolation.Curve();
}

}  // namespace

Handle(Geom2d_Curve) ImageOn(const Sheet& sheet, const CurvePiece& piece, const gp_Pnt2d& hint) {
  const ImageSampler sampler(sheet, piece, hint);
  const std::vector<gp_Pnt2d> few = sampler.Follow(sampler.Evenly(9));
  if (const Handle(Geom2d_Curve) line = LineThrough(few, piece); !line.IsNull()) return line;
  // Beside a pole the image turns sharply: points are added only where it strays. At a kink it always does.
  constexpr double Kink = 1e-5;  // of its length
  std::vector<double> at = sampler.Evenly(33);
  const double nearest = Kink * (at.back() - at.front());
  while (true) {
    const Handle(Geom2d_BSplineCurve) curve = CurveThroughImage(sampler.Follow(at), at);
    std::vector<double> next = {at.front()};
    for (size_t i = 1; i < at.size(); i++) {
      const double middle = (at[i - 1] + at[i]) / 2;
      if (middle - at[i - 1] > nearest && sampler.Strays(curve->Value(middle), middle)) next.push_back(middle);
      next.push_back(at[i]);
    }
    if (next.size() == at.size() || next.size() > SPLINE_POINTS) return Handle(Geom2d_Curve)(curve);
    at = next;
  }
}

void AddImage(const TopoDS_Edge& edge, const Handle(Geom2d_Curve) & image, const Handle(Geom_Surface) & surface,
              const TopLoc_Location& location) {
  const TopoDS_Edge forward = TopoDS::Edge(edge.Oriented(TopAbs_FORWARD));
  double first = 0, last = 0;
  Handle(Geom2d_Curve) other;  // beyond the seam; a plane has none, though the kernel would make an image there
  if (GeomAdaptor_Surface(surface).GetType() != GeomAbs_Plane)
    other = BRep_Tool::CurveOnSurface(forward, surface, location, first, last);
  const double tolerance = BRep_Tool::Tolerance(edge);
  if (other.IsNull() || other->Value(first).Distance(image->Value(first)) < 1e-6)
    BRep_Builder().UpdateEdge(forward, image, surface, location, tolerance);
  else if (edge.Orientation() == TopAbs_FORWARD)
    BRep_Builder().UpdateEdge(forward, image, other, surface, location, tolerance);
  else
    BRep_Builder().UpdateEdge(forward, other, image, surface, location, tolerance);
}

CurvePiece StraightPiece(const gp_Pnt& from, const gp_Pnt& to) {
  return {new Geom_Line(from, gp_Dir(gp_Vec(from, to))), 0, from.Distance(to)};
}

// The line in which a cylinder touches a plane.
static std::optional<CurvePiece> TouchingLine(const Sheet& flat, const Sheet& round) {
  if (flat.Type() != GeomAbs_Plane || round.Type() != GeomAbs_Cylinder) return {};
  const gp_Pln plane = flat.Adaptor().Plane();
  const gp_Cylinder cylinder = round.Adaptor().Cylinder();
  constexpr double Parallel = 1e-9;
  const gp_Dir normal = plane.Axis().Direction(), along = cylinder.Axis().Direction();
  const double away = gp_Vec(cylinder.Location(), plane.Location()).Dot(normal);
  if (std::abs(normal.Dot(along)) > Parallel || std::abs(std::abs(away) - cylinder.Radius()) > Precision::Confusion())
    return {};
  return CurvePiece{new Geom_Line(cylinder.Location().Translated(gp_Vec(normal) * away), along)};
}

std::optional<gp_Pnt> MeetingPoint(const gp_Pnt& from, std::vector<SheetNear> sheets,
                                   std::vector<const CurvePiece*> curves, double within) try {
  // Surfaces that touch say little about where along each other they do.
  std::vector<CurvePiece> touching;
  std::vector<const Sheet*> covered;
  touching.reserve(sheets.size() * sheets.size());
  for (const SheetNear& flat : sheets)
    for (const SheetNear& round : sheets)
      if (auto line = TouchingLine(*flat.sheet, *round.sheet)) {
        curves.push_back(&touching.emplace_back(std::move(*line)));
        covered.insert(covered.end(), {flat.sheet, round.sheet});
      }
  if (!covered.empty())
    std::erase_if(sheets, [&](const SheetNear& near) { return std::ranges::count(covered, near.sheet) > 0; });
  gp_Pnt at = from;
  const int rows = int(sheets.size() + 2 * curves.size());
  Eigen::Matrix<double, Eigen::Dynamic, 3, 0, 24, 3> directions(rows, 3);
  Eigen::Matrix<double, Eigen::Dynamic, 1, 0, 24, 1> distances(rows);
  if (rows > 24) return {};
  std::vector<double> feet(curves.size());
  for (int step = 0; step < 50; step++) {
    int row = 0;
    const auto demand = [&](const gp_Dir& direction, double distance) {
      directions.row(row) << direction.X(), direction.Y(), direction.Z();
      distances(row++) = distance;
    };
    for (SheetNear& near : sheets) {
      // Looking everywhere is slow, and from then on the hints are good.
      const Sheet::Foot foot = step == 0 ? near.sheet->FootOf(at, near.hint) : near.sheet->FootNear(at, near.hint);
      near.hint = foot.parameter;
      demand(foot.normal, near.beside - foot.distance);
    }
    for (size_t i = 0; i < curves.size(); i++) {
      if (step == 0) feet[i] = NearestParameter(*curves[i], at);
      const std::optional<double> near = ParameterNear(*curves[i]->curve, at, feet[i]);
      feet[i] = near ? *near : NearestParameter(*curves[i], at);
      gp_Pnt on;
      gp_Vec tangent;
      curves[i]->curve->D1(feet[i], on, tangent);
      const gp_Ax2 across(on, tangent);
      demand(across.XDirection(), gp_Vec(at, on).Dot(across.XDirection()));
      demand(across.YDirection(), gp_Vec(at, on).Dot(across.YDirection()));
    }
    // Directions that nearly agree say nothing about the rest.
    const Eigen::Matrix3d squared = directions.transpose() * directions;
    const Eigen::SelfAdjointEigenSolver<Eigen::Matrix3d> solver(squared);
    const Eigen::Vector3d pull = directions.transpose() * distances;
    Eigen::Vector3d move = Eigen::Vector3d::Zero();
    for (int i = 0; i < 3; i++)
      if (solver.eigenvalues()(i) > 1e-8)
        move += solver.eigenvectors().col(i) * (solver.eigenvectors().col(i).dot(pull) / solver.eigenvalues()(i));
    at.Translate(gp_Vec(move.x(), move.y(), move.z()));
    // Beside a corner in which two surfaces touch, the last digits of their distances shift it by more than that.
    if (move.norm() > 1e-10 && distances.cwiseAbs().maxCoeff() > 1e-12) continue;
    if (distances.cwiseAbs().maxCoeff() > within) return {};
    return at;
  }
  return {};
} catch (const KernelFailure&) {  // the search has led to where a surface has no nearest place
  return {};
}

static double PositiveRadius(double radius) {
  if (radius < 1e-6) throw KernelFailure("A round face would shrink to nothing.");
  return radius;
}

// The radius of an arc that turns about an axis; its centre may lie beyond that, at a negative distance.
static double GrownTube(double radius, double centre, double growth) {
  const double grown = PositiveRadius(radius + growth);
  if (radius < centre && centre - grown < 1e-6) throw KernelFailure("A round face would run into itself.");
  PositiveRadius(centre + grown);
  return grown;
}

// Null for all but arcs that were turned about an axis in their own plane.
static Handle(Geom_Surface) GrownTurnedArc(const Handle(Geom_Surface) & old, double growth, const gp_Pnt2d& inUse) {
  const auto turned = Handle(Geom_SurfaceOfRevolution)::DownCast(old);
  const auto arc = turned.IsNull() ? nullptr : Handle(Geom_Circle)::DownCast(Untrimmed(turned->BasisCurve()));
  if (arc.IsNull()) return {};
  const gp_Vec along(turned->Axis().Direction()), across(arc->Axis().Direction());
  const gp_Vec centre(turned->Axis().Location(), arc->Location());
  if (std::abs(across * along) > Precision::Angular() || std::abs(across * centre) > EXACT) return {};
  gp_Pnt place;
  gp_Vec u, v;
  turned->D1(0, inUse.Y(), place, u, v);
  if (u.Magnitude() < EXACT) return {};
  const double outwards = u.Crossed(v) * gp_Vec(arc->Location(), place) > 0 ? growth : -growth;
  const double fromAxis = u.Crossed(along) * centre / u.Magnitude();
  const gp_Circ grown(arc->Position(), GrownTube(arc->Radius(), fromAxis, outwards));
  return new Geom_SurfaceOfRevolution(new Geom_Circle(grown), turned->Axis());
}

Handle(Geom_Surface) GrownSurface(const Handle(Geom_Surface) & old, double growth, const gp_Pnt2d& inUse) {
  const Handle(Geom_Surface) surface = Handle(Geom_Surface)::DownCast(old->Copy());
  if (growth == 0) return surface;
  const auto elementary = Handle(Geom_ElementarySurface)::DownCast(surface);
  if (elementary.IsNull()) {
    if (const auto offset = Handle(Geom_OffsetSurface)::DownCast(surface))
      return GrownSurface(offset->BasisSurface(), offset->Offset() + growth, inUse);
    if (const Handle(Geom_Surface) turned = GrownTurnedArc(surface, growth, inUse); !turned.IsNull()) return turned;
    // Also where the surface bends sharply: faces seldom do there.
    return new Geom_OffsetSurface(surface, growth, Standard_True);
  }
  const double outwards = elementary->Position().Direct() ? growth : -growth;
  if (auto plane = Handle(Geom_Plane)::DownCast(surface)) {
    plane->Translate(gp_Vec(plane->Axis().Direction()) * outwards);
  } else if (auto cylinder = Handle(Geom_CylindricalSurface)::DownCast(surface)) {
    cylinder->SetRadius(PositiveRadius(cylinder->Radius() + outwards));
  } else if (auto cone = Handle(Geom_ConicalSurface)::DownCast(surface)) {
    cone->Translate(gp_Vec(cone->Axis().Direction()) * (-outwards * std::sin(cone->SemiAngle())));
    const double radius = cone->RefRadius() + outwards * std::cos(cone->SemiAngle());
    if (radius < 0)  // beyond the tip: it is told from the tip on
      cone->Translate(gp_Vec(cone->Axis().Direction()) * (-radius / std::tan(cone->SemiAngle())));
    cone->SetRadius(std::max(radius, 0.));
  } else if (auto sphere = Handle(Geom_SphericalSurface)::DownCast(surface)) {
    sphere->SetRadius(PositiveRadius(sphere->Radius() + outwards));
  } else if (auto torus = Handle(Geom_ToroidalSurface)::DownCast(surface)) {
    const int side = torus->MajorRadius() + torus->MinorRadius() * std::cos(inUse.Y()) < 0 ? -1 : 1;
    const double radius = GrownTube(torus->MinorRadius(), side * torus->MajorRadius(), side * outwards);
    return new Geom_ToroidalSurface(torus->Position(), torus->MajorRadius(), radius);  // the setter knows only rings
  }
  return surface;
}

}  // namespace kernel
