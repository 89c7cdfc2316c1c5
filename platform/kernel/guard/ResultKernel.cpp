#include "ResultKernel.h"

#include <TopExp_Explorer.hxx>
#include <TopTools_MapOfShape.hxx>

#include "WaysTaken.h"

inline namespace kernel {

// Where something grew out of an edge or corner that is gone now, merging forgets that it is gone; or, when it had
// changed before, what grew out of it: a round that was built after another one beside it. So such cells go a step
// later.
static void Merge(BRepTools_History& history, const KernelResult& next, const TopoDS_Shape& between) {
  BRepTools_History grown = *next.history, gone;
  if (grown.HasGenerated() && grown.HasRemoved())
    for (const TopAbs_ShapeEnum kind : {TopAbs_EDGE, TopAbs_VERTEX})
      for (TopExp_Explorer cell(between, kind); cell.More(); cell.Next()) {
        if (!grown.IsRemoved(cell.Current()) || grown.Generated(cell.Current()).IsEmpty()) continue;
        const TopoDS_Shape stillThere = cell.Current().EmptyCopied();
        grown.AddModified(cell.Current(), stillThere);
        gone.Remove(stillThere);
      }
  history.Merge(grown);
  if (gone.HasRemoved()) history.Merge(gone);
}

void KernelResult::Then(const KernelResult& next) {
  CarryWays(shape, next.shape);
  if (history->GetRefCount() > 1) history = new BRepTools_History(*history);  // copies go their own ways
  Merge(*history, next, shape);
  shape = next.shape;
}

std::vector<TopoDS_Shape> ImagesOf(const std::vector<TopoDS_Shape>& cells, const BRepTools_History& steps) {
  std::vector<TopoDS_Shape> images;
  TopTools_MapOfShape known;
  for (const TopoDS_Shape& cell : cells) {
    const TopTools_ListOfShape& modified = steps.Modified(cell);
    for (const TopoDS_Shape& image : modified)
      if (image.ShapeType() == cell.ShapeType() && known.Add(image)) images.push_back(image);
    if (modified.IsEmpty() && !steps.IsRemoved(cell) && known.Add(cell)) images.push_back(cell);
  }
  return images;
}

}  // namespace kernel
