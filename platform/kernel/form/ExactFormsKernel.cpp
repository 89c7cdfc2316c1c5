/*
 * Finds planes, cylinders, cones, balls and tori among free-form faces, and lines and circles
 * among free-form edges, and puts them in place of the free forms. SimpleSurfacesOf proposes
 * surfaces. WithSurfacesBelowEdges puts them into a new solid, whose own edges and faces
 * MakeFormsPlain and then MakeArcsRound change in place, with the given solid as the part to
 * spare. WithFittingSurfaces narrows a list that fails as a whole down to the changes that the
 * solid bears. WithExactForms and WithExactSweeps run this chain with a tight tolerance, and map
 * faces through the history from one step to the next.
 */
#include "ExactFormsKernel.h"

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
#include <Geom_ElementarySurface.hxx>
#include <Geom_Line.hxx>
#include <Geom_Plane.hxx>
#include <Geom_SurfaceOfLinearExtrusion.hxx>
#include <Geom_SurfaceOfRevolution.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <gce_MakeCirc.hxx>
#include <numbers>
#include <span>

#include "Cells.h"
#include "CrossingKernel.h"
#include "DivideClosedKernel.h"
#include "FaceRange.h"
#include "GainKernel.h"
#include "NormalFormKernel.h"
#include "OrNoneKernel.h"
#include "ResurfaceKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SoundKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// Flat bounds how far sampled points may lie from the plane or line that replaces their form.
// Round does so for circles, and for the gap between a curve and its image on a surface.
constexpr double Flat = 1e-7, Round = 1e-5;

// A null curve makes UpdateEdge remove the image that the edge has on the surface of this face.
// The tolerance is the one that the edge has already, so it does not grow.
void ForgetCurveOn(const TopoDS_Face& face, const TopoDS_Edge& edge) {
  BRep_Builder().UpdateEdge(edge, Handle(Geom2d_Curve)(), face, BRep_Tool::Tolerance(edge));
}

// The normal keeps its side. Edges that others know, too, keep their images on the old surface.
void MakePlane(const TopoDS_Face& face, const TopTools_IndexedMapOfShape& known) {
  const Handle(Geom_Surface) surface = BRep_Tool::Surface(face);
  const FaceRange range(face);
  const gp_Pnt2d inner = range.At(0.5, 0.5);
  GeomLProp_SLProps middle(surface, inner.X(), inner.Y(), 1, Precision::Confusion());
  if (!middle.IsNormalDefined()) return;
  const gp_Pln plane(middle.Value(), middle.Normal());
  // The whole grid is measured before anything changes, so a face that turns out to be curved is
  // left untouched.
  for (const gp_Pnt2d& at : range.Grid({0, 0.125, 0.25, 0.375, 0.5, 0.625, 0.75, 0.875, 1}))
    if (plane.Distance(PointAt(face, at)) > Flat) return;
  // This has to come before the new plane goes in: images are looked up by the surface of the
  // face, and the old ones could not be reached through it afterwards.
  for (const TopoDS_Edge& edge : EachEdge(face))
    if (!known.Contains(edge)) ForgetCurveOn(face, edge);
  // BRep_Tool::Surface has already applied the location of the face, so the plane goes in with an
  // empty one.
  BRep_Builder().UpdateFace(face, new Geom_Plane(plane), TopLoc_Location(), BRep_Tool::Tolerance(face));
}

// Straight, and run through evenly.
bool IsLine(const Handle(Geom_Curve) & curve, double from, double to) {
  // The point at i eighths of the parameters must lie at i eighths of the way, not just somewhere
  // on the line. MakeLine stretches the images evenly, and they would run ahead of the line or
  // behind it if the curve had an uneven pace.
  constexpr int Steps = 8;
  const gp_Pnt start = curve->Value(from);
  const gp_Vec way(start, curve->Value(to));
  for (int i = 1; i < Steps; i++)
    if (curve->Value(from + (to - from) * i / Steps).Distance(start.Translated(way * i / Steps)) > Flat) return false;
  // A curve that ends where it starts has no direction to give to a line.
  return way.Magnitude() > Precision::Confusion();
}

// Gives an image the parameters of a line, which count length from 0 on. Edge and image must agree
// at each parameter, so the image cannot keep its old range.
Handle(Geom2d_Curve) Stretched(const Handle(Geom2d_Curve) & curve, double from, double to, double length) {
  Handle(Geom2d_BSplineCurve) spline = Geom2dConvert::CurveToBSplineCurve(new Geom2d_TrimmedCurve(curve, from, to));
  TColStd_Array1OfReal knots(1, spline->NbKnots());
  spline->Knots(knots);
  // With from 2, to 4 and a length of 10, a knot at 3 moves to (3 - 2) / (4 - 2) * 10 = 5. The
  // shape of the image stays, as only its knots change.
  for (double& knot : knots) knot = (knot - from) / (to - from) * length;
  spline->SetKnots(knots);
  return spline;
}

// Replaces the curve in the edge itself, so every face that shares the edge sees the line. Edges
// without a curve in space, and those that have a line, are left alone.
void MakeLine(const TopoDS_Edge& edge, const TopTools_ListOfShape& faces) {
  double from = 0, to = 0;
  const Handle(Geom_Curve) curve = BRep_Tool::Curve(edge, from, to);
  if (curve.IsNull() || !Handle(Geom_Line)::DownCast(curve).IsNull() || !IsLine(curve, from, to)) return;
  BRep_Builder builder;
  const gp_Pnt start = curve->Value(from);
  const gp_Vec way(start, curve->Value(to));
  const double tolerance = BRep_Tool::Tolerance(edge);
  // Images on planes are dropped rather than stretched; MakeFormsPlain builds them anew for the
  // new flat faces once all lines are in.
  for (const TopoDS_Shape& face : faces)
    if (IsFlat(TopoDS::Face(face))) ForgetCurveOn(TopoDS::Face(face), edge);
  // What is left are images on curved surfaces. An edge along a seam has two of them on one
  // surface, and both need the new range.
  for (const Handle(BRep_CurveRepresentation) & image : Handle(BRep_TEdge)::DownCast(edge.TShape())->Curves()) {
    if (!image->IsCurveOnSurface()) continue;
    image->PCurve(Stretched(image->PCurve(), from, to, way.Magnitude()));
    if (image->IsCurveOnClosedSurface()) image->PCurve2(Stretched(image->PCurve2(), from, to, way.Magnitude()));
  }
  builder.UpdateEdge(edge, new Geom_Line(start, way), tolerance);
  // Sets the range for the line and the images together, so it has to follow both the stretching
  // and the new curve.
  builder.Range(edge, 0, way.Magnitude());
}

// An arc, from its start on, where a free curve is one; nothing for other curves.
std::optional<CurvePiece> ArcOf(const TopoDS_Edge& edge) {
  const auto [curve, first, last] = PieceOf(edge);
  if (Handle(Geom_BSplineCurve)::DownCast(curve).IsNull()) return {};
  const CurveForm form = FormOf(edge, Round);
  constexpr double Widest = 1e5;  // mm: the kernel crosses walls along wider arcs for minutes
  if (form.kind != CurveKind::Circle || form.radius > Widest) return {};
  gp_Pnt start;
  gp_Vec along;
  curve->D1(first, start, along);
  // The circle starts at the start of the curve, and its normal is chosen so that it turns the way
  // the curve runs. The arc thus begins at 0 and its end is a positive angle.
  const gp_Vec across(form.frame.Location(), start);
  const gp_Circ circle(gp_Ax2(form.frame.Location(), across.Crossed(along), across), form.radius);
  // A half circle ends at pi. A closed curve ends where it starts, at about 0, which would be an
  // empty arc, so it is taken as a whole turn.
  const double end = ElCLib::Parameter(circle, curve->Value(last));
  return CurvePiece{new Geom_Circle(circle), 0, end > Precision::Angular() ? end : 2 * std::numbers::pi};
}

}  // namespace

// Three passes whose order matters: planes first, since MakeLine asks which faces are flat; then
// lines; then images on the new planes, which need the final curves. The changes go into the
// shared cells themselves, so the list of faces and the map of edges hold throughout.
void MakeFormsPlain(const TopoDS_Shape& fresh, const TopoDS_Shape& before) {
  const TopTools_IndexedMapOfShape old = CellsIn(before);
  const std::vector<TopoDS_Face> faces = FacesIn(fresh);
  TopTools_IndexedDataMapOfShapeListOfShape edges;
  TopExp::MapShapesAndAncestors(fresh, TopAbs_EDGE, TopAbs_FACE, edges);
  for (const TopoDS_Face& face : faces)
    if (!old.Contains(face) && !IsFlat(face)) MakePlane(face, old);
  for (int i = 1; i <= edges.Extent(); i++)
    if (!old.Contains(edges.FindKey(i))) MakeLine(TopoDS::Edge(edges.FindKey(i)), edges(i));
  for (const TopoDS_Face& face : faces)
    if (!old.Contains(face) && IsFlat(face))
      for (const TopoDS_Edge& edge : EachEdge(face)) BRepLib::BuildPCurveForEdgeOnPlane(edge, face);
}

// All images are made and measured before the edge is touched, so it keeps its curve and images
// when the answer is false.
bool LeadAlong(const CurvePiece& piece, const TopoDS_Edge& edge, const TopTools_ListOfShape& faces) {
  struct Image {
    TopoDS_Edge edge;  // as the face has it: halves of one surface may see it on either side of a seam
    Handle(Geom_Surface) surface;
    Handle(Geom2d_Curve) curve;
  };
  std::vector<Image> images;
  for (const TopoDS_Shape& face : faces)
    for (TopExp_Explorer own(face.Oriented(TopAbs_FORWARD), TopAbs_EDGE); own.More(); own.Next()) {
      // IsSame ignores orientation, so a seam edge is found twice in its face, and each find
      // yields the image for its own side.
      if (!own.Current().IsSame(edge)) continue;
      const TopoDS_Edge& there = TopoDS::Edge(own.Current());
      const Handle(Geom_Surface) surface = BRep_Tool::Surface(TopoDS::Face(face));
      double first = 0, last = 0;
      // The face is taken forward here as in the loop above; a reversed one would swap the two
      // images of a seam.
      const Handle(Geom2d_Curve) old =
          BRep_Tool::CurveOnSurface(there, TopoDS::Face(face.Oriented(TopAbs_FORWARD)), first, last);
      images.push_back({there, surface, ImageOn(Sheet(surface), piece, old->Value((first + last) / 2))});
    }
  const double tolerance = BRep_Tool::Tolerance(edge);
  const auto fits = [&](const Image& image) {  // a free form may end a little beside the curve
    // An edge with a tolerance of 1e-6 is held to 1e-5, one with 1e-3 to its own 1e-3.
    return GapOf(piece, image.curve, image.surface) <= std::max(Round, tolerance);
  };
  if (!std::ranges::all_of(images, fits)) return false;
  DropImages(edge);
  BRep_Builder().UpdateEdge(edge, piece.curve, tolerance);
  for (const Image& image : images) AddImage(image.edge, image.curve, image.surface, {});
  BRep_Builder().Range(edge, piece.first, piece.last);
  AdmitDeviation(edge);
  return true;
}

void MakeArcsRound(const TopoDS_Shape& fresh, const TopoDS_Shape& before) {
  const TopTools_IndexedMapOfShape old = CellsIn(before, TopAbs_EDGE);
  TopTools_IndexedDataMapOfShapeListOfShape edges;
  TopExp::MapShapesAndAncestors(fresh, TopAbs_EDGE, TopAbs_FACE, edges);
  for (int i = 1; i <= edges.Extent(); i++) {
    const TopoDS_Edge& edge = TopoDS::Edge(edges.FindKey(i));
    if (BRep_Tool::Degenerated(edge) || old.Contains(edge)) continue;
    // The answer is not needed: an edge whose circle does not lie on its faces keeps its free
    // curve.
    if (const std::optional<CurvePiece> arc = ArcOf(edge)) LeadAlong(*arc, edge, edges(i));
  }
}

namespace {

// The bound for WithExactForms and WithExactSweeps, both for finding a form and for checking it
// again.
constexpr double Exact = 1e-6;

// The direction around which the surface runs in a circle there.
std::optional<gp_Dir> AxisAlong(const TopoDS_Face& face, const gp_Pnt2d& a, const gp_Pnt2d& b, const gp_Pnt2d& c) {
  // Three points on a line give no circle, and so no axis.
  const gce_MakeCirc circle(PointAt(face, a), PointAt(face, b), PointAt(face, c));
  return circle.IsDone() ? std::optional(circle.Value().Axis().Direction()) : std::nullopt;
}

// Whether a ball around this axis has its poles where the face has them, and no other one within it.
bool SuitsPoles(const SurfaceForm& ball, const gp_Dir& axis, const TopoDS_Face& face) {
  constexpr double Beside = 0.01;  // of the radius: a border cannot be told from one through the pole
  const auto offAxis = [&](const gp_Pnt& point) {
    // The axis has length 1, so the cross product is the distance of the point from it.
    return gp_Vec(ball.frame.Location(), point).Crossed(axis).Magnitude();
  };
  // A degenerated edge is a pole of the face, and must fall on the axis of the ball.
  for (const TopoDS_Edge& edge : EachEdge(face)) {
    if (BRep_Tool::Degenerated(edge) && offAxis(BRep_Tool::Pnt(TopExp::FirstVertex(edge))) > LengthTolerance)
      return false;
  }
  if (HasPole(face)) return true;
  // Without a pole of its own, the face must keep clear of both poles of the ball, where it would
  // need a degenerated edge that it lacks. With a radius of 50, each place has to be at least 0.5
  // from the axis.
  const std::vector<gp_Pnt2d> places = FaceRange(face).Spread(9);
  return std::ranges::none_of(places, [&](auto& at) { return offAxis(PointAt(face, at)) < Beside * ball.radius; });
}

// The form of a ball leaves its axis open. Tried in turn are the circles in which the face runs
// along its first and its second parameter, then a direction square to the one towards the middle
// of the face, which puts that middle on the equator, as far from the poles as can be. The first
// that suits is taken.
std::optional<gp_Dir> AxisOfBall(const SurfaceForm& ball, const TopoDS_Face& face) {
  const FaceRange range(face);
  const gp_Dir outwards(gp_Vec(ball.frame.Location(), PointAt(face, range.At(0.5, 0.5))));
  for (const std::optional<gp_Dir>& axis : {AxisAlong(face, range.At(0.1, 0.5), range.At(0.5, 0.5), range.At(0.9, 0.5)),
                                            AxisAlong(face, range.At(0.5, 0.1), range.At(0.5, 0.5), range.At(0.5, 0.9)),
                                            std::optional(gp_Ax2(ball.frame.Location(), outwards).XDirection())})
    if (axis && SuitsPoles(ball, *axis, face)) return axis;
  return {};
}

// Also between the places by which its form was found.
bool IsExact(const SurfaceChange& change) {
  const Sheet sheet(change.surface);
  const auto isOn = [&](const gp_Pnt& point, double tolerance) {
    const gp_Pnt2d foot = *FootOnSimple(sheet.Adaptor(), point);
    return change.surface->Value(foot.X(), foot.Y()).Distance(point) <= tolerance;
  };
  constexpr int Along = 20;
  const std::vector<gp_Pnt2d> places = FaceRange(change.face).Spread(Along);
  if (!std::ranges::all_of(places, [&](auto& at) { return isOn(PointAt(change.face, at), Exact); })) return false;
  for (const TopoDS_Edge& edge : EachEdge(change.face)) {
    if (BRep_Tool::Degenerated(edge)) continue;
    const BRepAdaptor_Curve curve(edge);
    const double first = curve.FirstParameter(), last = curve.LastParameter();
    // Takes 21 places on each edge. The edge may lie beside the surface by its own tolerance, too:
    // with 1e-4, the limit is 1.01e-4.
    for (int i = 0; i <= Along; i++)
      if (!isOn(curve.Value(first + i * (last - first) / Along), Exact + BRep_Tool::Tolerance(edge))) return false;
  }
  return true;
}

}  // namespace

// Sweeps count as free even where they run in the shape of a cylinder or cone, since only their
// type is asked.
bool IsFree(const TopoDS_Face& face) {
  return !WholeSurfaceOf(face)->IsKind(STANDARD_TYPE(Geom_ElementarySurface));
}

std::vector<SurfaceChange> SimpleSurfacesOf(const std::vector<TopoDS_Face>& faces,
                                            const std::function<double(const TopoDS_Face&)>& toleranceOf) {
  std::vector<std::pair<SurfaceForm, Handle(Geom_Surface)>> forms;
  std::vector<SurfaceChange> surfaces;
  for (const TopoDS_Face& face : faces) {
    if (!IsFree(face)) continue;
    const double tolerance = toleranceOf(face);
    SurfaceForm form = FormOf(face, tolerance);
    if (form.kind == SurfaceKind::Free) continue;
    const bool isBall = form.kind == SurfaceKind::Sphere;
    if (isBall) {
      // A ball without a fitting axis is skipped, and the face keeps its surface.
      const std::optional<gp_Dir> axis = AxisOfBall(form, face);
      if (!axis) continue;
      form.frame = gp_Ax3(form.frame.Location(), *axis);
    } else if (HasPole(face) && form.kind != SurfaceKind::Cone) {
      continue;
    }
    // Faces of one form get the very same surface object, that of the first of them. Balls must
    // agree in their axis as well, as otherwise the poles would be in the wrong place for the
    // later face.
    auto known = std::ranges::find_if(forms, [&](const auto& each) {
      return SameSurface(each.first, form, tolerance) &&
             (!isBall || each.first.frame.Direction().IsParallel(form.frame.Direction(), SameDirection));
    });
    if (known == forms.end()) known = forms.insert(forms.end(), {form, SurfaceOf(form, FrameBeside(form, face))});
    surfaces.push_back({face, known->second});
  }
  return surfaces;
}

KernelResult WithSurfacesBelowEdges(const TopoDS_Shape& solid, const std::vector<SurfaceChange>& changes,
                                    double allowed) {
  // Also the answer on failure. FittingSurfaces::Put recognises it by its unchanged shape.
  KernelResult same{solid};
  if (changes.empty()) return same;
  return OrNone([&] {
           const KernelResult simple = PutUnder(solid, changes, allowed);
           MakeFormsPlain(simple.shape, solid);
           MakeArcsRound(simple.shape, solid);
           return ChangeIsSound(solid, simple.shape) ? std::optional(simple) : std::nullopt;
         })
      .value_or(same);
}

namespace {

// Puts in as many changes as the solid bears, by halving lists that fail. Among eight changes with
// a single bad one, this takes seven attempts: 8, 4, 4, 2, 2, 1 and 1.
class FittingSurfaces {
 public:
  // Larger solids get fewer attempts: 200 with 100 faces, none with more than 20000, and then each
  // change is left over.
  FittingSurfaces(const TopoDS_Shape& solid, double allowed)
      : _Result{solid}, _Allowed(allowed), _Attempts(Effort / std::max(1, CellsIn(solid, TopAbs_FACE).Extent())) {}

  void Put(std::span<const SurfaceChange> changes) {
    std::vector<SurfaceChange> now;
    // The changes name faces of the first solid, while earlier successes have replaced some of
    // them, so each is looked up by its images in the present result.
    for (const SurfaceChange& change : changes)
      for (const TopoDS_Face& face : ImagesOf(std::vector{change.face}, *_Result.history))
        now.push_back({face, change.surface});
    // Without attempts left, the present result stands in for the next one, which reads as a
    // failure below.
    const KernelResult next = _Attempts-- > 0 ? WithSurfacesBelowEdges(_Result.shape, now, _Allowed) : _Result;
    if (!next.shape.IsSame(_Result.shape)) return _Result.Then(next);
    if (changes.size() == 1 || _Attempts < 1) {
      for (const SurfaceChange& change : changes) _Left.push_back(change.face);
      return;
    }
    // The second half builds on what the first has achieved. Five changes part into two and three.
    Put(changes.first(changes.size() / 2));
    Put(changes.subspan(changes.size() / 2));
  }
  const KernelResult& GetResult() const { return _Result; }
  const std::vector<TopoDS_Face>& GetLeft() const { return _Left; }

 private:
  static constexpr int Effort = 20000;  // faces that are looked at, those of the whole solid each time
  KernelResult _Result;
  double _Allowed;
  int _Attempts;
  std::vector<TopoDS_Face> _Left;
};

}  // namespace

KernelResult WithFittingSurfaces(const TopoDS_Shape& solid, const std::vector<SurfaceChange>& changes, double allowed,
                                 std::vector<TopoDS_Face>* left) {
  FittingSurfaces fitting(solid, allowed);
  // An empty list must not reach Put: it changes nothing, and would be halved into empty lists
  // until the attempts run out.
  if (!changes.empty()) fitting.Put(changes);
  if (left) *left = fitting.GetLeft();
  return fitting.GetResult();
}

static KernelResult WithExactFaces(const TopoDS_Shape& shape, const std::vector<TopoDS_Face>& faces) {
  std::vector<SurfaceChange> changes = SimpleSurfacesOf(faces, [](const TopoDS_Face&) { return Exact; });
  std::erase_if(changes, [](const SurfaceChange& change) { return !IsExact(change); });
  return WithFittingSurfaces(shape, changes, 2 * Exact);
}

KernelResult WithExactForms(const TopoDS_Shape& solid) {
  return WithExactFaces(solid, FacesIn(solid));
}

// A sweep of a piece of a circle or line ends with that; of the whole one it goes on as far as faces need. Null when it
// does, or is one of a free form.
static Handle(Geom_Surface) SweepThatGoesOn(const TopoDS_Face& face) {
  const auto sweep = Handle(Geom_SweptSurface)::DownCast(WholeSurfaceOf(face));
  if (sweep.IsNull()) return {};
  const Handle(Geom_Curve) whole = Untrimmed(sweep->BasisCurve());
  if (whole == sweep->BasisCurve() || whole->IsKind(STANDARD_TYPE(Geom_BoundedCurve))) return {};
  if (const auto turned = Handle(Geom_SurfaceOfRevolution)::DownCast(sweep); !turned.IsNull())
    return new Geom_SurfaceOfRevolution(whole, turned->Axis());
  return new Geom_SurfaceOfLinearExtrusion(whole, sweep->Direction());
}

// Faces that are a simple form get that first. Those still swept afterwards are found by their
// images, and get a sweep of the whole circle or line where theirs was only a piece.
KernelResult WithExactSweeps(const TopoDS_Shape& shape, std::vector<TopoDS_Face> faces) {
  std::erase_if(
      faces, [](const TopoDS_Face& face) { return !WholeSurfaceOf(face)->IsKind(STANDARD_TYPE(Geom_SweptSurface)); });
  KernelResult result = WithExactFaces(shape, faces);
  std::vector<SurfaceChange> longer;
  for (const TopoDS_Face& face : ImagesOf(faces, *result.history))
    if (const Handle(Geom_Surface) surface = SweepThatGoesOn(face); !surface.IsNull())
      longer.push_back({face, surface});
  // Works on the shape of the first step, from which the longer sweeps were taken, and joins both
  // histories into one.
  result.Then(WithFittingSurfaces(result.shape, longer, 2 * Exact));
  return result;
}

}  // namespace kernel
