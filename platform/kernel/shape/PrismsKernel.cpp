/*
 * Recognises surfaces that a spline outline sweeps along a straight way, and derives their
 * crossings with planes and cylinders without a search. PrismOf reduces an extrusion or a spline
 * surface to outline and way. CrossingsOfPrism then either draws lines along the way from where
 * the outline crosses the other surface, or slides the outline onto a plane that cuts the way. An
 * empty answer also covers the cases not handled here, so it does not prove that the surfaces stay
 * apart.
 */
#include "PrismsKernel.h"

#include <GeomConvert.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_BezierCurve.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Line.hxx>
#include <Geom_Plane.hxx>
#include <Geom_SurfaceOfLinearExtrusion.hxx>

#include "CrossingKernel.h"
#include "KernelBasics.h"
#include "TolerancesKernel.h"

inline namespace kernel {

namespace {

constexpr double Exactly = 1e-7;

// From its first row of poles to the last; nothing when the rows differ.
std::optional<gp_Vec> WayOf(const Handle(Geom_BSplineSurface) & surface, bool alongU) {
  const auto pole = [&](int row, int i) { return alongU ? surface->Pole(row, i) : surface->Pole(i, row); };
  const auto weight = [&](int row, int i) { return alongU ? surface->Weight(row, i) : surface->Weight(i, row); };
  const int rows = alongU ? surface->NbUPoles() : surface->NbVPoles();
  const int count = alongU ? surface->NbVPoles() : surface->NbUPoles();
  const gp_Vec way(pole(1, 1), pole(rows, 1));
  if (way.Magnitude() < LengthTolerance) return {};
  // Rows may be spaced unevenly, but each must be the first one moved as a whole along the way,
  // with equal weights. Dividing the cross product by the length of the way gives the distance
  // from its line.
  for (int row = 2; row <= rows; row++) {
    const gp_Vec step(pole(1, 1), pole(row, 1));
    if (step.CrossMagnitude(way) > Exactly * way.Magnitude()) return {};
    for (int i = 1; i <= count; i++)
      if ((gp_Vec(pole(1, i), pole(row, i)) - step).Magnitude() > Exactly ||
          std::abs(weight(1, i) - weight(row, i)) > Exactly)
        return {};
  }
  return way;
}

// The outline, moved along the way onto a plane across that. Nothing beyond the ends of the surface.
Handle(Geom_BSplineCurve) OutlineOn(const gp_Pln& plane, const Prism& prism) {
  const gp_Vec normal(plane.Axis().Direction());
  const auto outline = Handle(Geom_BSplineCurve)::DownCast(prism.outline->Copy());
  const double slack = Exactly / prism.way.Magnitude();
  for (int i = 1; i <= outline->NbPoles(); i++) {
    // Solves for the part of the way that brings the pole into the plane: from z = 0 along (0, 0,
    // 10) to a plane at z = 4 it is 0.4. The caller has ruled out a way parallel to the plane,
    // which would divide by zero.
    const double share = gp_Vec(outline->Pole(i), plane.Location()) * normal / (prism.way * normal);
    // One pole beyond the ends gives up the whole outline, even if the rest of it would reach the
    // plane.
    if (!prism.isEndless && (share < -slack || share > 1 + slack)) return {};
    outline->SetPole(i, outline->Pole(i).Translated(prism.way * share));
  }
  return outline;
}

// Whether a line along the way that starts on the surface stays in it; false for surfaces other
// than planes and cylinders.
bool RunsAlong(const Handle(Geom_Surface) & surface, const gp_Vec& way) {
  if (const auto plane = Handle(Geom_Plane)::DownCast(surface))
    return std::abs(gp_Vec(plane->Axis().Direction()) * way) < Exactly;
  const auto cylinder = Handle(Geom_CylindricalSurface)::DownCast(surface);
  return !cylinder.IsNull() && gp_Vec(cylinder->Axis().Direction()).CrossMagnitude(way) < Exactly;
}

}  // namespace

std::optional<Prism> PrismOf(const Handle(Geom_Surface) & surface) {
  if (const auto swept = Handle(Geom_SurfaceOfLinearExtrusion)::DownCast(surface)) {
    const Handle(Geom_Curve) outline = Untrimmed(swept->BasisCurve());
    if (!outline->IsKind(STANDARD_TYPE(Geom_BSplineCurve)) && !outline->IsKind(STANDARD_TYPE(Geom_BezierCurve)))
      return {};
    return Prism{GeomConvert::CurveToBSplineCurve(outline), swept->Direction(), true};
  }
  const auto spline = Handle(Geom_BSplineSurface)::DownCast(surface);
  if (spline.IsNull()) return {};
  for (const bool alongU : {true, false}) {
    // A direction that closes on itself cannot be the straight one.
    if (alongU ? spline->IsUPeriodic() : spline->IsVPeriodic()) continue;
    const auto way = WayOf(spline, alongU);
    if (!way) continue;
    double u1 = 0, u2 = 0, v1 = 0, v2 = 0;
    spline->Bounds(u1, u2, v1, v2);
    return Prism{Handle(Geom_BSplineCurve)::DownCast(alongU ? spline->UIso(u1) : spline->VIso(v1)), *way, false};
  }
  return {};
}

std::vector<Handle(Geom_Curve)> CrossingsOfPrism(const Handle(Geom_Surface) & surface,
                                                 const Handle(Geom_Surface) & other) {
  // Cosine between normal and way: a way less than about 6 degrees from the plane would stretch
  // the outline too far, and gets no curve.
  constexpr double LeastSlope = 0.1;
  const std::optional<Prism> prism = PrismOf(surface);
  if (!prism) return {};
  const gp_Dir way(prism->way);
  std::vector<Handle(Geom_Curve)> curves;
  if (RunsAlong(other, prism->way)) {
    for (const double t : CrossingsOf(prism->outline, other))
      curves.push_back(new Geom_Line(prism->outline->Value(t), way));
  } else if (const auto plane = Handle(Geom_Plane)::DownCast(other);
             !plane.IsNull() && std::abs(plane->Axis().Direction() * way) > LeastSlope) {
    if (const auto outline = OutlineOn(plane->Pln(), *prism); !outline.IsNull()) curves.push_back(outline);
  }
  return curves;
}

}  // namespace kernel
