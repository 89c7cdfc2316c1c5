#include "ToleranceGuard.h"

#include <BRepTools_ReShape.hxx>
#include <BRep_Builder.hxx>
#include <BRep_TEdge.hxx>
#include <BRep_TVertex.hxx>
#include <BRep_Tool.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>

#include "InputGuard.h"

inline namespace kernel {

// Corners first: edges that are exchanged get the new ones.
template <class Visit>
static void VisitCells(const FaceGraph& cells, const Visit& visit) {
  for (int i = 1; i <= cells.Vertices().Extent(); i++) visit(TopoDS::Vertex(cells.Vertices()(i)));
  for (const FaceGraph::Link& link : cells.Links()) visit(link.edge);
  for (const TopoDS_Edge& edge : cells.DegenerateEdges()) visit(edge);
}

std::vector<double> ToleranceGuard::Now() const {
  std::vector<double> tolerances;
  tolerances.reserve(_Cells.Points().size() + _Cells.Links().size() + _Cells.DegenerateEdges().size());
  VisitCells(_Cells, [&](const auto& cell) { tolerances.push_back(BRep_Tool::Tolerance(cell)); });
  return tolerances;
}

ToleranceGuard::ToleranceGuard(const TopoDS_Shape& input) : _Cells(input), _Were(Now()) {}

bool ToleranceGuard::HaveChanged() const {
  return Now() != _Were;
}

KernelResult ToleranceGuard::Separated(const KernelResult& outcome) const {
  constexpr double Rounding = 1e-6;  // of a tolerance: nobody needs that
  const Handle(BRepTools_ReShape) changes = new BRepTools_ReShape;
  bool any = false;
  auto was = _Were.begin();
  VisitCells(_Cells, [&](const auto& cell) {
    if (BRep_Tool::Tolerance(cell) <= (1 + Rounding) * *was++) return;
    any = true;
    const TopoDS_Shape old = cell.Oriented(TopAbs_FORWARD);
    TopoDS_Shape own = old.EmptyCopied();
    for (TopoDS_Iterator end(old); end.More(); end.Next()) BRep_Builder().Add(own, changes->Value(end.Value()));
    changes->Replace(old, own);
  });
  return any ? WithExchanged(outcome, *changes) : outcome;
}

template <class Cell>
static void Restore(const TopoDS_Shape& cell, double tolerance) {
  Cell& own = static_cast<Cell&>(*cell.TShape());
  if (own.Tolerance() != tolerance) own.Tolerance(tolerance);
}

ToleranceGuard::~ToleranceGuard() {
  auto was = _Were.begin();
  VisitCells(_Cells, [&](const auto& cell) {
    cell.ShapeType() == TopAbs_VERTEX ? Restore<BRep_TVertex>(cell, *was) : Restore<BRep_TEdge>(cell, *was);
    ++was;
  });
}

}  // namespace kernel
