/*
 * Refuses a body that is already volumic and has ThickenPastRounds build the wall between the two
 * offsets.
 */
#include "ZavThickSurface.h"

#include "OffsetSkinKernel.h"
#include "OperatorKernel.h"

ZavBody* ZavThickSurface::Compute() {
  return ZavRunAlgorithm(*this, {_Skin}, "ThickSurface", "TopOpIntBadTopology", [&] {
    if (_Skin->IsVolumic()) throw KernelFailure("a solid is no skin that can be thickened");
    return ThickenPastRounds(ZavShapeOf(*_Skin), _From, _To);
  });
}
