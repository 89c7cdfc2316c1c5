#include "ConicKernel.h"

#include <BRepTools.hxx>
#include <BRep_Tool.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BezierCurve.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_SurfaceOfLinearExtrusion.hxx>
#include <Geom_SurfaceOfRevolution.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <Standard_ErrorHandler.hxx>
#include <TopTools_ListOfShape.hxx>
#include <TopoDS.hxx>
#include <cmath>
#include <map>

#include "OutcomeKernel.h"
#include "ReshapeKernel.h"

namespace {

// An arc of a circle, by its parameters and where it leads at its ends.
struct Arc {
  gp_Pnt begin, end;
  gp_Vec direction;
  double radius, from, to;
};

// Begins and ends like the arc, at the same parameters, and goes on a little beyond, so that borders lie inside.
Handle(Geom_Curve) ConicLike(const Arc& arc, double parameter) {
  constexpr double BEYOND = 0.02;
  const double angle = arc.to - arc.from;
  TColgp_Array1OfPnt poles(1, 3);
  poles(1) = arc.begin, poles(3) = arc.end;
  poles(2) = arc.begin.Translated(arc.direction.Normalized() * arc.radius * std::tan(angle / 2));
  TColStd_Array1OfReal weights(1, 3), knots(1, 2);
  weights(1) = weights(3) = 1, weights(2) = parameter / (1 - parameter);
  const Handle(Geom_BezierCurve) conic = new Geom_BezierCurve(poles, weights);
  conic->Segment(-BEYOND, 1 + BEYOND);
  conic->Poles(poles), conic->Weights(weights);
  knots(1) = arc.from - BEYOND * angle, knots(2) = arc.to + BEYOND * angle;
  TColStd_Array1OfInteger multiplicities(1, 2);
  multiplicities.Init(3);
  return new Geom_BSplineCurve(poles, weights, knots, multiplicities, 2);
}

// With the parameters of the strip that it replaces. Null for one that is neither straight nor goes round.
Handle(Geom_Surface) StripLike(const TopoDS_Face& fillet, double parameter) {
  double uFrom, uTo, vFrom, vTo;
  BRepTools::UVBounds(fillet, uFrom, uTo, vFrom, vTo);
  const Handle(Geom_Surface) surface = BRep_Tool::Surface(fillet);
  Arc arc;
  gp_Vec along;
  if (const auto straight = Handle(Geom_CylindricalSurface)::DownCast(surface); !straight.IsNull()) {
    surface->D1(uFrom, 0, arc.begin, arc.direction, along);
    arc.end = surface->Value(uTo, 0), arc.radius = straight->Radius(), arc.from = uFrom, arc.to = uTo;
    return new Geom_SurfaceOfLinearExtrusion(ConicLike(arc, parameter), along);
  }
  if (const auto ring = Handle(Geom_ToroidalSurface)::DownCast(surface); !ring.IsNull()) {
    surface->D1(0, vFrom, arc.begin, along, arc.direction);
    arc.end = surface->Value(0, vTo), arc.radius = ring->MinorRadius(), arc.from = vFrom, arc.to = vTo;
    gp_Ax1 axis = ring->Axis();
    if (gp_Vec(axis.Direction()).Crossed(gp_Vec(axis.Location(), arc.begin)).Dot(along) < 0) axis.Reverse();
    return new Geom_SurfaceOfRevolution(ConicLike(arc, parameter), axis);
  }
  return {};
}

}  // namespace

KernelResult WithConicSections(const KernelResult& made, const std::vector<ConicRibbon>& ribbons) {
  Reshaping work(made.shape);
  std::map<std::pair<const Geom_Surface*, double>, Handle(Geom_Surface)> strips;  // halves of a ring stay on one
  std::vector<TopoDS_Shape> edges;
  for (const ConicRibbon& ribbon : ribbons)
    for (const TopoDS_Edge& edge : ribbon.edges)
      for (const TopoDS_Shape& strip : made.history->Generated(edge)) {
        const int face = strip.ShapeType() == TopAbs_FACE ? work.changes.graph.FindFace(TopoDS::Face(strip)) : -1;
        if (face < 0) continue;
        const Handle(Geom_Surface) old = BRep_Tool::Surface(TopoDS::Face(strip));
        Handle(Geom_Surface)& next = strips[{old.get(), ribbon.parameter}];
        if (next.IsNull()) next = StripLike(TopoDS::Face(strip), ribbon.parameter);
        if (next.IsNull()) throw KernelFailure("between these sides a fillet's section can only be a circle", {edge});
        const gp_Pnt2d inside = InnerParameter(TopoDS::Face(strip));
        const auto carry = [from = Sheet(old), inside, to = next](const gp_Pnt& point) {
          const gp_Pnt2d at = from.FootOf(point, inside).parameter;
          return to->Value(at.X(), at.Y());
        };
        work.changes.Set(face, {{next, {}}, carry, true, {}});
        edges.push_back(edge);
      }
  KernelResult result = made;
  if (edges.empty()) return result;
  try {
    OCC_CATCH_SIGNALS
    if (work.Reshape().empty() && work.LostCorners().empty()) {
      const KernelResult next = work.Result();
      if (ChangeIsSound(made.shape, next.shape)) return result.Then(next), result;
    }
  } catch (const KernelFailure&) {
  } catch (const Standard_Failure&) {
  }
  throw KernelFailure("the fillets would not meet with sections that are no circles", edges);
}
