#include "WellFormedKernel.h"

#include <BRep_CurveRepresentation.hxx>
#include <BRep_GCurve.hxx>
#include <BRep_ListIteratorOfListOfCurveRepresentation.hxx>
#include <BRep_TEdge.hxx>
#include <BRep_TFace.hxx>
#include <BRep_TVertex.hxx>
#include <TopoDS_ListOfShape.hxx>
#include <TopoDS_TShape.hxx>
#include <cmath>
#include <unordered_set>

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
template struct Access<&TopoDS_TShape::myShapes>;

bool HasGeometry(const Handle(BRep_CurveRepresentation) & curve) {
  if (curve.IsNull()) return false;
  if (curve->IsCurveOnSurface() && (curve->Surface().IsNull() || curve->PCurve().IsNull())) return false;
  if (curve->IsCurveOnClosedSurface() && curve->PCurve2().IsNull()) return false;
  if (curve->IsRegularity() && (curve->Surface().IsNull() || curve->Surface2().IsNull())) return false;
  const auto bounded = Handle(BRep_GCurve)::DownCast(curve);
  return bounded.IsNull() || bounded->First() <= bounded->Last();
}

bool HasGeometry(const TopoDS_Shape& shape) {
  switch (shape.ShapeType()) {
    case TopAbs_FACE: {
      const auto face = Handle(BRep_TFace)::DownCast(shape.TShape());
      return !face.IsNull() && !face->Surface().IsNull() && std::isfinite(face->Tolerance());
    }
    case TopAbs_EDGE: {
      const auto edge = Handle(BRep_TEdge)::DownCast(shape.TShape());
      if (edge.IsNull() || !std::isfinite(edge->Tolerance())) return false;
      bool runsSomewhere = false;
      for (BRep_ListIteratorOfListOfCurveRepresentation curve(edge->Curves()); curve.More(); curve.Next()) {
        if (!HasGeometry(curve.Value())) return false;
        const bool isInSpace = curve.Value()->IsCurve3D() && !curve.Value()->Curve3D().IsNull();
        runsSomewhere = runsSomewhere || isInSpace || curve.Value()->IsCurveOnSurface();
      }
      return runsSomewhere;
    }
    case TopAbs_VERTEX: {
      const auto vertex = Handle(BRep_TVertex)::DownCast(shape.TShape());
      if (vertex.IsNull()) return false;
      const gp_Pnt& at = vertex->Pnt();
      return std::isfinite(at.X() + at.Y() + at.Z()) && std::isfinite(vertex->Tolerance());
    }
    default:
      return true;
  }
}

bool IsWellFormed(const TopoDS_Shape& shape, std::unordered_set<const void*>& known, int depth) {
  constexpr int Deepest = 64;  // compounds within compounds
  if (shape.IsNull() || depth > Deepest || shape.Orientation() < TopAbs_FORWARD ||
      shape.Orientation() > TopAbs_EXTERNAL)
    return false;
  if (!known.insert(shape.TShape().get()).second) return true;
  if (!HasGeometry(shape)) return false;
  for (const TopoDS_Shape& part : (*shape.TShape()).*PartsOfShape()) {
    if (part.IsNull()) return false;
    const bool fits = part.ShapeType() > shape.ShapeType() ||
                      (shape.ShapeType() == TopAbs_COMPOUND && part.ShapeType() == TopAbs_COMPOUND);
    if (!fits || !IsWellFormed(part, known, depth + 1)) return false;
  }
  return true;
}

}  // namespace

bool IsWellFormed(const TopoDS_Shape& shape) {
  std::unordered_set<const void*> known;
  return IsWellFormed(shape, known, 0);
}

}  // namespace kernel
