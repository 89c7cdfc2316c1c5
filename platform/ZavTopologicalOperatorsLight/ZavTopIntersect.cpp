/*
 * Hands both shapes to CommonPart, as ZavTopClashOperator does, but leaves the journal as the run
 * filled it.
 */
#include "ZavTopIntersect.h"

#include "CombineKernel.h"
#include "OperatorKernel.h"

ZavBody* ZavTopIntersect::Compute() {
  return ZavRunAlgorithm(*this, {_First, _Second}, "Intersect", "TopOpIntBadTopology",
                         [&] { return CommonPart(ZavShapeOf(*_First), ZavShapeOf(*_Second)); });
}
