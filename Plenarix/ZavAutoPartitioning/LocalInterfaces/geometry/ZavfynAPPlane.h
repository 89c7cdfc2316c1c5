#pragma once
#include "FacesOnSurface.h"

// Faces on one plane. Without faces it has no normal, and asking for one is broken internal data.
class ZavfynAPPlane : public FacesOnSurface {
 public:
  ZavfynAPPlane() : FacesOnSurface(ZavTypeId_Plane) {}
  static void CreatePlanes(const ZavListPtrZavFace& faces, std::vector<std::unique_ptr<ZavfynAPPlane>>& planes) {
    SortBySurface(faces, planes);
  }

  ZavMathDirection GetNormal() const;
  bool IsParallelTo(const ZavMathPlane& plane) const { return GetNormal().IsParallel(plane.GetNormal()); }
  bool IsOrthogonalTo(const ZavMathPlane& plane) const { return GetNormal().IsOrthogonal(plane.GetNormal()); }
};
