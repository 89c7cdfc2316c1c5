#include "ZavTopSimplify.h"

#include "CombineKernel.h"
#include "OperatorKernel.h"
#include "ZavGeoFactory.h"

ZavBody* ZavTopSimplify::Compute() {
  ZavBody* simplified = ZavRunAlgorithm(*this, {_Body}, "Simplify", "TopOpIntBadTopology",
                                        [&] { return Simplify(ZavShapeOf(*_Body), _Tolerance); });
  for (int dimension = 0; simplified && dimension <= 2; ++dimension)
    if (simplified->GetNbCells(dimension) != _Body->GetNbCells(dimension)) return simplified;
  GetFactory()->Remove(simplified);
  return nullptr;
}
