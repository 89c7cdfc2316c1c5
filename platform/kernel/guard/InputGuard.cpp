/*
 * Remembers the curve lists of all edges of a shape and finds out later which of them were written
 * to. This works because the edges held here share their data with the input and the outcome. The
 * outcome must get its own edges first, while the new images are still there; only then are the
 * old lists put back. That also empties the memory, so that the destructor finds nothing left to
 * do.
 */
#include "InputGuard.h"

#include <BRepTools_ReShape.hxx>
#include <BRep_CurveRepresentation.hxx>
#include <BRep_GCurve.hxx>
#include <BRep_ListIteratorOfListOfCurveRepresentation.hxx>
#include <Geom2d_Curve.hxx>
#include <Geom_Plane.hxx>
#include <TopoDS_Iterator.hxx>

#include "KernelBasics.h"
#include "StoredCurves.h"

inline namespace kernel {

namespace {

bool AreSame(const Handle(BRep_CurveRepresentation) & a, const Handle(BRep_CurveRepresentation) & b) {
  // Curves and surfaces are compared as objects, not by their geometry. Once the types are equal,
  // what is asked of the one below holds for the other too.
  if (a->DynamicType() != b->DynamicType() || a->Location() != b->Location()) return false;
  if (a->IsCurve3D()) return a->Curve3D() == b->Curve3D();
  if (!a->IsCurveOnSurface()) return true;  // meshes and marks of smoothness
  if (a->Surface() != b->Surface() || a->PCurve() != b->PCurve()) return false;
  // A seam has two images on the same surface, one for each side.
  if (a->IsCurveOnClosedSurface() && a->PCurve2() != b->PCurve2()) return false;
  const auto one = Handle(BRep_GCurve)::DownCast(a), other = Handle(BRep_GCurve)::DownCast(b);
  return one->First() == other->First() && one->Last() == other->Last();
}

// New images on other surfaces do no harm.
bool IsUntouched(const BRep_ListOfCurveRepresentation& kept, const BRep_ListOfCurveRepresentation& now) {
  return std::ranges::all_of(kept, [&](const auto& old) {
    return std::ranges::any_of(now, [&](const auto& each) { return AreSame(old, each); });
  });
}

// Nobody needs them, and with them the kernel finds faults in borders that were right without.
void DropNewImagesOnPlanes(const BRep_ListOfCurveRepresentation& kept, BRep_ListOfCurveRepresentation& now) {
  // Removing moves the iterator on to the next entry by itself; a further step would skip one.
  for (BRep_ListIteratorOfListOfCurveRepresentation each(now); each.More();) {
    const Handle(BRep_CurveRepresentation)& curve = each.Value();
    const bool isNew = std::ranges::none_of(kept, [&](const auto& old) { return AreSame(old, curve); });
    if (isNew && curve->IsCurveOnSurface() && curve->Surface()->IsKind(STANDARD_TYPE(Geom_Plane)))
      now.Remove(each);
    else
      each.Next();
  }
}

}  // namespace

InputGuard::InputGuard(const TopoDS_Shape& input) {
  TopTools_IndexedMapOfShape edges;
  TopExp::MapShapes(input, TopAbs_EDGE, edges);
  // The map holds an edge between two faces once, and counts from 1.
  for (int i = 1; i <= edges.Extent(); i++) {
    Kept& kept = _Kept.emplace_back(Kept{edges(i), {}});
    // Copies, as an algorithm may also change an entry in place, which a list of the same handles
    // would not show.
    for (const Handle(BRep_CurveRepresentation) & curve : StoredCurvesOf(edges(i))) kept.curves.Append(curve->Copy());
  }
}

void InputGuard::Restore() {
  for (Kept& kept : _Kept) {
    BRep_ListOfCurveRepresentation& now = StoredCurvesOf(kept.edge);
    if (!IsUntouched(kept.curves, now)) now = kept.curves;
    // After a full restore both lists are equally long and nothing is dropped. With 3 kept and 5
    // now, one of the new ones on a plane, 4 remain.
    if (now.Extent() > kept.curves.Extent()) DropNewImagesOnPlanes(kept.curves, now);
  }
  _Kept.clear();
}

KernelResult InputGuard::Separated(const KernelResult& outcome) {
  TopTools_IndexedMapOfShape edges;
  TopExp::MapShapes(outcome.shape, TopAbs_EDGE, edges);
  const Handle(BRepTools_ReShape) changes = new BRepTools_ReShape;
  bool any = false;
  for (const Kept& kept : _Kept) {
    if (!edges.Contains(kept.edge) || IsUntouched(kept.curves, StoredCurvesOf(kept.edge))) continue;
    // Taken forward, because the iterator below applies the orientation of the edge to its
    // vertices: those of a reversed one would come out swapped.
    const TopoDS_Shape old = kept.edge.Oriented(TopAbs_FORWARD);
    // The copy takes the curves along, with the new images, but no vertices. The old ones are
    // added, so that neighbouring edges still meet there.
    TopoDS_Shape own = old.EmptyCopied();
    for (TopoDS_Iterator vertex(old); vertex.More(); vertex.Next()) BRep_Builder().Add(own, vertex.Value());
    changes->Replace(old, own);
    any = true;
  }
  const KernelResult result = any ? WithExchanged(outcome, *changes) : outcome;
  Restore();
  return result;
}

KernelResult WithExchanged(const KernelResult& outcome, BRepTools_ReShape& cells) {
  KernelResult exchanged{cells.Apply(outcome.shape)};
  exchanged.history = cells.History();
  // The history is still shared with the given outcome here; the next step makes a copy before it
  // appends, so that the outcome stays as it was.
  KernelResult result = outcome;
  result.Then(exchanged);
  return result;
}

}  // namespace kernel
