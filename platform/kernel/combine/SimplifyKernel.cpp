#include "SimplifyKernel.h"

#include <BRepBuilderAPI_Copy.hxx>
#include <TopTools_MapOfShape.hxx>

#include "FaceGraph.h"
#include "GuardedKernel.h"
#include "InputGuard.h"
#include "KernelBasics.h"
#include "OutcomeKernel.h"
#include "SurfaceFormKernel.h"
#include "SurfaceMerger.h"

inline namespace kernel {

namespace {

Handle(ShapeUpgrade_UnifySameDomain)
    Merged(const TopoDS_Shape& shape, double tolerance, const std::vector<TopoDS_Shape>& across) {
  const Handle(ShapeUpgrade_UnifySameDomain) unifier = new SurfaceMerger(shape);
  unifier->SetLinearTolerance(tolerance);
  TopTools_IndexedMapOfShape going;
  for (const TopoDS_Shape& cell : across) TopExp::MapShapes(cell, going);
  TopTools_MapOfShape kept;
  for (const TopAbs_ShapeEnum type : {TopAbs_EDGE, TopAbs_VERTEX})
    for (TopExp_Explorer cell(shape, type); cell.More() && !across.empty(); cell.Next())
      if (!going.Contains(cell.Current())) kept.Add(cell.Current());
  unifier->KeepShapes(kept);
  unifier->Build();
  return unifier;
}

// Halves of a round face that merge with those of another one can come out inside out, and the kernel's merger damages
// the old faces on the way: it shows on a copy.
bool MergesSoundly(const TopoDS_Shape& shape, double tolerance, const std::vector<TopoDS_Shape>& across) {
  const FaceGraph graph(shape);
  const bool allFlat = std::ranges::all_of(across, [&](const TopoDS_Shape& edge) {
    const int link = graph.FindLink(edge);
    return link < 0 || FormOf(graph.Face(graph.Links()[link].first)).kind == SurfaceKind::Plane;
  });
  if (allFlat) return true;
  BRepBuilderAPI_Copy copy(shape, Standard_False);
  std::vector<TopoDS_Shape> same;
  for (const TopoDS_Shape& cell : across) same.push_back(copy.ModifiedShape(cell));
  return NewFacesAreSound(copy.Shape(), Merged(copy.Shape(), tolerance, same)->Shape());
}

}  // namespace

KernelResult Simplify(const TopoDS_Shape& shape, double tolerance, const std::vector<TopoDS_Shape>& across) {
  CheckGiven({shape});
  return Guarded("the body cannot be simplified", {shape}, [&] {
    if (!MergesSoundly(shape, tolerance, across)) throw KernelFailure("the faces do not merge", across);
    InputGuard guard(shape);
    const Handle(ShapeUpgrade_UnifySameDomain) unifier = Merged(shape, tolerance, across);
    const Handle(BRepTools_History) history = unifier->History();
    return guard.Separated(OutcomeOf({shape}, unifier->Shape(),
                                     {[&](const TopoDS_Shape& cell) { return history->Modified(cell); },
                                      [&](const TopoDS_Shape& cell) { return history->Generated(cell); }}));
  });
}

}  // namespace kernel
