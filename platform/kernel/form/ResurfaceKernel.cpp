#include "ResurfaceKernel.h"

#include <BRepTools_ReShape.hxx>
#include <Geom2d_Line.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <TopTools_MapOfShape.hxx>
#include <numbers>

#include "CrossingKernel.h"
#include "OutcomeKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"
#include "SurfaceFormKernel.h"

inline namespace kernel {

namespace {

// The surface with its normal on the side of the face's own. Each face has its own copy: the kernel takes an edge
// between two faces on one surface for a seam.
Handle(Geom_Surface) Aligned(const TopoDS_Face& face, const Handle(Geom_Surface) & surface) {
  const gp_Pnt2d inside = InnerParameter(face);
  const Sheet::Foot foot = Sheet(surface).FootOf(PointAt(face, inside), inside);
  const bool turned = (OutwardNormal(face, inside).Dot(foot.normal) < 0) != (face.Orientation() == TopAbs_REVERSED);
  return turned ? surface->UReversed() : Handle(Geom_Surface)::DownCast(surface->Copy());
}

// Halfway across, whether or not the face has a hole there: of a face that goes nearly all the way around, the gap lies
// opposite.
gp_Pnt2d MiddleOf(const TopoDS_Face& face) {
  double u[2], v[2];
  BRepTools::UVBounds(face, u[0], u[1], v[0], v[1]);
  return {(u[0] + u[1]) / 2, (v[0] + v[1]) / 2};
}

// Whether the poles in the corners of a face are poles of its next surface, too.
bool KeepsPoles(const TopoDS_Face& face, const Sheet& next) {
  if (next.Type() != GeomAbs_Sphere && next.Type() != GeomAbs_Cone) return false;
  for (const TopoDS_Edge& edge : EachEdge(face)) {
    if (!BRep_Tool::Degenerated(edge)) continue;
    const gp_Pnt corner = BRep_Tool::Pnt(TopExp::FirstVertex(edge));
    const gp_Pnt2d at = next.FootOf(corner, {}).parameter;
    if (next.Surface()->Value(at.X() + std::numbers::pi, at.Y()).Distance(corner) > 100 * LengthTolerance) return false;
  }
  return true;
}

// The image of an edge, as it runs around its forward face.
struct BorderImage {
  TopoDS_Edge edge;
  gp_Pnt2d start, end;

  BorderImage(const TopoDS_Edge& edge, const Handle(Geom2d_Curve) & image, double first, double last)
      : edge(edge), start(image->Value(first)), end(image->Value(last)) {
    if (edge.Orientation() == TopAbs_REVERSED) std::swap(start, end);
  }
};

// At a pole, the border goes on from where one edge ends to where the next one starts.
void LayPole(const TopoDS_Edge& pole, const std::vector<BorderImage>& border, const Handle(Geom_Surface) & surface) {
  const TopoDS_Vertex at = TopExp::FirstVertex(pole);
  const auto before =
      std::ranges::find_if(border, [&](auto& one) { return TopExp::LastVertex(one.edge, true).IsSame(at); });
  const auto after =
      std::ranges::find_if(border, [&](auto& one) { return TopExp::FirstVertex(one.edge, true).IsSame(at); });
  if (before == border.end() || after == border.end()) throw KernelFailure("No border leads to a pole.", {pole});
  gp_Pnt2d start = before->end, end(after->start.X(), start.Y());
  if (pole.Orientation() == TopAbs_REVERSED) std::swap(start, end);
  if (start.Distance(end) < Precision::PConfusion()) throw KernelFailure("No border turns at a pole.", {pole});
  AddImage(pole, new Geom2d_Line(start, gp_Dir2d(gp_Vec2d(start, end))), surface, {});
  BRep_Builder().Range(pole, 0, start.Distance(end));
}

void TakePolesOut(const TopoDS_Face& face) {
  for (TopoDS_Iterator wires(face, false, false); wires.More(); wires.Next()) {
    TopoDS_Shape wire = wires.Value().Oriented(TopAbs_FORWARD);
    wire.Location({});
    std::vector<TopoDS_Shape> poles;
    for (const TopoDS_Edge& edge : EachPart<TopoDS_Edge>(wire))
      if (BRep_Tool::Degenerated(edge)) poles.push_back(edge);
    if (!poles.empty()) wire.Free(true);
    for (const TopoDS_Shape& pole : poles) BRep_Builder().Remove(wire, pole);
  }
}

// The solid with new corners on the faces that change, and so with new edges and faces around these. All else stays the
// same object.
KernelResult WithOwnCorners(const TopoDS_Shape& solid, const std::vector<SurfaceChange>& changes) {
  BRepTools_ReShape exchanged;
  TopTools_MapOfShape corners;
  for (const SurfaceChange& change : changes)
    for (const TopoDS_Vertex& each : EachVertex(change.face)) {
      const TopoDS_Shape corner = each.Oriented(TopAbs_FORWARD);
      if (corners.Add(corner)) exchanged.Replace(corner, corner.EmptyCopied());
    }
  return StepOf(solid, exchanged);
}

}  // namespace

double GapOf(const CurvePiece& curve, const Handle(Geom2d_Curve) & image, const Handle(Geom_Surface) & surface) {
  constexpr int Places = 100;
  double gap = 0;
  for (int i = 0; i <= Places; i++) {
    const double t = curve.first + i * (curve.last - curve.first) / Places;
    const gp_Pnt2d on = image->Value(t);
    gap = std::max(gap, curve.curve->Value(t).Distance(surface->Value(on.X(), on.Y())));
  }
  return gap;
}

bool HasPole(const TopoDS_Face& face) {
  return std::ranges::any_of(EachEdge(face), BRep_Tool::Degenerated);
}

gp_Ax3 FrameBeside(const SurfaceForm& form, const TopoDS_Face& face) {
  gp_Ax3 frame(form.frame.Ax2());  // never left-handed
  const gp_Vec axis(frame.Direction());
  const auto across = [&](const gp_Pnt& point) {
    const gp_Vec away(frame.Location(), point);
    return away - away.Dot(axis) * axis;
  };
  const gp_Vec middle = across(PointAt(face, MiddleOf(face)));
  if (form.kind == SurfaceKind::Plane || middle.Magnitude() < LengthTolerance) return frame;
  constexpr int Places = 8;  // along an edge
  double farthest = 0;       // against the turn, from the middle of the face
  for (const TopoDS_Edge& edge : EachEdge(face)) {
    if (BRep_Tool::Degenerated(edge)) continue;
    const auto [curve, first, last] = PieceOf(edge);
    for (int i = 0; i <= Places; i++)
      if (const gp_Vec way = across(curve->Value(first + i * (last - first) / Places));
          way.Magnitude() > LengthTolerance)
        farthest = std::min(farthest, middle.AngleWithRef(way, axis));
  }
  frame.SetXDirection(middle.Rotated(gp_Ax1({}, axis), farthest));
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

// The new surface of a face, and a place inside that.
struct Underlay {
  Handle(Geom_Surface) surface;
  Sheet sheet;
  gp_Pnt2d inside;

  Underlay(const TopoDS_Face& face, const Handle(Geom_Surface) & next) : surface(Aligned(face, next)), sheet(surface) {
    // Where the parameters of a round surface do not begin again.
    const gp_Pnt2d halfRound(std::numbers::pi, sheet.Type() == GeomAbs_Torus ? std::numbers::pi : 0);
    inside = sheet.FootOf(PointAt(face, MiddleOf(face)), halfRound).parameter;
  }
};

// A border of the face gets its image on the new surface, and reaches both sides. Refused where it would have to reach
// farther than allowed, or half as far again as before.
static BorderImage LayBorder(const TopoDS_Edge& edge, const Underlay& under, double allowed,
                             const TopoDS_Face& culprit) {
  double first = 0, last = 0;
  const Handle(Geom_Curve) curve = BRep_Tool::Curve(edge, first, last);
  const gp_Pnt2d hint = under.sheet.FootOf(curve->Value((first + last) / 2), under.inside).parameter;
  const Handle(Geom2d_Curve) image = ImageOn(under.sheet, {curve, first, last}, hint);
  AddImage(edge, image, under.surface, {});
  constexpr double Between = 1.2;  // what the gap may be more between the places where it was measured
  const double gap = GapOf({curve, first, last}, image, under.surface);
  if (gap > std::max(allowed, 1.5 * BRep_Tool::Tolerance(edge)))
    throw KernelFailure("The new surface misses its neighbours.", {culprit});
  const BRep_Builder builder;
  builder.UpdateEdge(edge, Between * gap);  // never makes it smaller
  for (const TopoDS_Vertex& end : EachPart<TopoDS_Vertex>(edge))
    builder.UpdateVertex(end, std::max(1.01 * Between * gap, BRep_Tool::Tolerance(edge)));
  return {edge, image, first, last};
}

KernelResult PutUnder(const TopoDS_Shape& solid, const std::vector<SurfaceChange>& changes, double allowed) {
  KernelResult result = WithOwnCorners(solid, changes);
  std::set<const Geom_Surface*> left;  // other halves may stay on the old surface
  TopTools_MapOfShape changing;
  for (const SurfaceChange& change : changes) changing.Add(change.face);
  for (const TopoDS_Face& face : EachFace(solid))
    if (!changing.Contains(face)) left.insert(BRep_Tool::Surface(face).get());
  const BRep_Builder builder;
  for (const SurfaceChange& change : changes) {
    const Underlay under(change.face, change.surface);
    const TopoDS_Face face = TopoDS::Face(result.history->Modified(change.face).First().Oriented(TopAbs_FORWARD));
    TopLoc_Location place;
    const Handle(Geom_Surface) old = BRep_Tool::Surface(face, place);
    const auto forget = [&](const TopoDS_Edge& edge) {
      if (!left.contains(old.get()))
        builder.UpdateEdge(edge, Handle(Geom2d_Curve)(), old, place, BRep_Tool::Tolerance(edge));
    };
    if (!KeepsPoles(change.face, under.sheet)) TakePolesOut(face);
    std::vector<BorderImage> border;
    std::vector<TopoDS_Edge> poles;
    for (const TopoDS_Edge& edge : EachEdge(face)) {
      if (BRep_Tool::Degenerated(edge)) {
        poles.push_back(edge);
        continue;
      }
      forget(edge);
      border.push_back(LayBorder(edge, under, allowed, change.face));
    }
    for (const TopoDS_Edge& pole : poles) {
      forget(pole);
      LayPole(pole, border, under.surface);
    }
    builder.UpdateFace(face, under.surface, {}, BRep_Tool::Tolerance(face));
  }
  return result;
}

}  // namespace kernel
