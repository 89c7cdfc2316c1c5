#pragma once
#include <ShapeUpgrade_UnifySameDomain.hxx>

#include "TolerancesKernel.h"

inline namespace kernel {

// Merges faces on one surface and edges on one curve. By itself, the kernel asks for directions as exact as only solids
// along the axes have them: the sides of a turned one, worked out twice, would stay apart.
class SurfaceMerger : public ShapeUpgrade_UnifySameDomain {
 public:
  explicit SurfaceMerger(const TopoDS_Shape& shape, bool mergesFaces = true)
      : ShapeUpgrade_UnifySameDomain(shape, true, mergesFaces, false) {
    SetAngularTolerance(SameDirection);
  }
};

}  // namespace kernel
