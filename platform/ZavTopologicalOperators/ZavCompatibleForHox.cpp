/*
 * Picks the kernel's way of cutting by the kinds of the two bodies and the options, and runs it on
 * all inputs at once.
 */
#include "ZavCompatibleForHox.h"

#include "CombineKernel.h"
#include "OperatorKernel.h"

ZavBody* ZavCompatibleForHox::Compute() {
  ZavListPtrZavBody all{_First, _Second};
  all.Append(_More);
  return ZavRunAlgorithm(*this, all, "Compatible", "TopOpIntBadTopology", [&] {
    std::vector<TopoDS_Shape> shapes;
    for (const ZavBody* body : all) shapes.push_back(ZavShapeOf(*body));
    const TopoDS_Shape &first = ZavShapeOf(*_First), &second = ZavShapeOf(*_Second);
    if (_KeepsAll || _First->IsVolumic() == _Second->IsVolumic()) return GeneralFuse(shapes);
    if (_IsFitting) return CutByWalls(first, second);
    // CutBySkin takes the volume first, so the bodies change places when the second one is the
    // volume.
    return _First->IsVolumic() ? CutBySkin(first, second) : CutBySkin(second, first);
  });
}
