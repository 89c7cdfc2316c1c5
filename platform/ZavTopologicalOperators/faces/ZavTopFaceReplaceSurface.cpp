#include "ZavTopFaceReplaceSurface.h"

#include "ExactFormsKernel.h"
#include "OperatorKernel.h"
#include "ReintersectKernel.h"
#include "ZavSurfaceKernel.h"

ZavBody* ZavTopFaceReplaceSurface::Compute() {
  if (_Changes.empty()) return nullptr;
  return ZavRunAlgorithm(*this, {_Body}, "ReplaceSurface", "TopOpIntBadTopology", [&] {
    std::vector<SurfaceChange> changes;
    for (const Change& change : _Changes) {
      if (!change.face || !change.surface) ZAV_THROW(InvalidInternalData);
      ZavCheckCells(*_Body, {change.face});
      changes.push_back({ZavFaceOf(*change.face), change.surface->GetKernel().surface});
    }
    const TopoDS_Shape& solid = ZavShapeOf(*_Body);
    try {
      return ReplaceSurfaces(solid, changes);
    } catch (const KernelFailure&) {  // as where volumes share a wall: surfaces that do not move faces fit all the same
      const KernelResult same = WithSurfacesBelowEdges(solid, changes, LengthTolerance);
      if (same.shape.IsSame(solid)) throw;
      return same;
    }
  });
}
