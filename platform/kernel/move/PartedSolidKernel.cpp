#include "PartedSolidKernel.h"

#include <BRepPrimAPI_MakeBox.hxx>
#include <Bnd_Box.hxx>
#include <TopExp.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <cmath>

#include "ShapeQueriesKernel.h"

inline namespace kernel {

TopoDS_Shape SpaceAbove(const gp_Pln& plane, const TopoDS_Shape& solid) {
  Bnd_Box box = BoxOf(solid);
  const double reach = 2 * std::sqrt(box.SquareExtent()) + plane.Location().Distance(box.CornerMin());
  gp_Ax2 place = plane.Position().Ax2();
  place.SetDirection(plane.Axis().Direction());
  place.Translate((gp_Vec(place.XDirection()) + gp_Vec(place.YDirection())) * -reach);
  return BRepPrimAPI_MakeBox(place, 2 * reach, 2 * reach, reach).Solid();
}

Handle(BRepTools_History) HistoryOfBoth(const TopoDS_Shape& solid, const KernelResult& one, const KernelResult& other) {
  Handle(BRepTools_History) history = new BRepTools_History;
  TopTools_IndexedMapOfShape cells, left;
  TopExp::MapShapes(solid, cells);
  TopExp::MapShapes(one.shape, left);
  for (const TopoDS_Shape& cell : std::vector<TopoDS_Shape>(cells.cbegin(), cells.cend())) {
    if (!BRepTools_History::IsSupportedType(cell) || left.Contains(cell)) continue;
    bool isThere = false;
    for (const KernelResult* way : {&one, &other})
      for (const TopoDS_Shape& image : ImagesOf(std::vector{cell}, *way->history))
        if (left.Contains(image) && image.ShapeType() == cell.ShapeType())
          history->AddModified(cell, image), isThere = true;
    if (!isThere) history->Remove(cell);
  }
  return history;
}

}  // namespace kernel
