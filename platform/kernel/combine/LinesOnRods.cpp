#include "LinesOnRods.h"

#include <BRepBuilderAPI_MakeEdge.hxx>
#include <ElSLib.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_Line.hxx>
#include <Geom_TrimmedCurve.hxx>

#include "FaceRange.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "TolerancesKernel.h"

inline namespace kernel {

namespace {

// A cylinder as it lies beside another one, whose axis gives the heights.
struct Rod {
  gp_Cylinder surface;
  FaceRange range;
  double low, high;

  Rod(const TopoDS_Face& face, const gp_Ax1& axis) : surface(BRepAdaptor_Surface(face, false).Cylinder()), range(face) {
    const double foot = HeightOver(axis, surface.Location()),
                 way = gp_Vec(axis.Direction()) * gp_Vec(surface.Axis().Direction());
    low = foot + std::min(range.v1 * way, range.v2 * way), high = foot + std::max(range.v1 * way, range.v2 * way);
  }
  double DistanceOf(const gp_Pnt& point) const {
    return std::abs(gp_Lin(surface.Axis()).Distance(point) - surface.Radius());
  }
  bool IsBeside(const gp_Pnt& point) const {  // around the axis
    constexpr double Slack = 1e-6;
    double turn = 0, height = 0;
    ElSLib::CylinderParameters(surface.Position(), surface.Radius(), point, turn, height);
    const double middle = (range.u1 + range.u2) / 2;
    return std::abs(std::remainder(turn - middle, 2 * M_PI)) > (range.u2 - range.u1) / 2 + Slack;
  }
};

// Where the circles around two points meet on a plane across; nothing where they only touch.
std::vector<gp_Pnt> PlacesOnCircles(const gp_Pnt& one, double radius, const gp_Pnt& other, double otherRadius,
                                    const gp_Vec& up) {
  const gp_Vec way(one, other), towards = way - up * (way * up);
  const double apart = towards.Magnitude();
  if (apart < LengthTolerance) return {};
  const double along = (apart * apart + radius * radius - otherRadius * otherRadius) / (2 * apart),
               square = radius * radius - along * along;
  if (square <= 0) return {};
  const gp_Vec aside = up.Crossed(towards) / apart * std::sqrt(square);
  const gp_Pnt middle = one.Translated(towards * (along / apart));
  return {middle.Translated(aside), middle.Translated(-aside)};
}

constexpr double Straight = 1e-6;  // so far beside a line they may run

// The lines in which two such cylinders meet.
struct Lines {
  std::vector<gp_Pnt> middles;  // only where both faces are
  gp_Dir along;
  double reach;  // from there to both ends
};

// Nothing where the axes are parallel, or far from it, and where the lines would be rough: there the kernel does as
// well or better.
std::optional<Lines> LinesBetween(const TopoDS_Face& first, const TopoDS_Face& second) {
  constexpr double Same = 1e-12, Next = 1e-6;  // between them lies what is nearly parallel
  constexpr double Grazing = 1e-3;             // of the radii: there the kernel looks closer
  for (const TopoDS_Face& face : {first, second})
    if (BRepAdaptor_Surface(face, false).GetType() != GeomAbs_Cylinder) return {};
  const gp_Ax1 axis = BRepAdaptor_Surface(first, false).Cylinder().Axis();
  const Rod one(first, axis), other(second, axis);
  const gp_Vec up(axis.Direction());
  const double turn = up.Crossed(other.surface.Axis().Direction()).Magnitude();
  if (turn < Same || turn > Next) return {};
  const double low = std::max(one.low, other.low), high = std::min(one.high, other.high);
  if (high - low < LengthTolerance) return {};

  const auto onAxis = [&](const gp_Ax1& its) {  // half way up
    const double height = (low + high) / 2 - HeightOver(axis, its.Location());
    return its.Location().Translated(gp_Vec(its.Direction()) * (height * (up * gp_Vec(its.Direction()))));
  };
  const double radii[] = {one.surface.Radius(), other.surface.Radius()};
  const std::vector<gp_Pnt> places =
      PlacesOnCircles(onAxis(axis), radii[0], onAxis(other.surface.Axis()), radii[1], up);
  if (places.empty() || places[0].Distance(places[1]) < Grazing * std::min(radii[0], radii[1])) return {};
  Lines lines{places, axis.Direction(), 0.6 * (high - low)};  // a little beyond both
  const auto isRough = [&](const gp_Pnt& place) {
    return std::ranges::any_of(std::array{-lines.reach, lines.reach}, [&](double height) {
      const gp_Pnt end = place.Translated(up * height);
      return std::max(one.DistanceOf(end), other.DistanceOf(end)) > Straight;
    });
  };
  if (std::ranges::any_of(places, isRough)) return {};
  std::erase_if(lines.middles, [&](const gp_Pnt& place) { return one.IsBeside(place) || other.IsBeside(place); });
  return lines;
}

bool HasLines(const BOPDS_InterfFF& crossing, const Lines& wanted) {
  const auto isStraight = [](const BOPDS_Curve& curve) {
    return !curve.Curve().Curve()->IsKind(STANDARD_TYPE(Geom_BSplineCurve));
  };
  return crossing.Curves().Length() == int(wanted.middles.size()) && std::ranges::all_of(crossing.Curves(), isStraight);
}

void PutIn(const Lines& lines, BOPDS_InterfFF& crossing) {
  crossing.ChangeCurves().Clear();
  crossing.ChangeCurves().SetIncrement(2);
  for (const gp_Pnt& middle : lines.middles) {
    const Handle(Geom_Curve) line = new Geom_Line(middle, lines.along);
    BOPDS_Curve curve;
    curve.SetCurve(IntTools_Curve(new Geom_TrimmedCurve(line, -lines.reach, lines.reach), {}, {}, Straight, Straight));
    curve.SetTolerance(Straight);
    curve.SetBox(BoxOf(BRepBuilderAPI_MakeEdge(line, -lines.reach, lines.reach).Edge()));
    crossing.ChangeCurves().Append(curve);
  }
}

}  // namespace

void UseLinesOnRods(BOPDS_DS& found) {
  for (BOPDS_InterfFF& crossing : found.InterfFF()) {
    int first = 0, second = 0;
    crossing.Indices(first, second);
    const auto lines = LinesBetween(TopoDS::Face(found.Shape(first)), TopoDS::Face(found.Shape(second)));
    if (!lines || HasLines(crossing, *lines)) continue;
    PutIn(*lines, crossing);
    found.AddInterf(first, second);
  }
}

}  // namespace kernel
