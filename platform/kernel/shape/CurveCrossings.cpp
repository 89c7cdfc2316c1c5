// Where curves pierce surfaces.

#include <Adaptor3d_TopolTool.hxx>
#include <BndLib_Add3dCurve.hxx>
#include <BndLib_AddSurface.hxx>
#include <ElCLib.hxx>
#include <GeomAPI_IntCS.hxx>
#include <GeomAPI_ProjectPointOnSurf.hxx>
#include <GeomAdaptor_Curve.hxx>
#include <GeomAdaptor_Surface.hxx>
#include <Geom_BoundedCurve.hxx>
#include <Geom_ElementarySurface.hxx>
#include <IntCurveSurface_HInter.hxx>
#include <IntCurveSurface_TheHCurveTool.hxx>
#include <IntCurveSurface_ThePolygonOfHInter.hxx>
#include <IntCurveSurface_ThePolyhedronOfHInter.hxx>

#include "CountedSurface.h"
#include "CrossingKernel.h"
#include "EditEffort.h"
#include "KernelBasics.h"
#include "WorkCosts.h"
#include "WorkTask.h"

inline namespace kernel {

namespace {

constexpr double Exactly = 1e-7;
constexpr double Deflection = 0.1;  // of the samples, as the kernel takes them
constexpr int FewestSamples = 10;

void AddUnlessKnown(double place, std::vector<double>& places, double near = Precision::PConfusion()) {
  if (std::ranges::none_of(places, [&](double known) { return std::abs(known - place) < near; }))
    places.push_back(place);
}

// A stretch of a curve that bends evenly.
struct EvenStretch {
  EvenStretch(const Handle(Geom_Curve) & curve, double from, double to) : form(new GeomAdaptor_Curve(curve, from, to)) {
    BndLib_Add3dCurve::Add(*form, from, to, Exactly, box);
  }
  IntCurveSurface_ThePolygonOfHInter Samples() const {
    constexpr int OfConics = 32;
    if (form->GetType() != GeomAbs_BSplineCurve) return {form, OfConics};
    Handle(TColStd_HArray1OfReal) places;
    IntCurveSurface_TheHCurveTool::SamplePars(form, form->FirstParameter(), form->LastParameter(), Deflection,
                                              FewestSamples, places);
    return {form, places->Array1()};
  }
  Handle(GeomAdaptor_Curve) form;
  Bnd_Box box;
};

// Of an endless line, what is near a surface.
std::vector<EvenStretch> StretchesOf(const Handle(Geom_Curve) & curve, const Bnd_Box& surface) {
  const GeomAdaptor_Curve form(curve);
  if (form.GetType() == GeomAbs_Line) {
    const gp_Pnt low = surface.CornerMin(), high = surface.CornerMax();
    const double middle = ElCLib::Parameter(form.Line(), gp_Pnt((low.XYZ() + high.XYZ()) / 2));
    return {{curve, middle - low.Distance(high), middle + low.Distance(high)}};
  }
  TColStd_Array1OfReal ends(1, form.NbIntervals(GeomAbs_C2) + 1);
  form.Intervals(ends, GeomAbs_C2);
  std::vector<EvenStretch> stretches;
  for (int i = 1; i < ends.Length(); i++) stretches.emplace_back(curve, ends(i), ends(i + 1));
  return stretches;
}

// A piece of a spline surface that bends evenly. The kernel would sample it anew for each curve, which takes most of
// the time.
class EvenPiece {
 public:
  EvenPiece(const Handle(Geom_Surface) & surface, double u1, double u2, double v1, double v2)
      : _Form(new CountedSurface(surface, u1, u2, v1, v2)) {
    BndLib_AddSurface::Add(*_Form, u1, u2, v1, v2, Exactly, _Box);
  }
  const Bnd_Box& Box() const { return _Box; }
  void AddCrossings(const EvenStretch& stretch, std::vector<double>& places) {
    if (stretch.box.IsOut(_Box)) return;
    constexpr double ToSample = 1e-3, PerPair = 1e-4;
    EditEffort::Spend(PerPair + (_Samples ? 0 : ToSample));
    if (!_Samples) Sample();
    IntCurveSurface_HInter search;
    search.Perform(stretch.form, stretch.Samples(), _Form, *_Samples);
    for (int i = 1; search.IsDone() && i <= search.NbPoints(); i++) AddUnlessKnown(search.Point(i).W(), places);
  }

 private:
  void Sample() {
    const Handle(Adaptor3d_TopolTool) tool = new Adaptor3d_TopolTool(_Form);
    tool->SamplePnts(Deflection, FewestSamples, FewestSamples);
    TColStd_Array1OfReal us(1, tool->NbSamplesU()), vs(1, tool->NbSamplesV());
    tool->UParameters(us);
    tool->VParameters(vs);
    _Samples = std::make_unique<IntCurveSurface_ThePolyhedronOfHInter>(_Form, us, vs);
  }

  Handle(GeomAdaptor_Surface) _Form;
  Bnd_Box _Box;
  std::unique_ptr<IntCurveSurface_ThePolyhedronOfHInter> _Samples;
};

using EvenPieces = std::vector<EvenPiece>;

std::shared_ptr<EvenPieces> PiecesOf(const Handle(Geom_Surface) & surface) {
  constexpr size_t Most = 50;
  const WorkTask task = WorkTask("EvenPieces") << Handle(Standard_Transient)(surface);
  if (const auto known = std::static_pointer_cast<EvenPieces>(task.Kept())) return known;
  const GeomAdaptor_Surface form(surface);
  TColStd_Array1OfReal us(1, form.NbUIntervals(GeomAbs_C2) + 1), vs(1, form.NbVIntervals(GeomAbs_C2) + 1);
  form.UIntervals(us, GeomAbs_C2);
  form.VIntervals(vs, GeomAbs_C2);
  const auto pieces = std::make_shared<EvenPieces>();
  for (int u = 1; u < us.Length(); u++)
    for (int v = 1; v < vs.Length(); v++) pieces->emplace_back(surface, us(u), us(u + 1), vs(v), vs(v + 1));
  task.Keep(pieces, Most);
  return pieces;
}

// A line beside a free form that leans by a hair from an axis, 1e-29 and the like: the kernel looks for it where it
// would get there in the end, and takes ten seconds.
bool PassesBeside(const Handle(Geom_Curve) & curve, const Handle(Geom_Surface) & surface) {
  const GeomAdaptor_Curve line(curve);
  const GeomAdaptor_Surface form(surface);
  if (line.GetType() != GeomAbs_Line || form.GetType() != GeomAbs_BSplineSurface) return false;
  Bnd_Box box;  // between its ends: else the kernel takes the poles, which may lie far out
  BndLib_AddSurface::Add(form, form.FirstUParameter(), form.LastUParameter(), form.FirstVParameter(),
                         form.LastVParameter(), Exactly, box);
  return box.IsOut(line.Line());
}

// How far a point lies over a simple surface; a torus that gets through its own axis has two sheets.
using Height = std::function<double(const gp_Pnt&)>;

std::vector<Height> HeightsOver(const GeomAdaptor_Surface& surface) {
  const auto from = [](const gp_Ax1& axis, const gp_Pnt& point) {
    const gp_Vec way(axis.Location(), point);
    const double along = way * gp_Vec(axis.Direction());
    return std::pair(along, std::sqrt(std::max(0., way.SquareMagnitude() - along * along)));
  };
  switch (surface.GetType()) {
    case GeomAbs_Plane:
      return {[=, axis = surface.Plane().Axis()](const gp_Pnt& point) { return from(axis, point).first; }};
    case GeomAbs_Cylinder:
      return {[=, tube = surface.Cylinder()](const gp_Pnt& point) {
        return from(tube.Axis(), point).second - tube.Radius();
      }};
    case GeomAbs_Sphere:
      return {
          [ball = surface.Sphere()](const gp_Pnt& point) { return point.Distance(ball.Location()) - ball.Radius(); }};
    case GeomAbs_Torus: {
      std::vector<Height> heights;
      const gp_Torus torus = surface.Torus();
      for (const int sheet : {1, -1})
        if (sheet > 0 || torus.MinorRadius() >= torus.MajorRadius())
          heights.push_back([=](const gp_Pnt& point) {
            const auto [along, off] = from(torus.Axis(), point);
            return std::hypot(sheet * off - torus.MajorRadius(), along) - torus.MinorRadius();
          });
      return heights;
    }
    default:
      return {};
  }
}

// Where a stretch of a curve gets through a surface, or touches it. The kernel takes milliseconds for each place, and
// hundreds where a torus gets through its own axis.
void AddPlaces(const GeomAdaptor_Curve& curve, double from, double to, int steps, const Height& heightOver,
               std::vector<double>& places) {
  const auto heightAt = [&](double t) { return heightOver(curve.Value(t)); };
  const double step = (to - from) / steps;
  std::vector<double> heights;
  for (int i = 0; i <= steps; i++) heights.push_back(heightAt(from + i * step));
  if (std::ranges::all_of(heights, [](double height) { return std::abs(height) < Exactly; })) return;  // it runs on it
  const auto addBetween = [&](double low, double high) {
    const bool rises = heightAt(low) < 0;
    while (high - low > Precision::PConfusion() / 10)
      ((heightAt((low + high) / 2) < 0) == rises ? low : high) = (low + high) / 2;
    AddUnlessKnown((low + high) / 2, places);
  };
  const auto changesSide = [&](int i) { return (heights[i] < 0) != (heights[i + 1] < 0); };
  for (int i = 0; i < steps; i++) {
    if (changesSide(i)) addBetween(from + i * step, from + (i + 1) * step);
    if (i == 0 || changesSide(i) || changesSide(i - 1) || std::abs(heights[i]) > std::abs(heights[i - 1]) ||
        std::abs(heights[i]) > std::abs(heights[i + 1]))
      continue;
    const double side = heights[i] < 0 ? -1 : 1;  // it may touch here, or get through and back
    double low = from + (i - 1) * step, high = low + 2 * step;
    while (high - low > Exactly / 10) {
      const double third = (high - low) / 3;
      if (side * heightAt(low + third) < side * heightAt(high - third))
        high -= third;
      else
        low += third;
    }
    const double nearest = (low + high) / 2, height = side * heightAt(nearest);
    if (height < -Exactly)
      addBetween(from + (i - 1) * step, nearest), addBetween(nearest, from + (i + 1) * step);
    else if (height < Exactly)
      AddUnlessKnown(nearest, places, Exactly);
  }
}

void AddPlacesOfSpline(const GeomAdaptor_Curve& spline, const Height& heightOver, std::vector<double>& places) {
  constexpr int Steps = 16;
  TColStd_Array1OfReal ends(1, spline.NbIntervals(GeomAbs_C2) + 1);
  spline.Intervals(ends, GeomAbs_C2);
  for (int i = 1; i < ends.Length(); i++) {
    const double step = (ends(i + 1) - ends(i)) / Steps;  // it may touch at a knot
    AddPlaces(spline, std::max(ends(i) - step, ends.First()), ends(i + 1), Steps + 1, heightOver, places);
  }
}

// In the first turn of a circle or an ellipse.
void AddPlacesOfConic(const GeomAdaptor_Curve& conic, const Height& heightOver, std::vector<double>& places) {
  constexpr int Steps = 64;
  constexpr double Turn = 2 * M_PI, Step = Turn / Steps;
  const double first = conic.FirstParameter();
  std::vector<double> all;  // also where it begins, what lies between two steps is found
  AddPlaces(conic, first - Step, first + Turn + Step, Steps + 2, heightOver, all);
  for (const double place : all) AddUnlessKnown(place - Turn * std::floor((place - first) / Turn), places);
}

// A curve may end on a simple surface, as the outline of a turned body does where that was cut: by its last digit the
// kernel finds that or not.
void AddEndsOn(const Handle(Geom_Surface) & surface, const Handle(Geom_Curve) & curve, std::vector<double>& places) {
  if (!curve->IsKind(STANDARD_TYPE(Geom_BoundedCurve)) || curve->IsClosed() ||
      !surface->IsKind(STANDARD_TYPE(Geom_ElementarySurface)))
    return;
  for (const double end : {curve->FirstParameter(), curve->LastParameter()}) {
    const GeomAPI_ProjectPointOnSurf foot(curve->Value(end), surface);
    const double near = Precision::Confusion() / std::max(curve->DN(end, 1).Magnitude(), Precision::Confusion());
    if (foot.NbPoints() > 0 && foot.LowerDistance() < Precision::Confusion()) AddUnlessKnown(end, places, near);
  }
}

}  // namespace

std::vector<double> CrossingsOf(const Handle(Geom_Curve) & curve, const Handle(Geom_Surface) & surface) {
  std::vector<double> places;
  if (PassesBeside(curve, surface)) return places;
  const GeomAbs_CurveType type = GeomAdaptor_Curve(curve).GetType();
  const bool canBeSampled = type == GeomAbs_BSplineCurve || type == GeomAbs_Circle || type == GeomAbs_Ellipse;
  if ((canBeSampled || type == GeomAbs_Line) && GeomAdaptor_Surface(surface).GetType() == GeomAbs_BSplineSurface) {
    const auto pieces = PiecesOf(surface);
    Bnd_Box all;
    for (const EvenPiece& piece : *pieces) all.Add(piece.Box());
    for (const EvenStretch& stretch : StretchesOf(curve, all)) {
      EditEffort::RefuseWhenSpent();  // there may be thousands of pairs
      for (EvenPiece& piece : *pieces) piece.AddCrossings(stretch, places);
    }
    return places;
  }
  EditEffort::Spend(CostOfCrossing(curve, surface));
  const GeomAdaptor_Surface form(surface);
  const GeomAdaptor_Curve whole(curve);
  if (type == GeomAbs_BSplineCurve)
    if (const std::vector<Height> heights = HeightsOver(form); !heights.empty()) {
      for (const Height& height : heights) AddPlacesOfSpline(whole, height, places);
      AddEndsOn(surface, curve, places);
      return places;
    }
  if (canBeSampled && form.GetType() == GeomAbs_Torus) {
    for (const Height& height : HeightsOver(form)) AddPlacesOfConic(whole, height, places);
    return places;
  }
  const GeomAPI_IntCS crossing(curve, surface);
  for (int i = 1; crossing.IsDone() && i <= crossing.NbPoints(); i++) {
    double u = 0, v = 0, t = 0;
    crossing.Parameters(i, u, v, t);
    AddUnlessKnown(t, places);
  }
  AddEndsOn(surface, curve, places);
  return places;
}

}  // namespace kernel
