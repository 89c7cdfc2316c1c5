/*
 * Remembers the tolerances of the corners and edges of a shape, and the curve records of its
 * `Links`, and writes them back when the guard goes. The lists hold no keys: they match the cells
 * by position, in the order of `VisitCells`, so each walk must go the same way. `Separated` has to
 * run while the raised tolerances still stand, before the destructor.
 */
#include "ToleranceGuard.h"

#include <BRepTools_ReShape.hxx>
#include <BRep_TEdge.hxx>
#include <BRep_TVertex.hxx>

#include "InputGuard.h"
#include "ShapeBasics.h"
#include "StoredCurves.h"

inline namespace kernel {

static constexpr double Rounding = 1e-6;  // of a tolerance: nobody needs that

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

// `Now` reads `_Cells`, so that member has to be declared before `_Were`.
ToleranceGuard::ToleranceGuard(const TopoDS_Shape& input) : _Cells(input), _Were(Now()) {
  constexpr size_t Usual = 3;  // a curve, and its image on either side
  _Curves.reserve(Usual * _Cells.Links().size());
  for (const FaceGraph::Link& link : _Cells.Links()) {
    for (const Handle(BRep_CurveRepresentation) & curve : StoredCurvesOf(link.edge))
      _Curves.emplace_back(curve, curve->IsCurveOnSurface() ? curve->PCurve() : Handle(Geom2d_Curve)());
    // The records of an edge lie from the end of the one before up to its own: with 3 and 2
    // records, the ends are 3 and 5.
    _Ends.push_back(_Curves.size());
  }
}

bool ToleranceGuard::HaveChanged() const {
  return Now() != _Were;
}

KernelResult ToleranceGuard::Separated(const KernelResult& outcome) const {
  const Handle(BRepTools_ReShape) changes = new BRepTools_ReShape;
  bool any = false;
  auto was = _Were.begin();
  VisitCells(_Cells, [&](const auto& cell) {
    // Counts on for a cell that is left out, too, or all later ones would be held against the
    // wrong number. From 0.001, a rise to 0.0010000005 passes as none.
    if (BRep_Tool::Tolerance(cell) <= (1 + Rounding) * *was++) return;
    any = true;
    const TopoDS_Shape old = cell.Oriented(TopAbs_FORWARD);
    // The copy keeps the raised tolerance, while the old cell gets its own back later.
    TopoDS_Shape own = old.EmptyCopied();
    for (const TopoDS_Shape& end : EachPart(old)) BRep_Builder().Add(own, changes->Value(end));
    changes->Replace(old, own);
  });
  return any ? WithExchanged(outcome, *changes) : outcome;
}

// The kernel exchanges images within the same record, too.
void ToleranceGuard::RestoreCurves() {
  const double* was = _Were.data() + _Cells.Vertices().Extent();
  size_t first = 0;
  for (size_t i = 0; i < _Ends.size(); first = _Ends[i++]) {
    const TopoDS_Edge& edge = _Cells.Links()[i].edge;
    if (BRep_Tool::Tolerance(edge) <= (1 + Rounding) * was[i]) continue;
    BRep_ListOfCurveRepresentation& now = StoredCurvesOf(edge);
    now.Clear();
    for (size_t curve = first; curve < _Ends[i]; curve++) {
      const auto& [record, image] = _Curves[curve];
      if (!image.IsNull()) record->PCurve(image);
      now.Append(record);
    }
  }
}

template <class Cell>
static void Restore(const TopoDS_Shape& cell, double tolerance) {
  Cell& own = static_cast<Cell&>(*cell.TShape());
  if (own.Tolerance() != tolerance) own.Tolerance(tolerance);
}

ToleranceGuard::~ToleranceGuard() {
  // Before the tolerances: a curve goes back only where its edge is still rougher than it was.
  RestoreCurves();
  auto was = _Were.begin();
  VisitCells(_Cells, [&](const auto& cell) {
    cell.ShapeType() == TopAbs_VERTEX ? Restore<BRep_TVertex>(cell, *was) : Restore<BRep_TEdge>(cell, *was);
    ++was;
  });
}

}  // namespace kernel
