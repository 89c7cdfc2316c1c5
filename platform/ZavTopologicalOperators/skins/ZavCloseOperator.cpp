/*
 * Closes the shell of a skin into a solid, turns it right side out if needed and refuses a result
 * without real volume.
 */
#include "ZavCloseOperator.h"

#include <BRepBuilderAPI_MakeSolid.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>

#include "OperatorKernel.h"
#include "OutcomeKernel.h"
#include "SewKernel.h"
#include "ShapeQueriesKernel.h"

ZavBody* ZavCloseOperator::Compute() {
  return ZavRunAlgorithm(*this, {_Skin}, "Close", "TopOpIntBadTopology", [&] {
    const TopoDS_Shape& skin = ZavShapeOf(*_Skin);
    KernelResult solid = CloseShell(skin);
    if (!ChangeIsSound(skin, solid.shape)) throw KernelFailure("the skin cannot be closed", {skin});
    if (MeasureVolume(solid.shape).amount < 0) {  // the kernel can mistake the inside of bent shells
      const TopoDS_Shape shell = TopExp_Explorer(solid.shape, TopAbs_SHELL).Current();
      // Reversing the shell swaps inside and outside, which makes the volume positive. This has to
      // come before the next check, which would refuse a negative one.
      solid.shape = BRepBuilderAPI_MakeSolid(TopoDS::Shell(shell.Reversed())).Shape();
    }
    // Compares with a layer one tolerance thick: for an area of 200 and a tolerance of 0.001, a
    // volume below 0.2 fails.
    if (MeasureVolume(solid.shape).amount < LengthTolerance * MeasureArea(solid.shape).amount)
      throw KernelFailure("the skin surrounds nothing", {skin});
    return solid;
  });
}
