/*
 * Cuts the skin with CutSkin, which is also given _NbDropped to fill with the count of dropped
 * faces.
 */
#include "ZavTopSplitShell.h"

#include "OperatorKernel.h"
#include "SkinsKernel.h"

ZavBody* ZavTopSplitShell::Compute() {
  return ZavRunAlgorithm(*this, {_Skin, _Cutter}, "SplitShell", "TopOpIntBadTopology", [&] {
    // SecondSide keeps the inside; FirstSide and Outside both keep the outside.
    return CutSkin(ZavShapeOf(*_Skin), ZavShapeOf(*_Cutter),
                   _Mode == ZavHybSelectionMode::SecondSide ? CutSide::Inside : CutSide::Outside, &_NbDropped);
  });
}
