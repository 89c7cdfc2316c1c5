/*
 * Hands the skin's shape to CloseShell inside ZavRunAlgorithm, with the skin as sole input.
 */
#include "ZavCloseOperator.h"

#include "CombineKernel.h"
#include "OperatorKernel.h"

ZavBody* ZavCloseOperator::Compute() {
  return ZavRunAlgorithm(*this, {_Skin}, "Close", "TopOpIntBadTopology",
                         [&] { return CloseShell(ZavShapeOf(*_Skin)); });
}
