#include "SplitKernel.h"

#include <BRepTools_ReShape.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <TopExp.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Compound.hxx>
#include <TopoDS_Iterator.hxx>

#include "CombineKernel.h"
#include "CompoundKernel.h"
#include "SkinsKernel.h"

inline namespace kernel {

namespace {

// Faces, edges and vertices, each once.
std::vector<TopoDS_Shape> CellsOf(const TopoDS_Shape& shape) {
  TopTools_IndexedMapOfShape cells;
  for (const TopAbs_ShapeEnum type : {TopAbs_FACE, TopAbs_EDGE, TopAbs_VERTEX}) TopExp::MapShapes(shape, type, cells);
  return {cells.cbegin(), cells.cend()};
}

int CountSolids(const TopoDS_Shape& shape) {
  TopTools_IndexedMapOfShape solids;
  TopExp::MapShapes(shape, TopAbs_SOLID, solids);
  return solids.Extent();
}

// Gives the pieces copies of the corners that they have in common with others; the edges and faces there follow. The
// history names the old cells, too, where the others still hold them.
KernelResult WithOwnCells(const std::vector<TopoDS_Shape>& pieces, const std::vector<TopoDS_Shape>& others) {
  const TopoDS_Compound together = CompoundOf(pieces);
  const std::vector<TopoDS_Shape> own = CellsOf(together);
  TopTools_IndexedMapOfShape common;
  TopExp::MapShapes(CompoundOf(others), common);
  BRepTools_ReShape copies;
  for (const TopoDS_Shape& cell : own) {
    if (cell.ShapeType() != TopAbs_VERTEX || !common.Contains(cell)) continue;
    const TopoDS_Vertex& corner = TopoDS::Vertex(cell);
    TopoDS_Vertex copy;
    BRep_Builder().MakeVertex(copy, BRep_Tool::Pnt(corner), BRep_Tool::Tolerance(corner));
    copies.Replace(corner.Oriented(TopAbs_FORWARD), copy);
  }
  KernelResult result;
  result.shape = copies.Apply(together);
  for (const TopoDS_Shape& cell : own) {
    const TopoDS_Shape copy = copies.Apply(cell);
    if (copy.IsSame(cell)) continue;
    if (common.Contains(cell)) result.history->AddModified(cell, cell);
    result.history->AddModified(cell, copy);
  }
  return result;
}

// Where a cell of the input is in one of several outcomes.
void AppendImages(const KernelResult& outcome, const TopTools_IndexedMapOfShape& cells, const TopoDS_Shape& cell,
                  TopTools_ListOfShape& images) {
  if (cells.Contains(cell)) images.Append(cell);
  for (const TopoDS_Shape& image : outcome.history->Modified(cell)) images.Append(image);
}

}  // namespace

SplitSides SplitSolids(const TopoDS_Shape& solids, const TopoDS_Shape& cutter, KeptSide keep) {
  SplitPieces pieces = SplitBySkin(solids, cutter);
  SplitSides sides;
  if (CountSolids(pieces.result.shape) == CountSolids(solids))
    return sides.result.shape = solids, sides;  // nothing is cut right through

  std::vector<TopoDS_Shape> kept = pieces.apart;
  const auto keepAll = [&](const std::vector<TopoDS_Shape>& side) {
    kept.insert(kept.end(), side.begin(), side.end());
  };
  if (keep != KeptSide::Second) keepAll(sides.first = pieces.above);
  if (keep == KeptSide::Second) keepAll(sides.second = pieces.below);
  if (keep == KeptSide::Both) {
    const KernelResult own = WithOwnCells(pieces.below, kept);
    pieces.result.Then(own);
    for (TopoDS_Iterator piece(own.shape); piece.More(); piece.Next()) sides.second.push_back(piece.Value());
    keepAll(sides.second);
  }
  sides.result.shape = kept.size() == 1 ? kept.front() : TopoDS_Shape(CompoundOf(kept));
  sides.result.history = pieces.result.history;
  return sides;
}

SplitSides SplitSkin(const TopoDS_Shape& skin, const TopoDS_Shape& cutter, KeptSide keep) {
  const KernelResult outside = CutSkin(skin, cutter, CutSide::Outside), inside = CutSkin(skin, cutter, CutSide::Inside);
  SplitSides sides;
  sides.result.shape = skin;
  if (outside.shape.IsNull() || inside.shape.IsNull()) return sides;
  if (keep == KeptSide::First) return {outside, {outside.shape}, {}};
  if (keep == KeptSide::Second) return {inside, {}, {inside.shape}};
  sides.first = {outside.shape}, sides.second = {inside.shape};
  sides.result.shape = CompoundOf({outside.shape, inside.shape});
  TopTools_IndexedMapOfShape first, second;
  TopExp::MapShapes(outside.shape, first), TopExp::MapShapes(inside.shape, second);
  for (const TopoDS_Shape& cell : CellsOf(skin)) {
    TopTools_ListOfShape images;
    AppendImages(outside, first, cell, images);
    AppendImages(inside, second, cell, images);
    if (images.IsEmpty()) sides.result.history->Remove(cell);
    if (images.Size() == 1 && images.First().IsSame(cell)) continue;
    for (const TopoDS_Shape& image : images) sides.result.history->AddModified(cell, image);
  }
  return sides;
}

}  // namespace kernel
