/*
 * An unchanged solid yields an empty KernelResult, so that the caller can tell that nothing was
 * simplified.
 */
#include "ZavTopSimpleForms.h"

#include "OperatorKernel.h"
#include "SimpleFormsKernel.h"

ZavBody* ZavTopSimpleForms::Compute() {
  const TopoDS_Shape solid = ZavShapeOf(*_Body);
  return ZavRunAlgorithm(*this, {_Body}, "SimpleForms", "TopOpIntBadTopology", [&] {
    const KernelResult simple = WithoutFlatSplines(solid);
    return simple.shape.IsSame(solid) ? KernelResult() : simple;
  });
}
