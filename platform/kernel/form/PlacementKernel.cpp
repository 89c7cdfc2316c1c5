/*
 * Rebuilds a shape so that points, curves and surfaces themselves stand where locations had put
 * them. WithoutLocations first asks whether anything needs this; if so, a Settlement goes down the
 * shape, makes the parts before what holds them, and remembers the result for each cell and
 * surface, so what was shared stays shared. Faces on parallels to round surfaces or on closed
 * turned outlines get a plainer surface on the way, with the same parameters, so that the old
 * images can be taken over. The remembered cells then become the history.
 */
#include "PlacementKernel.h"

#include <Geom_BSplineCurve.hxx>
#include <Geom_OffsetSurface.hxx>
#include <Geom_SurfaceOfRevolution.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <TopTools_DataMapOfShapeShape.hxx>
#include <TopTools_MapOfShape.hxx>
#include <TopoDS_Vertex.hxx>

#include "FaceRange.h"
#include "OrNoneKernel.h"
#include "ShapeBasics.h"
#include "ShapeQueriesKernel.h"
#include "SheetKernel.h"

inline namespace kernel {

namespace {

// Walls of hollowed solids may come as parallels to round surfaces, which are round themselves, with the same
// parameters. Null for all others.
Handle(Geom_Surface) RoundParallel(const TopoDS_Face& face) {
  // The location is received but not applied: the result is in the surface's own place, and
  // SettledSurface moves it later.
  TopLoc_Location location;
  const auto parallel = Handle(Geom_OffsetSurface)::DownCast(BRep_Tool::Surface(face, location));
  if (parallel.IsNull()) return {};
  const Handle(Geom_Surface) grown = OrNone([&] {  // it may turn over
    return GrownSurface(parallel->BasisSurface(), parallel->Offset(), FaceRange(face).At(0.5, 0.5));
  });
  // A result that is still an offset surface would be no plainer than before.
  return grown.IsNull() || grown->IsKind(STANDARD_TYPE(Geom_OffsetSurface)) ? nullptr : grown;
}

// A closed outline that was turned about an axis, as one that goes on round and round: trimmed to one turn, or a spline
// that only happens to close, it makes the kernel divide the surface in the wrong places. Null for all others.
Handle(Geom_Curve) RoundOutline(const Handle(Geom_Curve) & outline) {
  const auto trimmed = Handle(Geom_TrimmedCurve)::DownCast(outline);
  const Handle(Geom_Curve) whole = trimmed.IsNull() ? outline : trimmed->BasisCurve();
  if (whole->IsPeriodic()) {
    // A circle trimmed from 0 to 2 pi spans its whole period and gives the bare circle. Trimmed
    // from 0 to pi it is an open outline and must stay trimmed. A periodic outline without a trim
    // is already as wanted, so there is nothing to replace.
    const bool isOneTurn = !trimmed.IsNull() && trimmed->LastParameter() - trimmed->FirstParameter() >
                                                    whole->Period() - Precision::PConfusion();
    return isOneTurn ? whole : nullptr;
  }
  // SetPeriodic changes the spline itself, and the input still uses this one, hence the copy.
  const auto spline = Handle(Geom_BSplineCurve)::DownCast(whole->Copy());
  if (spline.IsNull() || !spline->IsClosed()) return {};
  spline->SetPeriodic();
  return Handle(Geom_Curve)(spline);
}

Handle(Geom_Surface) RoundRevolution(const TopoDS_Face& face) {
  TopLoc_Location location;
  const auto turned = Handle(Geom_SurfaceOfRevolution)::DownCast(BRep_Tool::Surface(face, location));
  if (turned.IsNull()) return {};
  const Handle(Geom_Curve) outline = RoundOutline(turned->BasisCurve());
  return outline.IsNull() ? nullptr : new Geom_SurfaceOfRevolution(outline, turned->Axis());
}

// What says better than the face's own surface what it is, with the same parameters. Null where nothing does.
Handle(Geom_Surface) PlainerSurface(const TopoDS_Face& face) {
  const Handle(Geom_Surface) parallel = RoundParallel(face);
  return parallel.IsNull() ? RoundRevolution(face) : parallel;
}

// The children are seen with their own locations, without that of their parent, down to the
// vertices. One location anywhere below is enough.
bool HasLocation(const TopoDS_Shape& shape) {
  if (!shape.Location().IsIdentity()) return true;
  for (TopoDS_Iterator child(shape, false, false); child.More(); child.Next())
    if (HasLocation(child.Value())) return true;
  return false;
}

// Expects a face, though it takes any shape: the cast would throw for another kind.
bool NeedsOrder(const TopoDS_Shape& face) {
  return HasLocation(face) || !PlainerSurface(TopoDS::Face(face)).IsNull();
}

template <class Geometry>
Handle(Geometry) InPlace(const Handle(Geometry) & geometry, const TopLoc_Location& location) {
  // Missing geometry passes through as null, so callers need no test of their own.
  if (geometry.IsNull() || location.IsIdentity()) return geometry;
  const gp_Trsf& move = location.Transformation();
  // Ranges and images are taken over unchanged, but a scale would stretch the parameters of a line
  // or plane. Mirroring has the factor -1 and passes; a factor of 1.001 does not.
  if (std::abs(std::abs(move.ScaleFactor()) - 1) > 1e-9) throw KernelFailure("A part is scaled by its location.");
  return Handle(Geometry)::DownCast(geometry->Transformed(move));
}

// Makes anew what has a location, and what holds or bounds such a cell: the input keeps its own.
class Settlement {
 public:
  // Edges of a face that gets another surface need an image on that surface. They are marked even
  // if they have no location themselves, so that the image goes to a copy and the input's edge is
  // not touched.
  explicit Settlement(const TopoDS_Shape& shape) {
    for (const TopoDS_Face& face : EachFace(shape))
      if (NeedsOrder(face))
        for (const TopoDS_Edge& edge : EachEdge(face)) _Renewed.Add(edge);
  }

  TopoDS_Shape Settled(const TopoDS_Shape& shape) {
    // The map does not distinguish orientations. A cell is therefore made once, forward, and
    // handed out with the orientation asked for: two faces that run along an edge in opposite
    // directions get the same new edge.
    if (!_Settled.IsBound(shape)) _Settled.Bind(shape, Make(shape.Oriented(TopAbs_FORWARD)));
    return _Settled.Find(shape).Oriented(shape.Orientation());
  }
  const TopTools_DataMapOfShapeShape& All() const { return _Settled; }

 private:
  struct Surface {
    Handle(Geom_Surface) old;
    TopLoc_Location location;
    Handle(Geom_Surface) settled;
  };

  // Returns the very same cell if neither it nor anything in it has to change.
  TopoDS_Shape Make(const TopoDS_Shape& old);
  TopoDS_Shape MakeEdge(const TopoDS_Edge& old);
  TopoDS_Shape MakeEmptyFace(const TopoDS_Face& old);
  void AddImages(const TopoDS_Face& old, const TopoDS_Face& now);
  Handle(Geom_Surface) SettledSurface(const TopoDS_Face& face);

  TopTools_MapOfShape _Renewed;  // edges
  TopTools_DataMapOfShapeShape _Settled;
  // Searched by old surface and location together: the same surface in two places gives two
  // settled ones.
  std::vector<Surface> _Surfaces;
  BRep_Builder _Builder;
};

TopoDS_Shape Settlement::Make(const TopoDS_Shape& old) {
  if (old.ShapeType() == TopAbs_VERTEX) {
    if (old.Location().IsIdentity()) return old;
    TopoDS_Vertex vertex;
    // Pnt already includes the location, so the new vertex needs none.
    _Builder.MakeVertex(vertex, BRep_Tool::Pnt(TopoDS::Vertex(old)), BRep_Tool::Tolerance(TopoDS::Vertex(old)));
    return vertex;
  }
  if (old.ShapeType() == TopAbs_EDGE)
    return _Renewed.Contains(old) || HasLocation(old) ? MakeEdge(TopoDS::Edge(old)) : old;
  bool changed = !old.Location().IsIdentity() || (old.ShapeType() == TopAbs_FACE && NeedsOrder(old));
  std::vector<TopoDS_Shape> children;
  for (const TopoDS_Shape& child : EachPart(old)) {
    children.push_back(Settled(child));
    // The change climbs from the parts to the whole: one new edge makes its wire, its face and all
    // that holds them new.
    changed = changed || !children.back().IsEqual(child);
  }
  if (!changed) return old;
  TopoDS_Shape now = old.ShapeType() == TopAbs_FACE ? MakeEmptyFace(TopoDS::Face(old)) : old.EmptyCopied();
  // Cleared before the parts are added, because Add counts the place of a part from the location
  // of what holds it. The parts stand in their final place already.
  now.Location(TopLoc_Location());
  for (const TopoDS_Shape& child : children) _Builder.Add(now, child);
  // The new cell starts without this flag, whatever its parts are.
  now.Closed(old.Closed());
  if (old.ShapeType() == TopAbs_FACE) AddImages(TopoDS::Face(old), TopoDS::Face(now));
  return now;
}

// The new edge has vertices, curve, range and flags, but no images yet. AddImages supplies them
// when the face around it is made, which happens because the edge differs from the old one.
TopoDS_Shape Settlement::MakeEdge(const TopoDS_Edge& old) {
  double first = 0, last = 0;
  TopLoc_Location location;
  const Handle(Geom_Curve) curve = BRep_Tool::Curve(old, location, first, last);
  TopoDS_Edge edge;
  if (curve.IsNull())
    _Builder.MakeEdge(edge);
  else
    _Builder.MakeEdge(edge, InPlace(curve, location), BRep_Tool::Tolerance(old));
  for (const TopoDS_Shape& vertex : EachPart(old)) _Builder.Add(edge, Settled(vertex));
  // Without a curve in space, as at a pole, Curve yields no range, so it is read separately.
  if (curve.IsNull()) BRep_Tool::Range(old, first, last);
  _Builder.Range(edge, first, last);
  _Builder.UpdateEdge(edge, BRep_Tool::Tolerance(old));
  _Builder.Degenerated(edge, BRep_Tool::Degenerated(old));
  // The flags can be copied because the curve and its images keep their parameters.
  _Builder.SameRange(edge, BRep_Tool::SameRange(old));
  _Builder.SameParameter(edge, BRep_Tool::SameParameter(old));
  return edge;
}

Handle(Geom_Surface) Settlement::SettledSurface(const TopoDS_Face& face) {
  TopLoc_Location location;
  const Handle(Geom_Surface) old = BRep_Tool::Surface(face, location);
  const auto known = std::ranges::find_if(
      _Surfaces, [&](const Surface& surface) { return surface.old == old && surface.location == location; });
  // Faces that shared a surface find the same one here and go on sharing it.
  if (known != _Surfaces.end()) return known->settled;
  const Handle(Geom_Surface) plainer = PlainerSurface(face);
  return _Surfaces.emplace_back(Surface{old, location, InPlace(plainer.IsNull() ? old : plainer, location)}).settled;
}

// A face without a location keeps its surface: its other edges know that one.
TopoDS_Shape Settlement::MakeEmptyFace(const TopoDS_Face& old) {
  if (!NeedsOrder(old)) return old.EmptyCopied();
  TopoDS_Face face;
  _Builder.MakeFace(face, SettledSurface(old), BRep_Tool::Tolerance(old));
  _Builder.NaturalRestriction(face, BRep_Tool::NaturalRestriction(old));
  return face;
}

void Settlement::AddImages(const TopoDS_Face& old, const TopoDS_Face& now) {
  TopLoc_Location location;
  const Handle(Geom_Surface) surface = BRep_Tool::Surface(now, location);
  for (const TopoDS_Edge& each : EachEdge(old)) {
    // Forward, because on a seam the orientation decides which of the two images is returned.
    const TopoDS_Edge before = TopoDS::Edge(each.Oriented(TopAbs_FORWARD));
    const TopoDS_Edge edge = TopoDS::Edge(Settled(before));
    // An edge that was not renewed still has its images, and its face has kept the surface they
    // belong to: a face with a new surface has had its edges marked by the constructor.
    if (edge.IsSame(before)) continue;
    double first = 0, last = 0;
    Standard_Boolean isStored = false;  // planes need no images
    const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(before, old, first, last, &isStored);
    if (!isStored) continue;
    const double tolerance = BRep_Tool::Tolerance(before);
    // A seam needs both images in one call, the forward one first. Added one after the other, the
    // second would replace the first.
    if (BRep_Tool::IsClosed(before, old))
      _Builder.UpdateEdge(edge, image, BRep_Tool::CurveOnSurface(TopoDS::Edge(before.Reversed()), old, first, last),
                          surface, location, tolerance);
    else
      _Builder.UpdateEdge(edge, image, surface, location, tolerance);
    // Comes after the image, since the range is stored with it.
    _Builder.Range(edge, surface, location, first, last);
  }
}

}  // namespace

KernelResult WithoutLocations(const TopoDS_Shape& shape) {
  KernelResult result{shape};
  // The same shape with an empty history, and no Settlement is built.
  if (!HasLocation(shape) && std::ranges::none_of(EachFace(shape), NeedsOrder)) return result;
  Settlement settlement(shape);
  result.shape = settlement.Settled(shape);
  for (TopTools_DataMapOfShapeShape::Iterator each(settlement.All()); each.More(); each.Next())
    if (BRepTools_History::IsSupportedType(each.Key()) && !each.Key().IsSame(each.Value()))
      result.history->AddModified(each.Key(), each.Value());
  return result;
}

}  // namespace kernel
