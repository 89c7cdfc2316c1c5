#pragma once
// The kernel's iterators for loops and algorithms of the standard library.

#include <TopExp_Explorer.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Iterator.hxx>
#include <TopoDS_Vertex.hxx>
#include <iterator>

inline namespace kernel {

// What such an iterator comes to.
template <class Cell, class Walk>
class CellRange {
 public:
  template <class... Given>
  explicit CellRange(const Given&... given) : _Walk(given...) {}
  CellRange(const CellRange&) = delete;

  struct Iterator {
    using iterator_concept = std::input_iterator_tag;
    using value_type = Cell;
    using difference_type = std::ptrdiff_t;
    const Cell& operator*() const { return static_cast<const Cell&>(walk->Value()); }
    Iterator& operator++() { return walk->Next(), *this; }
    void operator++(int) { walk->Next(); }
    bool operator==(std::default_sentinel_t) const { return !walk->More(); }
    Walk* walk;
  };
  Iterator begin() { return {&_Walk}; }
  std::default_sentinel_t end() const { return {}; }

 private:
  Walk _Walk;
};

// All parts of one kind in a shape, as they lie there: an edge between two of its faces comes twice.
//
//   for (const TopoDS_Edge& edge : EachEdge(face)) ...
template <class Cell, TopAbs_ShapeEnum kind>
struct Each : CellRange<Cell, TopExp_Explorer> {
  explicit Each(const TopoDS_Shape& shape) : CellRange<Cell, TopExp_Explorer>(shape, kind) {}
};
using EachSolid = Each<TopoDS_Shape, TopAbs_SOLID>;
using EachShell = Each<TopoDS_Shape, TopAbs_SHELL>;
using EachFace = Each<TopoDS_Face, TopAbs_FACE>;
using EachEdge = Each<TopoDS_Edge, TopAbs_EDGE>;
using EachVertex = Each<TopoDS_Vertex, TopAbs_VERTEX>;
// What it is put together from: a face from wires, these from edges, and an edge from its ends.
template <class Cell = TopoDS_Shape>
CellRange<Cell, TopoDS_Iterator> EachPart(const TopoDS_Shape& shape) {
  return CellRange<Cell, TopoDS_Iterator>(shape);
}

}  // namespace kernel
