/*
 * Rebuilds the faces that hold inner or outer-lying wires, edges or corners, leaving these out,
 * and exchanges them in the shape in one step. `HasLooseEdges` decides by orientation alone which
 * faces are touched, so that the others are not copied.
 */
#include "LooseEdgesKernel.h"

#include <BRepTools_ReShape.hxx>
#include <BRep_Builder.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS_Iterator.hxx>

#include "OutcomeKernel.h"

inline namespace kernel {

namespace {

bool IsLoose(const TopoDS_Shape& part) {
  return part.Orientation() == TopAbs_INTERNAL || part.Orientation() == TopAbs_EXTERNAL;
}

bool HasLooseEdges(const TopoDS_Shape& face) {
  // Orientations are read as stored, not combined with that of the face, which could hide or feign
  // a loose part.
  for (TopoDS_Iterator wire(face, false); wire.More(); wire.Next()) {
    if (IsLoose(wire.Value())) return true;
    for (TopoDS_Iterator edge(wire.Value(), false); edge.More(); edge.Next())
      if (IsLoose(edge.Value())) return true;
  }
  return false;
}

TopoDS_Shape BorderedOnly(const TopoDS_Shape& face) {
  const BRep_Builder builder;
  // Face and wires are filled while forward, since adding to a reversed one would turn the parts.
  // Their own orientations are put back at the end.
  TopoDS_Shape next = face.EmptyCopied().Oriented(TopAbs_FORWARD);
  for (TopoDS_Iterator wire(face.Oriented(TopAbs_FORWARD)); wire.More(); wire.Next()) {
    if (IsLoose(wire.Value())) continue;
    TopoDS_Shape border = wire.Value().EmptyCopied().Oriented(TopAbs_FORWARD);
    for (TopoDS_Iterator edge(wire.Value().Oriented(TopAbs_FORWARD)); edge.More(); edge.Next())
      if (!IsLoose(edge.Value())) builder.Add(border, edge.Value());
    // A wire of nothing but loose edges would leave an empty border.
    if (border.NbChildren() == 0) continue;
    border.Closed(true);
    builder.Add(next, border.Oriented(wire.Value().Orientation()));
  }
  return next.Oriented(face.Orientation());
}

}  // namespace

KernelResult WithoutLooseEdges(const TopoDS_Shape& shape) {
  const Handle(BRepTools_ReShape) exchanged = new BRepTools_ReShape;
  bool found = false;
  for (TopExp_Explorer face(shape, TopAbs_FACE); face.More(); face.Next())
    if (HasLooseEdges(face.Current())) {
      exchanged->Replace(face.Current(), BorderedOnly(face.Current()));
      found = true;
    }
  if (found) return StepOf(shape, *exchanged);
  KernelResult same;
  same.shape = shape;
  return same;
}

}  // namespace kernel
