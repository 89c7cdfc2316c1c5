#pragma once
#include "ZavBodyOperator.h"

// A skin across a thin wall, half way up its two sides: what stays where it is while they turn upright. It follows the
// wall where that bends, rises or falls.
class ZavNeutralSkin : public ZavBodyOperator {
 public:
  ZavNeutralSkin(ZavGeoFactory* factory, const ZavTopData* data, const ZavListPtrZavFace& side,
                 const ZavListPtrZavFace& otherSide, const ZavMathDirection& pull)
      : ZavBodyOperator(factory, data), _Sides{side, otherSide}, _Pull(pull) {}

 protected:
  ZavBody* Compute() override;

 private:
  ZavListPtrZavFace _Sides[2];
  ZavMathDirection _Pull;
};

inline std::unique_ptr<ZavNeutralSkin> ZavCreateNeutralSkin(ZavGeoFactory* factory, const ZavTopData* data,
                                                            const ZavListPtrZavFace& side,
                                                            const ZavListPtrZavFace& otherSide,
                                                            const ZavMathDirection& pull) {
  return ZavCreateBodyOperator<ZavNeutralSkin>(factory, data, side, otherSide, pull);
}
