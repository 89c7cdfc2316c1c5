/*
 * Runs Simplify and keeps the outcome only if the number of vertices, edges or faces has changed.
 */
#include "ZavTopSimplify.h"

#include "OperatorKernel.h"
#include "SimplifyKernel.h"
#include "ZavGeoFactory.h"

ZavBody* ZavTopSimplify::Compute() {
  std::vector<TopoDS_Shape> across;
  for (const ZavCell* cell : _MergeAcross) across.push_back(ZavShapeOf(*cell));
  ZavBody* simplified = ZavRunAlgorithm(*this, {_Body}, "Simplify", "TopOpIntBadTopology",
                                        [&] { return Simplify(ZavShapeOf(*_Body), _Tolerance, across); });
  // A box with one face parted by a straight line has 10 vertices, 15 edges and 7 faces; merged it
  // has 8, 12 and 6, so dimension 0 already differs. Equal counts in all three dimensions mean
  // that nothing was merged.
  for (int dimension = 0; simplified && dimension <= 2; ++dimension)
    if (simplified->GetNbCells(dimension) != _Body->GetNbCells(dimension)) return simplified;
  GetFactory()->Remove(simplified);
  return nullptr;
}
