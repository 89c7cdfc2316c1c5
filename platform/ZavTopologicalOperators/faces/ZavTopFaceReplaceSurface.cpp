#include "ZavTopFaceReplaceSurface.h"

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
    return ReplaceSurfaces(ZavShapeOf(*_Body), changes);
  });
}
