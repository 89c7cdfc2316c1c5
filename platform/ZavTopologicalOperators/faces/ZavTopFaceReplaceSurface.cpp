/*
 * Swaps the surfaces under chosen faces, in up to three attempts that ask for less each time.
 * Replaced tries all changes together, then only surfaces that fit below the present edges;
 * Compute may then settle for those that fit. The faces that kept their old surface are found in
 * _Left after the run.
 */
#include "ZavTopFaceReplaceSurface.h"

#include "ExactFormsKernel.h"
#include "OperatorKernel.h"
#include "ReintersectKernel.h"
#include "ZavSurfaceKernel.h"

namespace {

// All of them, or a refusal.
KernelResult Replaced(const TopoDS_Shape& solid, const std::vector<SurfaceChange>& changes) {
  try {
    return ReplaceSurfaces(solid, changes);
  } catch (const KernelFailure&) {  // as where volumes share a wall: surfaces that do not move faces fit all the same
    const KernelResult same = WithSurfacesBelowEdges(solid, changes, LengthTolerance);
    // The same shape back means that nothing was replaced, so the first refusal is the one to
    // report.
    if (same.shape.IsSame(solid)) throw;
    return same;
  }
}

}  // namespace

ZavBody* ZavTopFaceReplaceSurface::Compute() {
  _Left.RemoveAll();
  if (_Changes.empty()) return nullptr;
  return ZavRunAlgorithm(*this, {_Body}, "ReplaceSurface", "TopOpIntBadTopology", [&] {
    std::vector<SurfaceChange> changes;
    for (const Change& change : _Changes) {
      if (!change.face || !change.surface) ZAV_THROW(InvalidInternalData);
      ZavCheckCells(*_Body, {change.face});
      changes.push_back({ZavFaceOf(*change.face), change.surface->GetKernel().surface});
    }
    try {
      return Replaced(ZavShapeOf(*_Body), changes);
    } catch (const KernelFailure&) {
      if (!_MayLeaveSome) throw;
      std::vector<TopoDS_Face> left;
      const KernelResult some = WithFittingSurfaces(ZavShapeOf(*_Body), changes, LengthTolerance, &left);
      // Of three changes one or two may stay behind; with all three left, it is a refusal.
      if (left.size() == changes.size()) throw;
      for (const TopoDS_Face& face : left) _Left.Append(ZavCellOf(*GetFactory(), face)->GetAsFace());
      return some;
    }
  });
}
