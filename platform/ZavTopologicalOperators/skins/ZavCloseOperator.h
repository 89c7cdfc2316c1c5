#pragma once
#include "ZavBodyOperator.h"

// Fills the free borders of a skin, which makes it a volume.
class ZavCloseOperator : public ZavBodyOperator {
 public:
  ZavCloseOperator(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* skin)
      : ZavBodyOperator(factory, data), _Skin(skin) {}

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Skin;
};

inline std::unique_ptr<ZavCloseOperator> ZavCreateCloseOperator(ZavGeoFactory* factory, const ZavTopData* data,
                                                                ZavBody* skin) {
  return ZavCreateBodyOperator<ZavCloseOperator>(factory, data, skin);
}
