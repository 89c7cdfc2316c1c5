#include "SurfaceMerger.h"

#include "ImageTurns.h"
#include "TolerancesKernel.h"

inline namespace kernel {

SurfaceMerger::SurfaceMerger(const TopoDS_Shape& shape, bool mergesFaces)
    : ShapeUpgrade_UnifySameDomain(shape, true, mergesFaces, false) {
  SetAngularTolerance(SameDirection);
  if (mergesFaces) BringWithinATurn(shape);
}

}  // namespace kernel
