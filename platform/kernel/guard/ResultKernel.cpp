#include "ResultKernel.h"

#include <TopTools_MapOfShape.hxx>

#include "WaysTaken.h"

inline namespace kernel {

void KernelResult::Then(const KernelResult& next) {
  CarryWays(shape, next.shape);
  shape = next.shape;
  history->Merge(next.history);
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
