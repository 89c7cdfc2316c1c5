/*
 * Lays cubic splines through points that a function yields, at the same parameters. SurfaceThrough
 * and MappedCurve share one course: hold the spline at the parameters from Division, test it
 * between them, halve the steps that are too coarse and start again. They end when the tests pass,
 * or with null when the knots become too many or the interpolation fails. ShiftedSurface first
 * tries that for the shifted surface, and otherwise adds a spline of the shift alone to the poles
 * of the old one.
 */
#include "MappedFormsKernel.h"

#include <BSplCLib.hxx>
#include <BSplSLib.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <TColStd_Array1OfInteger.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <TColgp_Array2OfPnt.hxx>

#include "KernelBasics.h"

inline namespace kernel {

namespace {

constexpr int Degree = 3;

// Where a spline is divided. It starts with even steps and becomes finer only where it has to.
class Division {
 public:
  // No step is longer than this part of the whole.
  Division(double from, double to, double longest) {
    // A longest of 0.1 gives 10 steps and 11 knots; 0 sets no such limit and starts with 2 steps.
    // `from` must lie below `to`, since knots have to rise.
    constexpr int Fewest = 2, Most = 64;
    const int steps = longest > 0 ? std::clamp(int(std::ceil(1 / longest)), Fewest, Most) : Fewest;
    for (int i = 0; i <= steps; i++) _Knots.push_back(from + (to - from) * i / steps);
  }

  // The knots with their multiplicities, and the parameters at which the spline is held.
  struct Steps {
    // With 3 knots the multiplicities are 4, 1 and 4, which makes 9 flat knots and 5 poles, and
    // one held parameter for each pole.
    explicit Steps(const std::vector<double>& at)
        : knots(1, int(at.size())),
          multiplicities(1, int(at.size())),
          flat(1, int(at.size()) + 2 * Degree),
          held(1, int(at.size()) + Degree - 1) {
      const int count = int(at.size());
      for (int i = 1; i <= count; i++) {
        knots(i) = at[i - 1];
        multiplicities(i) = i == 1 || i == count ? Degree + 1 : 1;
      }
      // Clamping repeats the end knots: of 9 entries for 3 knots, 1 to 4 take the first, 5 the
      // second and 6 to 9 the last.
      for (int i = 1; i <= flat.Length(); i++) flat(i) = knots(std::clamp(i - Degree, 1, count));
      // Means of three neighbouring flat knots: for knots 0, 0.5 and 1 the spline is held at 0,
      // 0.167, 0.5, 0.833 and 1.
      BSplCLib::BuildSchoenbergPoints(Degree, flat, held);
    }
    TColStd_Array1OfReal knots;
    TColStd_Array1OfInteger multiplicities;
    TColStd_Array1OfReal flat, held;
  };
  Steps GetSteps() const { return Steps(_Knots); }

  // Parameters at which to test how well it follows; as many in each step.
  std::vector<double> GetTests() const {
    std::vector<double> tests;
    for (std::size_t i = 1; i < _Knots.size(); i++)
      for (const double part : {0.2, 0.5, 0.8}) tests.push_back(_Knots[i - 1] + part * (_Knots[i] - _Knots[i - 1]));
    return tests;
  }
  // False when it would become too fine.
  bool Halve(const std::set<double>& around, std::size_t mostKnots) {
    // Tests in the same step yield the same middle, which the set keeps once: with knots 0, 0.5
    // and 1, the places 0.1 and 0.25 add just 0.25.
    std::set<double> finer(_Knots.begin(), _Knots.end());
    for (const double at : around) {
      const auto end = std::upper_bound(_Knots.begin(), _Knots.end(), at);
      if (end != _Knots.begin() && end != _Knots.end()) finer.insert((*std::prev(end) + *end) / 2);
    }
    _Knots.assign(finer.begin(), finer.end());
    return _Knots.size() <= mostKnots;
  }

 private:
  std::vector<double> _Knots;
};

}  // namespace

Handle(Geom_Surface) MappedSurface(const Handle(Geom_Surface) & surface, const SpaceMap& map, double tolerance,
                                   const double (&box)[4], double longest, int mostKnots) {
  return SurfaceThrough([&](double u, double v) { return map(surface->Value(u, v)); }, tolerance, box, longest,
                        mostKnots);
}

Handle(Geom_Surface) SurfaceThrough(const std::function<gp_Pnt(double u, double v)>& at, double tolerance,
                                    const double (&box)[4], double longest, int mostKnots) {
  Division alongU(box[0], box[1], longest), alongV(box[2], box[3], longest);
  for (;;) {
    const Division::Steps u = alongU.GetSteps(), v = alongV.GetSteps();
    TColgp_Array2OfPnt poles(1, u.held.Length(), 1, v.held.Length());
    for (int i = 1; i <= u.held.Length(); i++)
      for (int j = 1; j <= v.held.Length(); j++) poles(i, j) = at(u.held(i), v.held(j));
    int problem = 0;
    // Reads the points from `poles` and leaves the poles of the spline in their place.
    BSplSLib::Interpolate(Degree, Degree, u.flat, v.flat, u.held, v.held, poles, problem);
    if (problem) return nullptr;
    Handle(Geom_Surface) moved =
        new Geom_BSplineSurface(poles, u.knots, v.knots, u.multiplicities, v.multiplicities, Degree, Degree);
    // On the lines on which it is held one way, only the steps of the other way can be too coarse.
    std::set<double> coarseU, coarseV;
    // Half the tolerance, because a test on a held line sees the error of one way alone, and
    // between the lines the errors of both ways can add up.
    const auto leaves = [&](double i, double j) { return moved->Value(i, j).Distance(at(i, j)) > tolerance / 2; };
    for (const double i : alongU.GetTests())
      if (std::ranges::any_of(v.held, [&](double j) { return leaves(i, j); })) coarseU.insert(i);
    for (const double j : alongV.GetTests())
      if (std::ranges::any_of(u.held, [&](double i) { return leaves(i, j); })) coarseV.insert(j);
    if (coarseU.empty() && coarseV.empty()) return moved;
    if (!alongU.Halve(coarseU, mostKnots) || !alongV.Halve(coarseV, mostKnots)) return nullptr;
  }
}

// Gives a spline the degree and the knots of another one, beside its own.
static void TakeFormOf(const Geom_BSplineSurface& other, Geom_BSplineSurface& spline) {
  const double same = Precision::PConfusion();
  spline.IncreaseDegree(std::max(spline.UDegree(), other.UDegree()), std::max(spline.VDegree(), other.VDegree()));
  const auto fill = [](const TColStd_Array1OfInteger& multiplicities, int more) {
    // Raising the degree raises the multiplicity of a knot as much, so those of the other spline
    // must follow: a single knot of degree 3 counts three times at degree 5.
    TColStd_Array1OfInteger raised = multiplicities;
    for (int& each : raised) each += more;
    return raised;
  };
  // The last argument brings a knot up to the given multiplicity instead of adding to it, so that
  // knots which both splines have do not pile up.
  spline.InsertUKnots(other.UKnots(), fill(other.UMultiplicities(), spline.UDegree() - other.UDegree()), same, false);
  spline.InsertVKnots(other.VKnots(), fill(other.VMultiplicities(), spline.VDegree() - other.VDegree()), same, false);
}

Handle(Geom_Surface)
    ShiftedSurface(const Handle(Geom_Surface) & surface, const std::function<gp_Vec(double u, double v)>& shift,
                   double tolerance, const double (&box)[4], int mostKnots) {
  const auto at = [&](double u, double v) { return surface->Value(u, v).Translated(shift(u, v)); };
  if (const Handle(Geom_Surface) smooth = SurfaceThrough(at, tolerance, box, 0, mostKnots); !smooth.IsNull())
    return smooth;
  const auto old = Handle(Geom_BSplineSurface)::DownCast(surface);
  // Adding poles adds two splines point by point only when they share degrees and knots and have
  // no weights, so a rational surface cannot go this way.
  if (old.IsNull() || old->IsURational() || old->IsVRational() || old->IsUPeriodic() || old->IsVPeriodic()) return {};
  const auto way = Handle(Geom_BSplineSurface)::DownCast(
      SurfaceThrough([&](double u, double v) { return gp_Pnt(shift(u, v).XYZ()); }, tolerance, box, 0, mostKnots));
  if (way.IsNull()) return {};
  const auto next = Handle(Geom_BSplineSurface)::DownCast(old->Copy());
  // Cut to the box, so that both splines cover the same range before their knots are joined.
  next->Segment(box[0], box[1], box[2], box[3]);
  // First `next` gains the knots of `way`, then `way` takes all that `next` has by now, after
  // which their poles match one to one.
  TakeFormOf(*way, *next);
  TakeFormOf(*next, *way);
  if (next->NbUPoles() != way->NbUPoles() || next->NbVPoles() != way->NbVPoles()) return {};
  for (int i = 1; i <= next->NbUPoles(); i++)
    for (int j = 1; j <= next->NbVPoles(); j++)
      next->SetPole(i, j, next->Pole(i, j).Translated(gp_Vec(way->Pole(i, j).XYZ())));
  return Handle(Geom_Surface)(next);
}

Handle(Geom_Curve) MappedCurve(const Handle(Geom_Curve) & curve, const SpaceMap& map, double tolerance, double from,
                               double to, double longest) {
  constexpr int MostKnots = 400;
  for (Division along(from, to, longest);;) {
    const Division::Steps t = along.GetSteps();
    TColgp_Array1OfPnt poles(1, t.held.Length());
    TColStd_Array1OfInteger contacts(1, t.held.Length());
    // 0 asks for the point itself at a parameter, not for a derivative.
    contacts.Init(0);
    for (int i = 1; i <= t.held.Length(); i++) poles(i) = map(curve->Value(t.held(i)));
    int problem = 0;
    BSplCLib::Interpolate(Degree, t.flat, t.held, contacts, poles, problem);
    if (problem) return nullptr;
    Handle(Geom_Curve) moved = new Geom_BSplineCurve(poles, t.knots, t.multiplicities, Degree);
    std::set<double> coarse;
    // A curve has no second way whose error could add to this one, so the whole tolerance may be
    // used.
    for (const double i : along.GetTests())
      if (moved->Value(i).Distance(map(curve->Value(i))) > tolerance) coarse.insert(i);
    if (coarse.empty()) return moved;
    if (!along.Halve(coarse, MostKnots)) return nullptr;
  }
}

}  // namespace kernel
