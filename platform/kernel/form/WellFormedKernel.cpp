/*
 * Looks for the first thing in a shape that the kernel could stumble over and names it in a short
 * text, or gives null where it finds none. `FlawSearch` goes down from part to part: first the
 * place of each, then its own geometry, then its parts, and on request the border of a face once
 * its parts have passed. The `IsSomewhere` functions tell whether numbers, curves, surfaces and
 * places lie within reach. `IsWellFormed` leaves the borders out; `FindFlaw` looks at them and may
 * skip parts that the caller knows.
 */
#include "WellFormedKernel.h"

#include <BRep_CurveRepresentation.hxx>
#include <BRep_GCurve.hxx>
#include <BRep_ListIteratorOfListOfCurveRepresentation.hxx>
#include <BRep_TEdge.hxx>
#include <BRep_TFace.hxx>
#include <BRep_TVertex.hxx>
#include <Geom2d_BSplineCurve.hxx>
#include <Geom2d_TrimmedCurve.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_ElementarySurface.hxx>
#include <Geom_OffsetSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <Geom_SweptSurface.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <TopoDS_ListOfShape.hxx>
#include <TopoDS_TShape.hxx>
#include <TopoDS_Vertex.hxx>

#include "KernelBasics.h"

inline namespace kernel {

namespace {

// The kernel's iterator looks the orientation of each part up in a table, whatever it is. Only this private list holds
// them as they were read.
using Parts = TopoDS_ListOfShape TopoDS_TShape::*;
Parts PartsOfShape();
template <Parts parts>
struct Access {
  friend Parts PartsOfShape() { return parts; }
};
// The language lets an explicit instantiation name a private member. This one also brings the body
// of `PartsOfShape` into being: without it, the call in `Find` would not link.
template struct Access<&TopoDS_TShape::myShapes>;

// --- Geometry that lies somewhere -------------------------------------------------------------------------------

// Ten thousand times as far as models reach: there the kernel never finds an end. Also false for no number at all.
bool IsSomewhere(double coordinate) {
  constexpr double Farthest = 1e10;
  return std::abs(coordinate) < Farthest;
}
bool IsSomewhere(const gp_XYZ& point) {
  // One coordinate that is infinite or no number spoils the sum, and infinities of opposite signs
  // add up to no number.
  return IsSomewhere(point.X() + point.Y() + point.Z());
}
bool IsSomewhere(const gp_XY& point) {
  return IsSomewhere(point.X() + point.Y());
}
bool IsSomewhere(const gp_Pnt& point) {
  return IsSomewhere(point.XYZ());
}
bool IsSomewhere(const gp_Pnt2d& point) {
  return IsSomewhere(point.XY());
}

template <class Spline, class Trimmed, class Curve>
bool IsSomewhere(const Handle(Curve) & curve, double first, double last) {
  const bool isBounded = !Precision::IsInfinite(first) && !Precision::IsInfinite(last);
  // A circle has a period of about 6.283: a range from 0 to 6.283 passes, one from 0 to 7 does
  // not. Ranges without ends are not held against the period.
  if (isBounded && curve->IsPeriodic() && last - first > curve->Period() + 1e-6) return false;  // round and round
  if (const auto trimmed = Handle(Trimmed)::DownCast(curve); !trimmed.IsNull())
    return trimmed->FirstParameter() < trimmed->LastParameter() &&
           IsSomewhere<Spline, Trimmed, Curve>(trimmed->BasisCurve(), first, last);
  // Between its knots, a spline stays within the hull of its poles, so they answer for the whole
  // curve and the range is not needed.
  if (const auto spline = Handle(Spline)::DownCast(curve); !spline.IsNull())
    return std::ranges::all_of(spline->Poles(), [](const auto& pole) { return IsSomewhere(pole); });
  // A line without ends is tried at 0 and 1 instead, since an infinite parameter gives no usable
  // point.
  if (Precision::IsInfinite(first)) first = std::max(curve->FirstParameter(), 0.);
  if (Precision::IsInfinite(last)) last = std::min(curve->LastParameter(), 1.);
  return IsSomewhere(curve->Value(first)) && IsSomewhere(curve->Value(last));
}
bool IsSomewhere(const Handle(Geom_Curve) & curve, double first, double last) {
  return IsSomewhere<Geom_BSplineCurve, Geom_TrimmedCurve, Geom_Curve>(curve, first, last);
}
bool IsSomewhere(const Handle(Geom2d_Curve) & curve, double first, double last) {
  return IsSomewhere<Geom2d_BSplineCurve, Geom2d_TrimmedCurve, Geom2d_Curve>(curve, first, last);
}

bool IsSomewhere(const Handle(Geom_Surface) & surface) {
  if (const auto trimmed = Handle(Geom_RectangularTrimmedSurface)::DownCast(surface); !trimmed.IsNull())
    return IsSomewhere(trimmed->BasisSurface());
  if (const auto parallel = Handle(Geom_OffsetSurface)::DownCast(surface); !parallel.IsNull())
    return std::isfinite(parallel->Offset()) && IsSomewhere(parallel->BasisSurface());
  if (const auto swept = Handle(Geom_SweptSurface)::DownCast(surface); !swept.IsNull())
    return IsSomewhere(swept->Direction().XYZ()) &&
           IsSomewhere(swept->BasisCurve(), -Precision::Infinite(), Precision::Infinite());
  if (const auto spline = Handle(Geom_BSplineSurface)::DownCast(surface); !spline.IsNull()) {
    gp_XYZ sum;  // no finite one when any of them is none
    for (int u = 1; u <= spline->NbUPoles(); u++)
      for (int v = 1; v <= spline->NbVPoles(); v++) sum += spline->Pole(u, v).XYZ();
    return IsSomewhere(sum);
  }
  const auto simple = Handle(Geom_ElementarySurface)::DownCast(surface);
  // The point of a plane is worked out without its normal, so the axis is looked at on its own.
  return (simple.IsNull() || IsSomewhere(simple->Axis().Direction().XYZ())) && IsSomewhere(surface->Value(0.5, 0.5));
}

bool IsSomewhere(const TopLoc_Location& location) {
  if (location.IsIdentity()) return true;
  const gp_Trsf& place = location.Transformation();
  // A mirrored place has the factor -1 and passes; one with 1.001 does not. The determinant also
  // catches a matrix that stretches or squashes volumes while its factor says 1.
  return IsSomewhere(place.TranslationPart()) && std::abs(std::abs(place.ScaleFactor()) - 1) < 1e-9 &&
         std::abs(std::abs(place.VectorialPart().Determinant()) - 1) < 1e-6;
}

// --- What parts have --------------------------------------------------------------------------------------------

const char* FindFlaw(const Handle(BRep_CurveRepresentation) & curve) {
  static constexpr char Missing[] = "an edge lacks a curve", Nowhere[] = "an edge runs nowhere";
  if (curve.IsNull()) return Missing;
  if (curve->IsCurveOnSurface() && (curve->Surface().IsNull() || curve->PCurve().IsNull())) return Missing;
  if (curve->IsCurveOnClosedSurface() && curve->PCurve2().IsNull()) return Missing;
  if (curve->IsRegularity() && (curve->Surface().IsNull() || curve->Surface2().IsNull())) return Missing;
  const auto bounded = Handle(BRep_GCurve)::DownCast(curve);
  // Records without a range, such as those of regularity, have nothing more to look at.
  if (bounded.IsNull()) return nullptr;
  // The comparison below is negated so that a bound that is no number fails, too. From 2 to 1
  // fails, from 2 to 2 passes. Either both ends are infinite or none is, and images on a surface
  // need both.
  const double first = bounded->First(), last = bounded->Last();
  // Unbounded in space are curves that bound nothing.
  if (!(first <= last) || Precision::IsInfinite(first) != Precision::IsInfinite(last) ||
      (curve->IsCurveOnSurface() && Precision::IsInfinite(first)))
    return Nowhere;
  // A missing curve in space is no flaw of the record: whether the edge has any other is settled
  // in `FindFlawOfGeometry`.
  if (curve->IsCurve3D() && !curve->Curve3D().IsNull() && !IsSomewhere(curve->Curve3D(), first, last)) return Nowhere;
  if (curve->IsCurveOnSurface() && !IsSomewhere(curve->PCurve(), first, last)) return Nowhere;
  return curve->IsCurveOnClosedSurface() && !IsSomewhere(curve->PCurve2(), first, last) ? Nowhere : nullptr;
}

const char* FindFlawOfGeometry(const TopoDS_Shape& shape) {
  if (shape.ShapeType() == TopAbs_FACE) {
    const auto face = Handle(BRep_TFace)::DownCast(shape.TShape());
    if (face.IsNull() || face->Surface().IsNull()) return "a face lacks its surface";
    return std::isfinite(face->Tolerance()) && IsSomewhere(face->Surface()) ? nullptr : "a face lies nowhere";
  }
  if (shape.ShapeType() == TopAbs_EDGE) {
    const auto edge = Handle(BRep_TEdge)::DownCast(shape.TShape());
    if (edge.IsNull() || !std::isfinite(edge->Tolerance())) return "an edge runs nowhere";
    bool runsSomewhere = false;  // a pole of its face has no way in space
    for (BRep_ListIteratorOfListOfCurveRepresentation curve(edge->Curves()); curve.More(); curve.Next()) {
      if (const char* flaw = FindFlaw(curve.Value())) return flaw;
      // An image alone is enough only for an edge that is marked as degenerate.
      runsSomewhere = runsSomewhere || (curve.Value()->IsCurve3D() && !curve.Value()->Curve3D().IsNull()) ||
                      (curve.Value()->IsCurveOnSurface() && edge->Degenerated());
    }
    return runsSomewhere ? nullptr : "an edge lacks its curves";
  }
  if (shape.ShapeType() != TopAbs_VERTEX) return nullptr;
  const auto vertex = Handle(BRep_TVertex)::DownCast(shape.TShape());
  return !vertex.IsNull() && IsSomewhere(vertex->Pnt()) && std::isfinite(vertex->Tolerance()) ? nullptr
                                                                                              : "a corner lies nowhere";
}

// Whether an edge runs somewhere else than its face: the kernel's algorithms would look for them beside each other.
// Rough files are a little off.
bool IsAstray(const TopoDS_Edge& edge, const TopoDS_Face& face) {
  constexpr double Rough = 1;  // mm
  double first = 0, last = 0, from = 0, to = 0;
  const Handle(Geom_Curve) curve = BRep_Tool::Curve(edge, first, last);
  // Without a curve in space, as at a pole, there is nothing to compare.
  if (curve.IsNull()) return false;
  const gp_Pnt point = curve->Value(first);
  const Handle(Geom_Surface) surface = BRep_Tool::Surface(face);
  // With tolerances of 0.01 the limit is 1 mm; an edge with 2.5 may be 2.5 mm off.
  const double near = std::max({Rough, BRep_Tool::Tolerance(edge), BRep_Tool::Tolerance(face)});
  // On a plane the distance is known without an image, so an edge there may lack one.
  if (const auto plane = Handle(Geom_Plane)::DownCast(surface); !plane.IsNull())
    return plane->Pln().Distance(point) > near;
  const Handle(Geom2d_Curve) image = BRep_Tool::CurveOnSurface(edge, face, from, to);
  if (image.IsNull()) return true;
  // Curve and image run the same way, so their starts have to meet. Only this one point is
  // compared.
  const gp_Pnt2d at = image->Value(from);
  return surface->Value(at.X(), at.Y()).Distance(point) > near;
}

// Edges inside of a face border nothing.
const char* FindFlawOfBorder(const TopoDS_Face& face) {
  // The kernel numbers forward and reversed first, then internal and external.
  const auto borders = [](const TopoDS_Shape& part) { return part.Orientation() <= TopAbs_REVERSED; };
  int edges = 0;
  std::uintptr_t open = 0;  // corners where edges end, less those where they start
  for (TopoDS_Iterator wire(face, false); wire.More(); wire.Next())
    for (TopoDS_Iterator it(wire.Value(), false); it.More() && borders(wire.Value()); it.Next()) {
      if (!borders(it.Value()) || it.Value().ShapeType() != TopAbs_EDGE) continue;
      const TopoDS_Edge& edge = TopoDS::Edge(it.Value());
      // Takes the orientation into account: a reversed edge starts at its last corner.
      const TopoDS_Vertex start = TopExp::FirstVertex(edge, true), end = TopExp::LastVertex(edge, true);
      double first = 0, last = 0;
      BRep_Tool::Range(edge, first, last);
      if (start.IsNull() || end.IsNull() || !IsSomewhere(first) || !IsSomewhere(last)) return "an edge has no ends";
      if (IsAstray(edge, face)) return "an edge runs beside its face";
      edges++;
      // Edges from A to B, B to C and C to A add and subtract each address once, which leaves 0;
      // without the last one, C - A remains. The sum may wrap around, as unsigned numbers do so
      // without loss. A seam that is run through both ways cancels itself.
      open += reinterpret_cast<std::uintptr_t>(end.TShape().get());
      open -= reinterpret_cast<std::uintptr_t>(start.TShape().get());
    }
  return edges == 0 ? "a face has no border" : open != 0 ? "the border of a face does not close" : nullptr;
}

// Good for one search: a second one for the same shape would find it among those seen and report
// nothing.
class FlawSearch {
 public:
  explicit FlawSearch(bool needsBorders, std::function<bool(const TopoDS_Shape&)> isKnown = {})
      : _NeedsBorders(needsBorders), _IsKnown(std::move(isKnown)) {}

  const char* Find(const TopoDS_Shape& shape, int depth = 0) {
    constexpr int Deepest = 64;  // compounds within compounds
    static constexpr char Tangled[] = "parts do not belong where they are";
    // Comes first, as everything below relies on a shape that is there and on an orientation the
    // kernel has a table entry for. The depth keeps the recursion bounded.
    if (shape.IsNull() || depth > Deepest || shape.Orientation() < TopAbs_FORWARD ||
        shape.Orientation() > TopAbs_EXTERNAL)
      return Tangled;
    // Place and orientation belong to each use of a part, not to the part itself. They are looked
    // at before `_Seen` can end the search, even when a part comes up again.
    if (!IsSomewhere(shape.Location())) return "a part is scaled by its place, or has none";
    // Null is right for a part seen before: had it been flawed, the search would have ended there.
    // What is known is skipped with everything inside it.
    if (!_Seen.insert(shape.TShape().get()).second || (_IsKnown && _IsKnown(shape))) return nullptr;
    if (const char* flaw = FindFlawOfGeometry(shape)) return flaw;
    for (const TopoDS_Shape& part : (*shape.TShape()).*PartsOfShape()) {
      if (part.IsNull()) return Tangled;
      // The kernel numbers the types from compound to vertex, so parts need a higher number than
      // their owner: an edge fits into a wire, a face does not fit into an edge. Only compounds
      // may hold their own kind.
      const bool fits = part.ShapeType() > shape.ShapeType() ||
                        (shape.ShapeType() == TopAbs_COMPOUND && part.ShapeType() == TopAbs_COMPOUND);
      if (!fits) return Tangled;
      if (const char* flaw = Find(part, depth + 1)) return flaw;
    }
    // Has to follow the parts: the border check walks with the kernel's own iterators and computes
    // points on the curves, which needs sound orientations and geometry.
    return _NeedsBorders && shape.ShapeType() == TopAbs_FACE ? FindFlawOfBorder(TopoDS::Face(shape)) : nullptr;
  }

 private:
  const bool _NeedsBorders;
  const std::function<bool(const TopoDS_Shape&)> _IsKnown;
  std::unordered_set<const void*> _Seen;
};

}  // namespace

bool IsWellFormed(const TopoDS_Shape& shape) {
  return !FlawSearch(false).Find(shape);
}

// `isKnown` may be empty. The text is a constant, so the caller may keep the pointer and must not
// free it.
const char* FindFlaw(const TopoDS_Shape& shape, const std::function<bool(const TopoDS_Shape&)>& isKnown) {
  return FlawSearch(true, isKnown).Find(shape);
}

bool LiesSomewhere(const Handle(Geom_Surface) & surface) {
  return IsSomewhere(surface);
}
bool LiesSomewhere(const Handle(Geom_Curve) & curve) {
  // Infinite ends switch the test of the period off, so only the shape of the curve counts.
  return IsSomewhere(curve, -Precision::Infinite(), Precision::Infinite());
}

}  // namespace kernel
