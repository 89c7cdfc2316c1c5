/*
 * Glues changed volumes to the others: the algorithm gets both lists as one set of inputs, while
 * the kernel gets them apart, together with the former borders.
 */
#include "ZavGlueVolumesOpe.h"

#include "JoinVolumesKernel.h"
#include "OperatorKernel.h"

template <class Item>
static std::vector<TopoDS_Shape> ShapesOf(const ZavListPtr<Item>& items) {
  std::vector<TopoDS_Shape> shapes;
  for (const Item* item : items) shapes.push_back(ZavShapeOf(*item));
  return shapes;
}

ZavBody* ZavGlueVolumesOpe::Compute() {
  ZavListPtrZavBody all = _Changed;
  all.Append(_Others);
  return ZavRunAlgorithm(*this, all, "GlueVolumes", "TopOpIntBadTopology",
                         [&] { return GlueVolumes(ShapesOf(_Changed), ShapesOf(_Others), ShapesOf(_Borders)); });
}
