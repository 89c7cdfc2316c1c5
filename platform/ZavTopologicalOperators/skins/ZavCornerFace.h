#pragma once
#include "ZavBodyOperator.h"

// Rounds a corner in the border of a skin with an arc, which leaves both edges smoothly.
class ZavCornerFace : public ZavBodyOperator {
 public:
  ZavCornerFace(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* skin, ZavVertex* corner, double radius)
      : ZavBodyOperator(factory, data), _Skin(skin), _Corner(corner), _Radius(radius) {}

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Skin;
  ZavVertex* _Corner;
  double _Radius;
};

inline std::unique_ptr<ZavCornerFace> ZavPJexCreateCornerFace(ZavGeoFactory* factory, const ZavTopData* data,
                                                              ZavBody* skin, ZavVertex* corner, double radius) {
  return ZavCreateBodyOperator<ZavCornerFace>(factory, data, skin, corner, radius);
}
