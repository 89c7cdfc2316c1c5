#pragma once
#include "ZavBodyOperator.h"
#include "ZavMathPlane.h"

// What the faces of a skin that runs along the normal of a plane leave on it: the line that makes them, as one wire.
// Running it throws when they do not continue each other.
class ZavTopProjection : public ZavBodyOperator {
 public:
  ZavTopProjection(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* skin, const ZavMathPlane& plane)
      : ZavBodyOperator(factory, data), _Skin(skin), _Plane(plane) {}

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Skin;
  ZavMathPlane _Plane;
};

inline std::unique_ptr<ZavTopProjection> ZavCreateTopProjection(ZavGeoFactory* factory, const ZavTopData* data,
                                                                ZavBody* skin, const ZavMathPlane& plane) {
  return ZavCreateBodyOperator<ZavTopProjection>(factory, data, skin, plane);
}
