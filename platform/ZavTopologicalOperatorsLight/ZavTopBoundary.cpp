/*
 * Runs FreeBorder on the skin's shape through ZavRunAlgorithm and returns its outcome as a body.
 */
#include "ZavTopBoundary.h"

#include "OperatorKernel.h"
#include "SkinsKernel.h"

ZavBody* ZavTopBoundary::Compute() {
  return ZavRunAlgorithm(*this, {_Skin}, "Boundary", "TopOpIntBadTopology",
                         [&] { return FreeBorder(ZavShapeOf(*_Skin)); });
}
