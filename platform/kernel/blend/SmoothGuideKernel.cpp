/*
 * Gives arcs that lie on one ellipse a single spline in common. MakeGuideSmooth gathers such arcs
 * from the whole chain, also where others lie between them, and SplineAlong draws the spline.
 * Since it has the parameters of the ellipse, the arcs can keep their ranges.
 */
#include "SmoothGuideKernel.h"

#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <GeomAPI_Interpolate.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_Ellipse.hxx>
#include <TColStd_HArray1OfReal.hxx>
#include <TColgp_HArray1OfPnt.hxx>
#include <numbers>

#include "CrossingKernel.h"

inline namespace kernel {

namespace {

// With the same parameters, and nowhere farther off than a millionth of its size.
Handle(Geom_Curve) SplineAlong(const Handle(Geom_Curve) & ellipse) {
  constexpr int Pieces = 128;
  const Handle(TColgp_HArray1OfPnt) points = new TColgp_HArray1OfPnt(1, Pieces);
  const Handle(TColStd_HArray1OfReal) parameters = new TColStd_HArray1OfReal(1, Pieces + 1);
  // There is one parameter more than points: the periodic spline closes at 2 pi by itself, without
  // its first point being given again.
  for (int i = 0; i <= Pieces; ++i) {
    const double t = 2 * std::numbers::pi * i / Pieces;
    parameters->SetValue(i + 1, t);
    if (i < Pieces) points->SetValue(i + 1, ellipse->Value(t));
  }
  GeomAPI_Interpolate spline(points, parameters, true, 1e-9);
  spline.Perform();
  return spline.IsDone() ? Handle(Geom_Curve)(spline.Curve()) : ellipse;
}

}  // namespace

void MakeGuideSmooth(const std::vector<TopoDS_Edge>& chain) {
  const auto ellipseOf = [](const TopoDS_Edge& edge) { return Handle(Geom_Ellipse)::DownCast(WholeCurveOf(edge)); };
  // Compares at equal parameters, so an ellipse of the same form with another start or sense does
  // not match; its arcs would land elsewhere on the spline.
  const auto isSame = [](const Handle(Geom_Ellipse) & a, const Handle(Geom_Ellipse) & b) {
    const auto isNear = [&](double t) { return a->Value(t).Distance(b->Value(t)) < Precision::Confusion(); };
    return isNear(0) && isNear(1) && isNear(3);
  };
  for (size_t i = 0; i < chain.size(); ++i) {
    const Handle(Geom_Ellipse) ellipse = ellipseOf(chain[i]);
    std::vector<TopoDS_Edge> arcs{chain[i]};
    for (size_t k = i + 1; k < chain.size() && !ellipse.IsNull(); ++k)
      if (const Handle(Geom_Ellipse) other = ellipseOf(chain[k]); !other.IsNull() && isSame(ellipse, other))
        arcs.push_back(chain[k]);
    if (arcs.size() < 2) continue;
    const Handle(Geom_Curve) spline = SplineAlong(ellipse);
    for (const TopoDS_Edge& arc : arcs) {
      double first = 0, last = 0;
      BRep_Tool::Range(arc, first, last);
      BRep_Builder().UpdateEdge(arc, spline, BRep_Tool::Tolerance(arc));
      // The old limits give the old ends on the spline; `true` leaves the ranges of the curves on
      // faces alone.
      BRep_Builder().Range(arc, first, last, true);
    }
  }
}

}  // namespace kernel
