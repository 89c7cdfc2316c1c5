/*
 * Finds spherical faces with a pole in a corner and builds each anew on the same ball with its
 * axis turned. The old edges are used again and get a further parameter curve for the new surface,
 * so neighbours stay joined to the face. All exchanges are gathered first and then applied to the
 * solid in one step.
 */
#include "PolesAsideKernel.h"

#include <BRepAdaptor_Surface.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepTools.hxx>
#include <BRepTools_ReShape.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Geom_SphericalSurface.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Wire.hxx>
#include <algorithm>
#include <gp_Sphere.hxx>
#include <numbers>

#include "EachCell.h"
#include "GainKernel.h"
#include "NormalFormKernel.h"
#include "OutcomeKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"

inline namespace kernel {

// A tip has half of the ball around a pole, or both halves of that; whatever is less has room beside it, also when the
// pole lies within one of its edges.
static bool HasPoleInCorner(const TopoDS_Face& face) {
  const BRepAdaptor_Surface surface(face, false);
  // A pole on the border of a face shows as a degenerated edge, so a sphere without one needs no
  // measuring.
  if (surface.GetType() != GeomAbs_Sphere || std::ranges::none_of(EachEdge(face), BRep_Tool::Degenerated)) return false;
  double from, to, low, high;
  BRepTools::UVBounds(face, from, to, low, high);
  // Half of the ball has the area 2πr², so this is a quarter of it. For radius 2 it is 12.6 and
  // the limit 11.3: the eighth of a ball in a box corner has 6.3 and spans 1.57 of latitude, below
  // 2.83, so it is turned.
  const double halfOfTip = std::numbers::pi * surface.Sphere().Radius() * surface.Sphere().Radius();
  return MeasureArea(face).amount < 0.9 * halfOfTip && high - low < 0.9 * std::numbers::pi;
}

static TopoDS_Face WithPolesAside(const TopoDS_Face& face) {
  const gp_Sphere ball = BRepAdaptor_Surface(face).Sphere();
  const gp_Dir out(gp_Vec(ball.Location(), InnerPoint(face)));
  // The axis is perpendicular to the direction towards the face, which becomes the X direction. So
  // both poles lie 90 degrees from the inner point, and that point gets the parameters (0, 0), the
  // same that ImageOn receives below.
  gp_Ax3 frame(ball.Location(), gp_Ax2(ball.Location(), out).XDirection(), out);
  // A left-handed frame turns the surface normal inwards. The new one must do likewise, or the
  // face would change its side.
  if (!ball.Direct()) frame.YReverse();
  const Handle(Geom_Surface) surface = new Geom_SphericalSurface(frame, ball.Radius());
  const BRep_Builder builder;
  TopoDS_Face turned;
  builder.MakeFace(turned, surface, BRep_Tool::Tolerance(face));
  // The face is walked as if forward, so its own orientation does not mix into the wires; it is
  // applied once, at the end.
  for (const TopoDS_Shape& wire : EachPart(face.Oriented(TopAbs_FORWARD))) {
    TopoDS_Wire border;
    builder.MakeWire(border);
    for (const TopoDS_Edge& edge : EachPart<TopoDS_Edge>(wire)) {
      // Such an edge stands for the old pole, which is an ordinary point of the new surface.
      if (BRep_Tool::Degenerated(edge)) continue;
      AddImage(edge, ImageOn(Sheet(surface), PieceOf(edge), gp_Pnt2d()), surface, TopLoc_Location());
      AdmitDeviation(edge);
      builder.Add(border, edge);
    }
    border.Closed(true);
    builder.Add(turned, border.Oriented(wire.Orientation()));
  }
  return TopoDS::Face(turned.Oriented(face.Orientation()));
}

KernelResult WithPolesAside(const TopoDS_Shape& solid) {
  BRepTools_ReShape exchanged;
  bool isSame = true;
  for (const TopoDS_Face& face : EachFace(solid))
    if (HasPoleInCorner(face)) exchanged.Replace(face, WithPolesAside(face)), isSame = false;
  return isSame ? KernelResult{solid} : StepOf(solid, exchanged);
}

}  // namespace kernel
