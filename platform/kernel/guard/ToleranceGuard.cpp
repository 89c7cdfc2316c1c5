/*
 * Records the tolerances of a shape's edges and of their vertices, so that they can be compared
 * later and written back when the guard goes. Reading, comparing and writing back walk the two
 * maps in the same order, vertices first, and so share one list of numbers. Where a tolerance has
 * grown, Separated gives the outcome copies of its own, which has to happen while the guard still
 * lives.
 */
#include "ToleranceGuard.h"

#include <BRepTools_ReShape.hxx>
#include <BRep_Builder.hxx>
#include <BRep_TEdge.hxx>
#include <BRep_TVertex.hxx>
#include <BRep_Tool.hxx>
#include <TopExp.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>

#include "InputGuard.h"

inline namespace kernel {

static std::vector<double> TolerancesOf(const TopTools_IndexedMapOfShape& vertices,
                                        const TopTools_IndexedMapOfShape& edges) {
  std::vector<double> tolerances;
  for (int i = 1; i <= vertices.Extent(); i++) tolerances.push_back(BRep_Tool::Tolerance(TopoDS::Vertex(vertices(i))));
  for (int i = 1; i <= edges.Extent(); i++) tolerances.push_back(BRep_Tool::Tolerance(TopoDS::Edge(edges(i))));
  return tolerances;
}

ToleranceGuard::ToleranceGuard(const TopoDS_Shape& input) {
  TopExp::MapShapes(input, TopAbs_EDGE, _Edges);
  for (int i = 1; i <= _Edges.Extent(); i++)  // each edge once: a solid is asked for its corners twice as long
    for (TopoDS_Iterator end(_Edges(i)); end.More(); end.Next()) _Vertices.Add(end.Value());
  _Were = TolerancesOf(_Vertices, _Edges);
}

bool ToleranceGuard::HaveChanged() const {
  return TolerancesOf(_Vertices, _Edges) != _Were;
}

KernelResult ToleranceGuard::Separated(const KernelResult& outcome) const {
  constexpr double Rounding = 1e-6;  // of a tolerance: nobody needs that
  const std::vector<double> now = TolerancesOf(_Vertices, _Edges);
  const Handle(BRepTools_ReShape) changes = new BRepTools_ReShape;
  bool any = false;
  // Vertices come before edges, so a copied edge already finds the copies of its ends in
  // `changes`.
  for (size_t i = 0; i < now.size(); i++) {
    if (now[i] <= (1 + Rounding) * _Were[i]) continue;
    any = true;
    const int corners = _Vertices.Extent(), cell = int(i) + 1;
    // With 8 vertices, i = 8 gives cell 9, which is edge 1, as the maps count from 1.
    const TopoDS_Shape old = (cell <= corners ? _Vertices(cell) : _Edges(cell - corners)).Oriented(TopAbs_FORWARD);
    // EmptyCopied keeps the raised tolerance and the curves but no vertices, so these are added
    // next.
    TopoDS_Shape own = old.EmptyCopied();
    for (TopoDS_Iterator end(old); end.More(); end.Next()) BRep_Builder().Add(own, changes->Value(end.Value()));
    changes->Replace(old, own);
  }
  return any ? WithExchanged(outcome, *changes) : outcome;
}

ToleranceGuard::~ToleranceGuard() {
  auto was = _Were.begin();
  for (int i = 1; i <= _Vertices.Extent(); i++)
    Handle(BRep_TVertex)::DownCast(_Vertices(i).TShape())->Tolerance(*was++);
  for (int i = 1; i <= _Edges.Extent(); i++) Handle(BRep_TEdge)::DownCast(_Edges(i).TShape())->Tolerance(*was++);
}

}  // namespace kernel
