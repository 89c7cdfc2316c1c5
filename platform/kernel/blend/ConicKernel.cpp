/*
 * Replaces the circular strips of finished fillets by strips whose sections are conics with the
 * same ends and end tangents. For each strip that the history gives for a ribbon's edge, a new
 * surface is built by extrusion, by revolution or as a spline, depending on the old one. It keeps
 * the old parameters, and that is what lets points be carried from the old surface to the new one.
 * All replacements are gathered first and then applied in one reshaping, whose outcome counts only
 * if the change is sound; otherwise a KernelFailure is thrown.
 */
#include "ConicKernel.h"

#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_BezierCurve.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_SurfaceOfLinearExtrusion.hxx>
#include <Geom_SurfaceOfRevolution.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <Standard_ErrorHandler.hxx>

#include "FaceBorderKernel.h"
#include "GuardedKernel.h"
#include "KernelBasics.h"
#include "OutcomeKernel.h"
#include "ReshapeKernel.h"

inline namespace kernel {

namespace {

struct Arc {
  gp_Pnt begin, end;
  gp_Vec direction;  // at its beginning
  double radius, angle;
};

constexpr double BEYOND = 0.02;  // surfaces go on a little beyond their strips, so that borders lie inside

struct Conic {
  TColgp_Array1OfPnt poles{1, 3};
  TColStd_Array1OfReal weights{1, 3};
};

// Begins and ends like the arc.
Conic ConicLike(const Arc& arc, double parameter) {
  Conic result;
  result.poles(1) = arc.begin, result.poles(3) = arc.end;
  // The middle pole is where the tangents at both ends meet, so the angle must stay below half a
  // turn. For a quarter circle of radius 5 it lies 5 * tan(45°) = 5 from the beginning.
  result.poles(2) = arc.begin.Translated(arc.direction.Normalized() * arc.radius * std::tan(arc.angle / 2));
  // A parameter of 0.5 gives weight 1, a parabola; less gives an ellipse and more a hyperbola. It
  // must lie between 0 and 1, as 1 would divide by zero.
  result.weights(1) = result.weights(3) = 1, result.weights(2) = parameter / (1 - parameter);
  Handle(Geom_BezierCurve) conic = new Geom_BezierCurve(result.poles, result.weights);
  // Lengthens the same curve at both ends; the poles and weights read back belong to the longer
  // one and no longer lie at the arc's ends. KnotsFrom widens the range by the same share, so that
  // the arc's ends keep their parameters.
  conic->Segment(-BEYOND, 1 + BEYOND);
  conic->Poles(result.poles), conic->Weights(result.weights);
  return result;
}

// Degree 2 with knots of multiplicity 3 at both ends makes a spline of a single span, equal to the
// Bezier curve with the same poles.
const TColStd_Array1OfInteger ENDS = [] {
  TColStd_Array1OfInteger multiplicities(1, 2);
  multiplicities.Init(3);
  return multiplicities;
}();

TColStd_Array1OfReal KnotsFrom(double from, double to) {
  TColStd_Array1OfReal knots(1, 2);
  // From 1 to 2 the knots become 0.98 and 2.02.
  knots(1) = from - BEYOND * (to - from), knots(2) = to + BEYOND * (to - from);
  return knots;
}

Handle(Geom_Curve) CurveLike(const Arc& arc, double from, double parameter) {
  const Conic conic = ConicLike(arc, parameter);
  return new Geom_BSplineCurve(conic.poles, conic.weights, KnotsFrom(from, from + arc.angle), ENDS, 2);
}

// The section of a free-form strip, along one of its parameters. Nothing when it is no arc.
std::optional<Arc> ArcAcross(const Handle(Geom_Surface) & surface, bool alongU, const double (&section)[2],
                             double station) {
  gp_Pnt ends[2];
  gp_Vec directions[2];
  double radii[2];
  for (int end : {0, 1}) {
    gp_Vec du, dv, duu, dvv, duv;
    surface->D2(alongU ? section[end] : station, alongU ? station : section[end], ends[end], du, dv, duu, dvv, duv);
    directions[end] = alongU ? du : dv;
    const double bend = directions[end].Crossed(alongU ? duu : dvv).Magnitude();
    // The radius of curvature from the first two derivatives. A straight section divides by zero;
    // the infinities then make a NaN below, which the negated comparison turns down.
    radii[end] = std::pow(directions[end].Magnitude(), 3) / bend;
  }
  const double angle = directions[0].Angle(directions[1]);
  if (!(std::abs(radii[0] - radii[1]) < 1e-3 * radii[0]) || angle < SmoothAngle) return {};
  // Taken from the chord and the angle, so that the middle pole fits the two ends: a chord of 10
  // over 90 degrees gives 7.07.
  return Arc{ends[0], ends[1], directions[0], ends[0].Distance(ends[1]) / (2 * std::sin(angle / 2)), angle};
}

// Lets the poles of the conics run along the strip.
Handle(Geom_Surface) FreeStripLike(const Handle(Geom_Surface) & surface, bool alongU, const double (&section)[2],
                                   const double (&way)[2], double parameter) {
  constexpr int STATIONS = 40;
  std::vector<double> stations;
  std::vector<Conic> conics;
  for (int i = 0; i < STATIONS; i++) {
    stations.push_back(way[0] + (way[1] - way[0]) * i / (STATIONS - 1));
    const std::optional<Arc> arc = ArcAcross(surface, alongU, section, stations.back());
    if (!arc) return {};
    conics.push_back(ConicLike(*arc, parameter));
  }
  Handle(Geom_BSplineCurve) lines[3];
  for (int pole : {1, 2, 3}) {
    std::vector<gp_Pnt> points;
    for (const Conic& conic : conics) points.push_back(conic.poles(pole));
    lines[pole - 1] = SplineThrough(points, stations);
    if (lines[pole - 1].IsNull()) return {};
  }
  // Count, knots and degree are taken from the first line for all three, so the lines must agree
  // in them. They run through equally many points at the same stations.
  const int count = lines[0]->NbPoles();
  TColgp_Array2OfPnt poles(1, 3, 1, count);
  TColStd_Array2OfReal weights(1, 3, 1, count);
  for (int pole : {1, 2, 3})
    for (int i = 1; i <= count; i++) {
      poles(pole, i) = lines[pole - 1]->Pole(i);
      weights(pole, i) = conics[0].weights(pole);  // the same everywhere
    }
  Handle(Geom_BSplineSurface) strip =
      new Geom_BSplineSurface(poles, weights, KnotsFrom(section[0], section[1]), lines[0]->Knots(), ENDS,
                              lines[0]->Multiplicities(), 2, lines[0]->Degree());
  // The strip is built with its section along U; swapping restores the parameters of a surface
  // whose section runs along V.
  if (!alongU) strip->ExchangeUV();
  return strip;
}

// With the parameters of the strip that it replaces. Null when its sections are no arcs.
Handle(Geom_Surface) StripLike(const TopoDS_Face& fillet, double parameter) {
  double uFrom, uTo, vFrom, vTo;
  BRepTools::UVBounds(fillet, uFrom, uTo, vFrom, vTo);
  const Handle(Geom_Surface) surface = BRep_Tool::Surface(fillet);
  Arc arc;
  gp_Vec along;
  if (const auto straight = Handle(Geom_CylindricalSurface)::DownCast(surface); !straight.IsNull()) {
    surface->D1(uFrom, 0, arc.begin, arc.direction, along);
    arc.end = surface->Value(uTo, 0), arc.radius = straight->Radius(), arc.angle = uTo - uFrom;
    // The derivative along V has length 1 on a cylinder, so V measures the same distance on the
    // extrusion.
    return new Geom_SurfaceOfLinearExtrusion(CurveLike(arc, uFrom, parameter), along);
  }
  if (const auto ring = Handle(Geom_ToroidalSurface)::DownCast(surface); !ring.IsNull()) {
    surface->D1(0, vFrom, arc.begin, along, arc.direction);
    arc.end = surface->Value(0, vTo), arc.radius = ring->MinorRadius(), arc.angle = vTo - vFrom;
    gp_Ax1 axis = ring->Axis();
    // A revolution turns right-handed about its axis. Where the ring's U runs the other way, the
    // axis is reversed, or the same U would lead to the opposite side.
    if (gp_Vec(axis.Direction()).Crossed(gp_Vec(axis.Location(), arc.begin)).Dot(along) < 0) axis.Reverse();
    return new Geom_SurfaceOfRevolution(CurveLike(arc, vFrom, parameter), axis);
  }
  const Handle(Geom_Surface) strip = FreeStripLike(surface, true, {uFrom, uTo}, {vFrom, vTo}, parameter);
  // Which parameter runs across a free-form strip is not known beforehand, so V is tried when the
  // sections along U are no arcs.
  return strip.IsNull() ? FreeStripLike(surface, false, {vFrom, vTo}, {uFrom, uTo}, parameter) : strip;
}

}  // namespace

KernelResult WithConicSections(const KernelResult& made, const std::vector<ConicRibbon>& ribbons) {
  Reshaping work(made.shape);
  std::map<std::pair<const Geom_Surface*, double>, Handle(Geom_Surface)> strips;  // halves of a ring stay on one
  std::vector<TopoDS_Shape> edges;
  for (const ConicRibbon& ribbon : ribbons)
    for (const TopoDS_Edge& edge : ribbon.edges)
      for (const TopoDS_Shape& strip : made.history->Generated(edge)) {
        // Generated shapes that are no faces, or faces that the graph does not have, are passed
        // over.
        const int face = strip.ShapeType() == TopAbs_FACE ? work.changes.graph.FindFace(TopoDS::Face(strip)) : -1;
        if (face < 0) continue;
        const Handle(Geom_Surface) old = BRep_Tool::Surface(TopoDS::Face(strip));
        Handle(Geom_Surface)& next = strips[{old.get(), ribbon.parameter}];
        if (next.IsNull()) next = StripLike(TopoDS::Face(strip), ribbon.parameter);
        if (next.IsNull()) throw KernelFailure("between these sides a fillet's section can only be a circle", {edge});
        const gp_Pnt2d inside = InnerParameter(TopoDS::Face(strip));
        // Finds the point's parameters on the old surface and evaluates the new one there. This
        // holds only while StripLike keeps the parameters. The captures are copies, so it does not
        // depend on the loop's variables.
        const auto carry = [from = Sheet(old), inside, to = next](const gp_Pnt& point) {
          const gp_Pnt2d at = from.FootOf(point, inside).parameter;
          return to->Value(at.X(), at.Y());
        };
        work.changes.Set(face, {{next, {}}, carry, true, {}});
        edges.push_back(edge);
      }
  KernelResult result = made;
  // Without a strip to replace, the fillets are returned as they were made.
  if (edges.empty()) return result;
  try {
    OCC_CATCH_SIGNALS
    if (work.Reshape().empty() && work.LostCorners().empty()) {
      const KernelResult next = work.Result();
      if (ChangeIsSound(made.shape, next.shape)) return result.Then(next), result;
    }
  } catch (const KernelFailure&) {
  } catch (const Standard_Failure& failure) {
    Heed(failure);
  }
  // Reached when the reshaping fails, loses corners or gives an unsound solid, and after the
  // failures caught above. An edge with several strips is listed once for each.
  throw KernelFailure("the fillets would not meet with sections that are no circles", edges);
}

}  // namespace kernel
