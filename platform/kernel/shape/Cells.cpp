/*
 * Collects the cells of a shape as a map or a list, and turns faces into their numbers in a
 * FaceGraph; the list is a copy of the map, so both hold a cell once, in the same order.
 */
#include "Cells.h"

#include "ShapeBasics.h"

inline namespace kernel {

TopTools_IndexedMapOfShape CellsIn(const TopoDS_Shape& shape, TopAbs_ShapeEnum kind) {
  TopTools_IndexedMapOfShape cells;
  // An explorer told to look for TopAbs_SHAPE finds nothing, so that kind takes the other
  // overload, which also maps the shape itself.
  kind == TopAbs_SHAPE ? TopExp::MapShapes(shape, cells) : TopExp::MapShapes(shape, kind, cells);
  return cells;
}

std::vector<TopoDS_Shape> CellListOf(const TopoDS_Shape& shape, TopAbs_ShapeEnum kind) {
  const TopTools_IndexedMapOfShape cells = CellsIn(shape, kind);
  return {cells.cbegin(), cells.cend()};
}

std::set<int> NumbersOf(const FaceGraph& graph, const std::vector<TopoDS_Face>& faces) {
  std::set<int> numbers;
  for (const TopoDS_Face& face : faces) numbers.insert(graph.FindFace(face));
  return numbers;
}

}  // namespace kernel
