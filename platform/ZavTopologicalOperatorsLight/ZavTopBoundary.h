#pragma once
#include "ZavBodyOperator.h"

// The free border of a skin as wires in running order. No result for a closed skin.
class ZavTopBoundary : public ZavBodyOperator {
 public:
  ZavTopBoundary(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* skin)
      : ZavBodyOperator(factory, data), _Skin(skin) {}

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Skin;
};

inline std::unique_ptr<ZavTopBoundary> ZavCreateTopBoundary(ZavGeoFactory* factory, const ZavTopData* data,
                                                            ZavBody* skin) {
  return ZavCreateBodyOperator<ZavTopBoundary>(factory, data, skin);
}
