#include "ZavTopEndAtSkins.h"

#include "ExtendKernel.h"
#include "LimitedChangeKernel.h"
#include "OperatorKernel.h"
#include "ShapeQueriesKernel.h"

// The skin in or around a body; grown, where it has a border, until it has left the solid.
static TopoDS_Shape SkinOf(const ZavEditLimit& limit, const TopoDS_Shape& solid) {
  const TopoDS_Shape& shape = ZavShapeOf(*limit.body);
  if (limit.body->IsVolumic()) return TopExp_Explorer(shape, TopAbs_SHELL).Current();
  if (!limit.grows) return shape;
  Bnd_Box around = BoxOf(shape);
  around.Add(BoxOf(solid));
  return ExtendSkin(shape, {}, {std::sqrt(around.SquareExtent())}).shape;
}

ZavBody* ZavTopEndAtSkins::Compute() {
  return ZavRunAlgorithm(*this, {_Before, _After}, "EndAtSkins", "TopOpIntBadTopology", [&] {
    const TopoDS_Shape& before = ZavShapeOf(*_Before);
    std::vector<ChangeLimit> limits;
    for (const ZavEditLimit& limit : _Limits)
      limits.push_back({SkinOf(limit, before), limit.side < 0 ? KeptSide::Second : KeptSide::First});
    return ChangeUpTo(before, {ZavShapeOf(*_After)}, limits);
  });
}
