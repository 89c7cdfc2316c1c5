#include "ZavCompatibleForHox.h"

#include "CombineKernel.h"
#include "OperatorKernel.h"

ZavBody* ZavCompatibleForHox::Compute() {
  return ZavRunAlgorithm(*this, {_First, _Second}, "Compatible", "TopOpIntBadTopology", [&] {
    const TopoDS_Shape &first = ZavShapeOf(*_First), &second = ZavShapeOf(*_Second);
    if (_KeepsAll || _First->IsVolumic() == _Second->IsVolumic()) return GeneralFuse({first, second});
    return _First->IsVolumic() ? CutBySkin(first, second) : CutBySkin(second, first);
  });
}
