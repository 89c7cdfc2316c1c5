#pragma once
// Lists of faces, edges and vertices.

#include <TopTools_IndexedMapOfShape.hxx>
#include <algorithm>
#include <set>
#include <vector>

#include "FaceGraph.h"

inline namespace kernel {

// What a shape is made of; without a kind all of it.
TopTools_IndexedMapOfShape CellsIn(const TopoDS_Shape& shape, TopAbs_ShapeEnum kind = TopAbs_SHAPE);

template <class Cells>  // whichever way the cell lies there
bool HasCell(const Cells& cells, const TopoDS_Shape& cell) {
  return std::ranges::any_of(cells, [&](const TopoDS_Shape& each) { return each.IsSame(cell); });
}

template <class Cell>
void AddCell(std::vector<Cell>& cells, const Cell& cell) {  // once
  if (!HasCell(cells, cell)) cells.push_back(cell);
}

std::set<int> NumbersOf(const FaceGraph& graph, const std::vector<TopoDS_Face>& faces);

}  // namespace kernel
