#include "ZavThickSurface.h"

#include "OffsetSkinKernel.h"
#include "OperatorKernel.h"

ZavBody* ZavThickSurface::Compute() {
  return ZavRunAlgorithm(*this, {_Skin}, "ThickSurface", "TopOpIntBadTopology",
                         [&] { return ThickenPastRounds(ZavShapeOf(*_Skin), _From, _To); });
}
