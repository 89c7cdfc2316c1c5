/*
 * Turns ball surfaces so that their poles leave the faces, and wraps the outcome as a new body
 * only if the shape changed.
 */
#include "ZavPolesAside.h"

#include "OperatorKernel.h"
#include "PolesAsideKernel.h"

ZavBody* ZavPolesAside::Compute() {
  // Worked out before the algorithm starts, so that an unchanged body can be handed back itself.
  const KernelResult turned = WithPolesAside(ZavShapeOf(*_Body));
  if (turned.shape.IsSame(ZavShapeOf(*_Body))) return _Body;
  return ZavRunAlgorithm(*this, {_Body}, "Poles aside", "TopOpIntBadTopology", [&] { return turned; });
}
