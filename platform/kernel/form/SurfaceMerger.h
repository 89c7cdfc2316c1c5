#pragma once
#include <ShapeUpgrade_UnifySameDomain.hxx>

inline namespace kernel {

// Merges faces on one surface and edges on one curve. By itself, the kernel asks for directions as exact as only solids
// along the axes have them: the sides of a turned one, worked out twice, would stay apart. Writes new images into the
// edges of the shape: a copy, or one that an `InputGuard` looks after.
class SurfaceMerger : public ShapeUpgrade_UnifySameDomain {
 public:
  explicit SurfaceMerger(const TopoDS_Shape& shape, bool mergesFaces = true);
};

}  // namespace kernel
