#pragma once
#include "ZavBodyOperator.h"
#include "ZavMathPlane.h"

// The shadow that a solid throws along the normal of a plane onto it, as flat faces; with holes where one can look
// through. No result when its outline cannot be told.
class ZavTopSilhouette : public ZavBodyOperator {
 public:
  ZavTopSilhouette(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavMathPlane& plane)
      : ZavBodyOperator(factory, data), _Body(body), _Plane(plane) {}

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Body;
  ZavMathPlane _Plane;
};

inline std::unique_ptr<ZavTopSilhouette> ZavCreateTopSilhouette(ZavGeoFactory* factory, const ZavTopData* data,
                                                                ZavBody* body, const ZavMathPlane& plane) {
  return ZavCreateBodyOperator<ZavTopSilhouette>(factory, data, body, plane);
}
