/*
 * Puts new surfaces under some faces of a solid while the edges keep their curves in space, and
 * finds the simple surface that a free-form face amounts to. PutUnder works on a deep copy: for
 * each change it turns the new surface to the side of the old normal, gives the edges images on
 * it, measures how far curve and surface part, and widens the tolerances to cover that. The
 * surface itself is swapped in after the edges, since their old images are found through the old
 * one. Any failure is thrown and leaves the given solid as it was.
 */
#include "ResurfaceKernel.h"

#include <BRepBuilderAPI_Copy.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepTools.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>
#include <algorithm>
#include <numbers>

#include "CrossingKernel.h"
#include "OutcomeKernel.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

bool HasPole(const TopoDS_Face& face) {
  TopExp_Explorer edge(face, TopAbs_EDGE);
  while (edge.More() && !BRep_Tool::Degenerated(TopoDS::Edge(edge.Current()))) edge.Next();
  return edge.More();
}

// The surface with its normal on the side of the face's own.
Handle(Geom_Surface) Aligned(const TopoDS_Face& face, const Handle(Geom_Surface) & surface) {
  const gp_Pnt2d inside = InnerParameter(face);
  const Sheet::Foot foot = Sheet(surface).FootOf(PointAt(face, inside), inside);
  // A reversed face has its outward normal against that of its surface, so there a negative
  // product is right. A forward face with a product of -1 gives true != false, and the surface is
  // turned; a reversed one gives true != true, and it stays.
  const bool turned = (OutwardNormal(face, inside).Dot(foot.normal) < 0) != (face.Orientation() == TopAbs_REVERSED);
  return turned ? surface->UReversed() : surface;
}

// Halfway across, whether or not the face has a hole there: of a face that goes nearly all the way around, the gap lies
// opposite.
gp_Pnt2d MiddleOf(const TopoDS_Face& face) {
  double u[2], v[2];
  BRepTools::UVBounds(face, u[0], u[1], v[0], v[1]);
  return {(u[0] + u[1]) / 2, (v[0] + v[1]) / 2};
}

// Whether the poles in the corners of a face are poles of its next surface, too.
bool KeepsPoles(const TopoDS_Face& face, const Handle(Geom_Surface) & next) {
  for (TopExp_Explorer it(face, TopAbs_EDGE); it.More(); it.Next()) {
    const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
    if (!BRep_Tool::Degenerated(edge)) continue;
    double first = 0, last = 0;
    // A pole edge has no length in space, so all of its parameters belong to one corner, and its
    // start is enough for the test.
    const gp_Pnt2d at = BRep_Tool::CurveOnSurface(edge, face, first, last)->Value(first);
    const gp_Pnt corner = BRep_Tool::Pnt(TopExp::FirstVertex(edge));
    if (next->Value(at.X(), at.Y()).Distance(corner) > 100 * LengthTolerance) return false;
  }
  return true;
}

// Alters the wires in place, so whatever shares them changes, too. The poles are gathered first
// because taking them out would upset the iteration, and the builder refuses to change a wire that
// is not free.
void TakePolesOut(const TopoDS_Face& face) {
  for (TopoDS_Iterator wires(face, false, false); wires.More(); wires.Next()) {
    TopoDS_Shape wire = wires.Value().Oriented(TopAbs_FORWARD);
    wire.Location({});
    std::vector<TopoDS_Shape> poles;
    for (TopoDS_Iterator edge(wire); edge.More(); edge.Next())
      if (BRep_Tool::Degenerated(TopoDS::Edge(edge.Value()))) poles.push_back(edge.Value());
    if (!poles.empty()) wire.Free(true);
    for (const TopoDS_Shape& pole : poles) BRep_Builder().Remove(wire, pole);
  }
}

}  // namespace

gp_Ax3 FrameBehind(const SurfaceForm& form, const TopoDS_Face& face) {
  gp_Ax3 frame(form.frame.Ax2());  // never left-handed
  // Points from the face to the axis and on to the far side. With the axis along Z through the
  // origin and the middle at (5, 0, 3), across is (-5, 0, 0): the parameters begin there, and the
  // middle of the face lies at half a turn. If the middle is on the axis, the frame keeps its own
  // direction.
  const gp_Vec away(PointAt(face, MiddleOf(face)), frame.Location());
  const gp_Vec across = away - away.Dot(frame.Direction()) * gp_Vec(frame.Direction());
  if (across.Magnitude() > LengthTolerance) frame.SetXDirection(across);
  return frame;
}

Handle(Geom_Surface) SurfaceOf(const SurfaceForm& form, const gp_Ax3& frame) {
  switch (form.kind) {
    case SurfaceKind::Plane:
      return new Geom_Plane(frame);
    case SurfaceKind::Cylinder:
      return new Geom_CylindricalSurface(frame, form.radius);
    case SurfaceKind::Cone:
      return new Geom_ConicalSurface(frame, form.halfAngle, form.radius);
    case SurfaceKind::Sphere:
      return new Geom_SphericalSurface(frame, form.radius);
    case SurfaceKind::Torus:
      return new Geom_ToroidalSurface(frame, form.radius, form.minorRadius);
    default:
      return {};
  }
}

Handle(Geom_Surface) SimpleSurfaceOf(const TopoDS_Face& face) {
  const Handle(Geom_Surface) surface = WholeSurfaceOf(face);
  if (surface->IsKind(STANDARD_TYPE(Geom_ElementarySurface))) return {};
  if (HasPole(face)) return {};  // it belongs to the form that it is on
  const SurfaceForm form = FormOf(face);
  return SurfaceOf(form, form.kind == SurfaceKind::Sphere ? gp_Ax3(form.frame.Ax2()) : FrameBehind(form, face));
}

KernelResult PutUnder(const TopoDS_Shape& solid, const std::vector<SurfaceChange>& changes, double allowed) {
  BRepBuilderAPI_Copy copy(solid, true);
  KernelResult result = StepOf({solid}, copy.Shape(), ImagesOf(copy));
  const BRep_Builder builder;
  for (const SurfaceChange& change : changes) {
    const Handle(Geom_Surface) next = Aligned(change.face, change.surface);
    const Sheet sheet(next);
    const gp_Pnt2d halfRound(std::numbers::pi, 0);  // where the parameters of a round surface do not begin again
    const gp_Pnt2d middle = MiddleOf(change.face);
    const bool keepsPoles = HasPole(change.face) && KeepsPoles(change.face, next);
    // Where the poles are kept, the old parameters are taken to suit the new surface, too, and the
    // search starts from the old middle.
    const gp_Pnt2d inside = sheet.FootOf(PointAt(change.face, middle), keepsPoles ? middle : halfRound).parameter;
    // The changes name faces of the given solid, but only their counterparts in the copy may be
    // altered.
    const TopoDS_Face face = TopoDS::Face(copy.ModifiedShape(change.face).Oriented(TopAbs_FORWARD));
    TopLoc_Location place;
    const Handle(Geom_Surface) old = BRep_Tool::Surface(face, place);
    if (!keepsPoles) TakePolesOut(face);
    for (TopExp_Explorer it(face, TopAbs_EDGE); it.More(); it.Next()) {
      const TopoDS_Edge& edge = TopoDS::Edge(it.Current());
      double first = 0, last = 0;
      if (BRep_Tool::Degenerated(edge)) {  // keeps its parameters
        const Handle(Geom2d_Curve) pole = BRep_Tool::CurveOnSurface(edge, face, first, last);
        // A null curve takes the old image off the edge, so the pole's curve has to be fetched
        // before this.
        builder.UpdateEdge(edge, Handle(Geom2d_Curve)(), old, place, BRep_Tool::Tolerance(edge));
        AddImage(edge, pole, next, {});
        builder.Range(edge, next, {}, first, last);
        continue;
      }
      const Handle(Geom_Curve) curve = BRep_Tool::Curve(edge, first, last);
      const gp_Pnt2d hint = sheet.FootOf(curve->Value((first + last) / 2), inside).parameter;
      const Handle(Geom2d_Curve) image = ImageOn(sheet, {curve, first, last}, hint);
      builder.UpdateEdge(edge, Handle(Geom2d_Curve)(), old, place, BRep_Tool::Tolerance(edge));
      AddImage(edge, image, next, {});
      double gap = 0;
      constexpr int Places = 100;
      constexpr double Between = 1.2;  // what the gap may be more between these places
      for (int i = 0; i <= Places; i++) {
        const double t = first + i * (last - first) / Places;
        const gp_Pnt2d on = image->Value(t);
        gap = std::max(gap, curve->Value(t).Distance(next->Value(on.X(), on.Y())));
      }
      const double before = BRep_Tool::Tolerance(edge);
      // With 0.01 allowed and a tolerance of 0.02 before, the limit is 0.03: a gap of 0.025
      // passes, and the edge gets a tolerance of 1.2 * 0.025 = 0.03.
      if (gap > std::max(allowed, 1.5 * before))
        throw KernelFailure("The new surface misses its neighbours.", {change.face});
      builder.UpdateEdge(edge, Between * gap);  // never makes it smaller
      // A corner must reach at least as far as the edges that end there, hence the little extra
      // and the comparison with the edge's own tolerance.
      for (TopoDS_Iterator end(edge); end.More(); end.Next())
        builder.UpdateVertex(TopoDS::Vertex(end.Value()), std::max(1.01 * Between * gap, BRep_Tool::Tolerance(edge)));
    }
    builder.UpdateFace(face, next, {}, BRep_Tool::Tolerance(face));
  }
  if (!BRepCheck_Analyzer(result.shape).IsValid()) throw KernelFailure("The new surfaces lie too far off.");
  return result;
}

}  // namespace kernel
