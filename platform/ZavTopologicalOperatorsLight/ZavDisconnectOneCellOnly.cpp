/*
 * Cuts the chosen volume with the shapes of the cutters; body and cutters together are the inputs
 * of the run.
 */
#include "ZavDisconnectOneCellOnly.h"

#include "OperatorKernel.h"
#include "SplitKernel.h"
#include "ZavTolerance.h"

ZavBody* ZavDisconnectOneCellOnly::Compute() {
  ZavCheckCells(*_Body, {_Volume});
  ZavListPtrZavBody inputs{_Body};
  inputs.Append(_Cutters);
  return ZavRunAlgorithm(*this, inputs, "Disconnect", "TopOpIntBadTopology", [&] {
    std::vector<TopoDS_Shape> skins;
    for (const ZavBody* cutter : _Cutters) skins.push_back(ZavShapeOf(*cutter));
    // A resolution of 0.001 would give a slack of 0.005; without projection it is 0.
    const double slack = _Projects ? 5 * ZavGetDefaultTolerance().GetResolution() : 0;
    return CutOneSolid(ZavShapeOf(*_Body), ZavShapeOf(*_Volume), skins, slack);
  });
}
