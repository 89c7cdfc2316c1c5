/*
 * Maps the three types onto two kernel calls.
 */
#include "ZavDynBoolean.h"

#include "CombineKernel.h"
#include "OperatorKernel.h"

ZavBody* ZavDynBoolean::Compute() {
  return ZavRunAlgorithm(*this, {_First, _Second}, "Boolean", "TopOpIntBadTopology", [&] {
    const TopoDS_Shape &first = ZavShapeOf(*_First), &second = ZavShapeOf(*_Second);
    // Intersection has its own algorithm; what remains is a union, or a difference that takes the
    // second body from the first.
    if (_Type == ZavDynBooleanType::Intersection) return CommonPart(first, second);
    return Boolean(_Type == ZavDynBooleanType::Union ? BooleanKind::Union : BooleanKind::Difference, first, second);
  });
}
