/*
 * Answers questions about a curve by way of the geometry kernel's curve that it holds. Evaluation,
 * projection and limits go straight to that curve, while GetLine, GetCircle and IsSameAs first ask
 * for its canonical form. Where that form is neither line nor circle, IsSameAs falls back on
 * comparing points through Eval and GetParamOfPoint.
 */
#include "ZavCurve.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <GeomAPI_ProjectPointOnCurve.hxx>
#include <Geom_Circle.hxx>
#include <Geom_Line.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <cmath>

#include "ZavMathKernel.h"
#include "ZavSurfaceKernel.h"

// The form is worked out at the first call, from a temporary edge over the whole curve, and kept.
// It would no longer fit if the curve were exchanged afterwards.
const CurveForm& ZavCurve::Kernel::GetForm() const {
  if (!form) form = FormOf(BRepBuilderAPI_MakeEdge(curve).Edge());
  return *form;
}

ZavCurve::ZavCurve(ZavGeoFactory* factory, unsigned long tag, std::unique_ptr<Kernel> kernel)
    : ZavGeometry(factory, tag), _Kernel(std::move(kernel)) {}
ZavCurve::~ZavCurve() = default;

int ZavCurve::GetType() const {
  return TypeId;
}

void ZavCurve::Eval(double at, ZavMathPoint& point, ZavMathVector* first, ZavMathVector* second) const {
  gp_Pnt p;
  gp_Vec d1, d2;
  _Kernel->curve->D2(at, p, d1, d2);
  point = FromKernel(p);
  if (first) *first = FromKernel(d1);
  if (second) *second = FromKernel(d2);
}

// Finds the nearest point, however far away it is, so a caller that wants a point on the curve has
// to compare distances, as IsSameAs does. On a line from (0, 0, 0) to (10, 0, 0), the point (12,
// 5, 0) has no perpendicular foot; the ends are 13 and about 5.4 away, so the answer is 10. False
// means neither a foot nor a finite end, and leaves the parameter as it was.
bool ZavCurve::GetParamOfPoint(const ZavMathPoint& point, double& at) const {
  const gp_Pnt from = KernelPoint(point);
  GeomAPI_ProjectPointOnCurve projection(from, _Kernel->curve);
  double distance = Precision::Infinite();
  if (projection.NbPoints()) at = projection.LowerDistanceParameter(), distance = projection.LowerDistance();
  // The nearest point may be an end, where the projection is not perpendicular.
  for (const double end : {_Kernel->curve->FirstParameter(), _Kernel->curve->LastParameter()}) {
    if (Precision::IsInfinite(end)) continue;
    if (const double toEnd = from.Distance(_Kernel->curve->Value(end)); toEnd < distance) at = end, distance = toEnd;
  }
  return !Precision::IsInfinite(distance);
}

ZavCrvLimits ZavCurve::GetLimits() const {
  return {_Kernel->curve->FirstParameter(), _Kernel->curve->LastParameter()};
}

bool ZavCurve::GetLine(ZavMathLine& line) const {
  const CurveForm& form = _Kernel->GetForm();
  if (form.kind != CurveKind::Line) return false;
  line = ZavMathLine(FromKernel(form.frame.Location()), FromKernel(gp_Vec(form.frame.Direction())));
  return true;
}

bool ZavCurve::GetCircle(ZavMathCircle& circle) const {
  const CurveForm& form = _Kernel->GetForm();
  if (form.kind != CurveKind::Circle) return false;
  circle = ZavMathCircle(PlaneFromKernel(gp_Ax3(form.frame)), form.radius);
  return true;
}

bool ZavCurve::IsSameAs(const ZavCurve* other) const {
  if (!other) return false;
  if (_Kernel->curve == other->_Kernel->curve) return true;
  const CurveForm &a = _Kernel->GetForm(), &b = other->_Kernel->GetForm();
  if (a.kind != b.kind) return false;
  // Lines and circles are compared without their limits, and opposite directions count as
  // parallel: two separate pieces of one line are the same.
  if (a.kind == CurveKind::Line)
    return a.frame.Direction().IsParallel(b.frame.Direction(), SmoothAngle) &&
           gp_Lin(a.frame.Axis()).Distance(b.frame.Location()) <= LengthTolerance;
  if (a.kind == CurveKind::Circle)
    return a.frame.Location().Distance(b.frame.Location()) <= LengthTolerance &&
           a.frame.Direction().IsParallel(b.frame.Direction(), SmoothAngle) &&
           std::abs(a.radius - b.radius) <= LengthTolerance;
  // Tests nine points at equal steps of the parameter, for limits 0 and 4 at 0, 0.5, 1 and so on
  // up to 4.
  const auto liesOn = [](const ZavCurve* points, const ZavCurve* on) {
    constexpr int Steps = 8;
    const ZavCrvLimits limits = points->GetLimits();
    for (int i = 0; i <= Steps; ++i) {
      ZavMathPoint point, foot;
      double at;
      points->Eval(limits.GetLow() + (limits.GetHigh() - limits.GetLow()) * i / Steps, point);
      if (!on->GetParamOfPoint(point, at)) return false;
      on->Eval(at, foot);
      if (foot.DistanceTo(point) > LengthTolerance) return false;
    }
    return true;
  };
  // Asked both ways, because a piece lies on the whole curve but the whole does not lie on the
  // piece.
  return liesOn(this, other) && liesOn(other, this);
}
