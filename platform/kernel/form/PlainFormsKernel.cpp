/*
 * Finds planes, straight lines and arcs among the surfaces and curves of new cells and puts the
 * plain geometry in their place. Both entry points change the cells of `fresh` themselves instead
 * of returning a new shape, and pass over faces and edges found in `before` when they look for
 * candidates. A curve and its images on the surfaces share their parameters, so whenever a curve
 * is exchanged the images are stretched, dropped or made anew with it.
 */
#include "PlainFormsKernel.h"

#include <BRepLib.hxx>
#include <BRep_CurveRepresentation.hxx>
#include <BRep_TEdge.hxx>
#include <ElCLib.hxx>
#include <Geom2dConvert.hxx>
#include <Geom2d_BSplineCurve.hxx>
#include <Geom2d_TrimmedCurve.hxx>
#include <GeomLProp_SLProps.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_Circle.hxx>
#include <Geom_Line.hxx>
#include <Geom_Plane.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <numbers>

#include "Cells.h"
#include "DivideClosedKernel.h"
#include "KernelBasics.h"
#include "NormalFormKernel.h"
#include "ResurfaceKernel.h"
#include "SheetKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// Flat limits how far sampled points may lie from a plane or line; Round is the limit for arcs and
// their images.
constexpr double Flat = 1e-7, Round = 1e-5;

// A plane inside a trimmed surface does not count, so MakePlane will still replace it by the bare
// one.
bool IsPlane(const TopoDS_Face& face) {
  return !Handle(Geom_Plane)::DownCast(BRep_Tool::Surface(face)).IsNull();
}

// A null curve removes the image on this face's surface. It is found by that surface, so this must
// happen before the face gets another one.
void ForgetCurveOn(const TopoDS_Face& face, const TopoDS_Edge& edge) {
  BRep_Builder().UpdateEdge(edge, Handle(Geom2d_Curve)(), face, BRep_Tool::Tolerance(edge));
}

// The normal keeps its side. Edges that others know, too, keep their images on the old surface.
void MakePlane(const TopoDS_Face& face, const TopTools_IndexedMapOfShape& known) {
  constexpr int Steps = 8;
  const Handle(Geom_Surface) surface = BRep_Tool::Surface(face);
  double u[2], v[2];
  BRepTools::UVBounds(face, u[0], u[1], v[0], v[1]);
  GeomLProp_SLProps middle(surface, (u[0] + u[1]) / 2, (v[0] + v[1]) / 2, 1, Precision::Confusion());
  if (!middle.IsNormalDefined()) return;
  // Laid through the middle of the parameter range with the surface's own normal, which is what
  // keeps the side.
  const gp_Pln plane(middle.Value(), middle.Normal());
  // Samples 9 by 9 points over the whole parameter range of the face. The surface has to be flat
  // there even beyond the border.
  for (int i = 0; i <= Steps; i++)
    for (int j = 0; j <= Steps; j++)
      if (plane.Distance(surface->Value(u[0] + (u[1] - u[0]) * i / Steps, v[0] + (v[1] - v[0]) * j / Steps)) > Flat)
        return;
  for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next())
    if (!known.Contains(edge.Current())) ForgetCurveOn(face, TopoDS::Edge(edge.Current()));
  BRep_Builder().UpdateFace(face, new Geom_Plane(plane), TopLoc_Location(), BRep_Tool::Tolerance(face));
}

// Straight, and run through evenly.
bool IsLine(const Handle(Geom_Curve) & curve, double from, double to) {
  constexpr int Steps = 8;
  const gp_Pnt start = curve->Value(from);
  const gp_Vec way(start, curve->Value(to));
  // Compares seven inner points with evenly spaced ones. For parameters from 0 to 2 and a length
  // of 10, the point at 1 must lie 5 from the start. A straight curve with uneven speed fails,
  // because its images could not follow by a mere stretch.
  for (int i = 1; i < Steps; i++)
    if (curve->Value(from + (to - from) * i / Steps).Distance(start.Translated(way * i / Steps)) > Flat) return false;
  // A closed edge ends where it starts and gives no direction for a line.
  return way.Magnitude() > Precision::Confusion();
}

Handle(Geom2d_Curve) Stretched(const Handle(Geom2d_Curve) & curve, double from, double to, double length) {
  Handle(Geom2d_BSplineCurve) spline = Geom2dConvert::CurveToBSplineCurve(new Geom2d_TrimmedCurve(curve, from, to));
  TColStd_Array1OfReal knots(1, spline->NbKnots());
  spline->Knots(knots);
  // A line is measured by length from 0 on. With a range from 2 to 4 and a length of 10, the knot
  // 3 moves to 5. The poles stay, so the image keeps its shape.
  for (double& knot : knots) knot = (knot - from) / (to - from) * length;
  spline->SetKnots(knots);
  return spline;
}

void MakeLine(const TopoDS_Edge& edge, const TopTools_ListOfShape& faces) {
  double from = 0, to = 0;
  const Handle(Geom_Curve) curve = BRep_Tool::Curve(edge, from, to);
  if (curve.IsNull() || !Handle(Geom_Line)::DownCast(curve).IsNull() || !IsLine(curve, from, to)) return;
  BRep_Builder builder;
  const gp_Pnt start = curve->Value(from);
  const gp_Vec way(start, curve->Value(to));
  const double tolerance = BRep_Tool::Tolerance(edge);
  // Images on planes are not worth stretching: MakeFormsPlain builds them again at its end.
  for (const TopoDS_Shape& face : faces)
    if (IsPlane(TopoDS::Face(face))) ForgetCurveOn(TopoDS::Face(face), edge);
  for (const Handle(BRep_CurveRepresentation) & image : Handle(BRep_TEdge)::DownCast(edge.TShape())->Curves()) {
    if (!image->IsCurveOnSurface()) continue;
    image->PCurve(Stretched(image->PCurve(), from, to, way.Magnitude()));
    if (image->IsCurveOnClosedSurface()) image->PCurve2(Stretched(image->PCurve2(), from, to, way.Magnitude()));
  }
  // The direction is normalized, so the parameter is the distance from the start, and the range
  // ends at the length. Range also sets this for the stretched images.
  builder.UpdateEdge(edge, new Geom_Line(start, way), tolerance);
  builder.Range(edge, 0, way.Magnitude());
}

// An arc, from its start on, where a free curve is one; nothing for other curves.
std::optional<CurvePiece> ArcOf(const TopoDS_Edge& edge) {
  double first = 0, last = 0;
  const Handle(Geom_Curve) curve = BRep_Tool::Curve(edge, first, last);
  if (Handle(Geom_BSplineCurve)::DownCast(curve).IsNull()) return {};
  const CurveForm form = FormOf(edge, Round);
  constexpr double Widest = 1e5;  // mm: the kernel crosses walls along wider arcs for minutes
  if (form.kind != CurveKind::Circle || form.radius > Widest) return {};
  gp_Pnt start;
  gp_Vec along;
  curve->D1(first, start, along);
  // The axis points so that the circle runs the way the curve does, and its zero lies at the
  // start. A quarter arc thus ends at pi/2 whichever way it turns.
  const gp_Vec across(form.frame.Location(), start);
  const gp_Circ circle(gp_Ax2(form.frame.Location(), across.Crossed(along), across), form.radius);
  const double end = ElCLib::Parameter(circle, curve->Value(last));
  // A closed curve ends at its start and gets the parameter 0, which stands for a full turn here.
  return CurvePiece{new Geom_Circle(circle), 0, end > Precision::Angular() ? end : 2 * std::numbers::pi};
}

}  // namespace

void MakeFormsPlain(const TopoDS_Shape& fresh, const TopoDS_Shape& before) {
  TopTools_IndexedMapOfShape old, faces;
  TopTools_IndexedDataMapOfShapeListOfShape edges;
  TopExp::MapShapes(before, old);
  TopExp::MapShapes(fresh, TopAbs_FACE, faces);
  TopExp::MapShapesAndAncestors(fresh, TopAbs_EDGE, TopAbs_FACE, edges);
  // Planes come first, so that MakeLine already sees the new ones and drops the images there. The
  // images on planes come last, from the final curves.
  for (int i = 1; i <= faces.Extent(); i++)
    if (!old.Contains(faces(i)) && !IsPlane(TopoDS::Face(faces(i)))) MakePlane(TopoDS::Face(faces(i)), old);
  for (int i = 1; i <= edges.Extent(); i++)
    if (!old.Contains(edges.FindKey(i))) MakeLine(TopoDS::Edge(edges.FindKey(i)), edges(i));
  for (int i = 1; i <= faces.Extent(); i++) {
    const TopoDS_Face& face = TopoDS::Face(faces(i));
    if (old.Contains(face) || !IsPlane(face)) continue;
    // Takes in the edges known before: they get an image on the new plane beside the one they kept
    // on the old surface.
    for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next())
      BRepLib::BuildPCurveForEdgeOnPlane(TopoDS::Edge(edge.Current()), face);
  }
}

void MakeArcsRound(const TopoDS_Shape& fresh, const TopoDS_Shape& before) {
  const TopTools_IndexedMapOfShape old = CellsIn(before, TopAbs_EDGE);
  TopTools_IndexedDataMapOfShapeListOfShape edges;
  TopExp::MapShapesAndAncestors(fresh, TopAbs_EDGE, TopAbs_FACE, edges);
  const BRep_Builder builder;
  for (int i = 1; i <= edges.Extent(); i++) {
    const TopoDS_Edge& edge = TopoDS::Edge(edges.FindKey(i));
    const bool stays = BRep_Tool::Degenerated(edge) || old.Contains(edge);
    const std::optional<CurvePiece> arc = stays ? std::nullopt : ArcOf(edge);
    if (!arc) continue;
    struct Image {
      TopoDS_Edge edge;  // as the face has it: halves of one surface may see it on either side of a seam
      Handle(Geom_Surface) surface;
      Handle(Geom2d_Curve) curve;
    };
    // Collected before the edge is touched, since the middle of each old image is needed to make
    // the new one. Inside the loop `old` is that image, not the map of known edges.
    std::vector<Image> images;
    for (const TopoDS_Shape& face : edges(i))
      for (TopExp_Explorer own(face.Oriented(TopAbs_FORWARD), TopAbs_EDGE); own.More(); own.Next()) {
        // Goes through the face's own edges to get this one with the orientation it has there. A
        // seam is met in both orientations, and each needs its own image.
        if (!own.Current().IsSame(edge)) continue;
        const TopoDS_Edge& there = TopoDS::Edge(own.Current());
        const Handle(Geom_Surface) surface = BRep_Tool::Surface(TopoDS::Face(face));
        double first = 0, last = 0;
        const Handle(Geom2d_Curve) old =
            BRep_Tool::CurveOnSurface(there, TopoDS::Face(face.Oriented(TopAbs_FORWARD)), first, last);
        images.push_back({there, surface, ImageOn(Sheet(surface), *arc, old->Value((first + last) / 2))});
      }
    const double tolerance = BRep_Tool::Tolerance(edge);
    const auto fits = [&](const Image& image) {  // a free form may end a little beside the arc
      return GapOf(*arc, image.curve, image.surface) <= std::max(Round, tolerance);
    };
    // All or nothing: if one image lies too far off, the edge keeps its curve, and nothing has
    // been changed so far. An edge without faces has no images to compare and passes.
    if (!std::ranges::all_of(images, fits)) continue;
    // The old images go first, as they follow the old parameters. The range is set after the new
    // ones are in, so that it holds for them too.
    DropImages(edge);
    builder.UpdateEdge(edge, arc->curve, tolerance);
    for (const Image& image : images) AddImage(image.edge, image.curve, image.surface, {});
    builder.Range(edge, arc->first, arc->last);
    AdmitDeviation(edge);
  }
}

}  // namespace kernel
