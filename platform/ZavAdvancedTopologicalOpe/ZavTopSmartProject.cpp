/*
 * Leaves the projection to ProjectOnSkin, which gets a pointer to the direction only when one was
 * given.
 */
#include "ZavTopSmartProject.h"

#include "OperatorKernel.h"
#include "TrimSewKernel.h"
#include "ZavMathKernel.h"

ZavBody* ZavTopSmartProject::Compute() {
  return ZavRunAlgorithm(*this, {_Wires}, "SmartProject", "TopOpIntBadTopology", [&] {
    if (!_Direction) return ProjectOnSkin(ZavShapeOf(*_Wires), ZavShapeOf(*_Support));
    const gp_Dir direction(KernelVector(*_Direction));
    return ProjectOnSkin(ZavShapeOf(*_Wires), ZavShapeOf(*_Support), &direction);
  });
}
