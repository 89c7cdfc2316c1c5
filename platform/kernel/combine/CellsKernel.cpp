/*
 * Sorts cells into a compound by falling dimension: solids, skins, wires, then points. A map of
 * all that has been placed grows with each addition, so a later kind takes only what no earlier
 * part contains. The order of these stages is therefore essential.
 */
#include "CellsKernel.h"

#include <ShapeAnalysis_FreeBounds.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_HSequenceOfShape.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Shell.hxx>

#include "CompoundKernel.h"
#include "FaceGraph.h"

inline namespace kernel {

namespace {

// The kernel notes in a solid what lies inside it and does not divide it.
TopoDS_Shape WithoutInnerParts(const TopoDS_Shape& solid) {
  TopoDS_Shape bare = solid.EmptyCopied();
  int left = 0;
  for (TopoDS_Iterator part(solid); part.More(); part.Next()) {
    const TopExp_Explorer face(part.Value(), TopAbs_FACE);
    const bool isBorder = face.More() && face.Current().Orientation() != TopAbs_INTERNAL;
    isBorder ? BRep_Builder().Add(bare, part.Value()) : void(left++);
  }
  // The solid itself comes back when nothing was dropped, so that it stays the same shape for
  // others.
  return left ? bare : solid;
}

std::vector<TopoDS_Shape> SkinsOf(const std::vector<TopoDS_Shape>& faces) {
  std::vector<TopoDS_Shape> skins;
  const FaceGraph graph(CompoundOf(faces));
  for (const std::vector<int>& piece : PiecesOf(graph)) {
    TopoDS_Shell skin;
    BRep_Builder().MakeShell(skin);
    for (const int face : piece) BRep_Builder().Add(skin, graph.Face(face));
    skins.push_back(skin);
  }
  return skins;
}

}  // namespace

TopoDS_Shape ArrangeCells(const TopoDS_Shape& cells) {
  TopoDS_Compound all = CompoundOf({});
  TopTools_IndexedMapOfShape placed;
  const auto add = [&](const TopoDS_Shape& part) {
    BRep_Builder().Add(all, part);
    TopExp::MapShapes(part, placed);
  };
  const auto rest = [&](TopAbs_ShapeEnum kind) {
    // A copy, so that a cell met twice is listed once without counting as placed yet.
    TopTools_IndexedMapOfShape known = placed;
    std::vector<TopoDS_Shape> left;
    for (TopExp_Explorer cell(cells, kind); cell.More(); cell.Next())
      if (const int before = known.Extent(); known.Add(cell.Current()) > before) left.push_back(cell.Current());
    return left;
  };
  // Only the bare solid is noted as placed. What was dropped from it turns up again below as a
  // loose face, edge or point.
  for (const TopoDS_Shape& solid : rest(TopAbs_SOLID)) add(WithoutInnerParts(solid));
  for (const TopoDS_Shape& skin : SkinsOf(rest(TopAbs_FACE))) add(skin);

  Handle(TopTools_HSequenceOfShape) edges = new TopTools_HSequenceOfShape, wires = new TopTools_HSequenceOfShape;
  for (const TopoDS_Shape& edge : rest(TopAbs_EDGE)) edges->Append(edge.Oriented(TopAbs_FORWARD));
  // With the shared flag set, edges join only at a common vertex and not merely where their ends
  // lie close.
  if (!edges->IsEmpty()) ShapeAnalysis_FreeBounds::ConnectEdgesToWires(edges, LengthTolerance, Standard_True, wires);
  for (const TopoDS_Shape& wire : *wires) add(wire);
  for (const TopoDS_Shape& point : rest(TopAbs_VERTEX)) add(point);
  return all;
}

}  // namespace kernel
