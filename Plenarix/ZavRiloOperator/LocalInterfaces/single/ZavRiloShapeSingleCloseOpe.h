#pragma once
#include "ZavRiloShapeSingleCloseImpl.h"
#include "ZavRiloShapeSingleFrame.h"

// Closes one skin of a running edit.
class ZavRiloShapeSingleCloseOpe
    : public ZavRiloShapeSingleFront<ZavRiloShapeSingleCloseOpe, ZavRiloShapeSingleCloseImpl> {
 public:
  static constexpr const char* Name = "ZavRiloShapeSingleCloseOpe";
  using ZavRiloShapeSingleFront::ZavRiloShapeSingleFront;
};

inline std::unique_ptr<ZavRiloShapeSingleCloseOpe> ZavCreateRiloShapeSingleCloseOpe(ZavGeoFactory* factory,
                                                                                    const ZavTopData* data,
                                                                                    ZavPersistentBody* skin,
                                                                                    ZavRiloInfra* infra) {
  return ZavCreateRiloShape<ZavRiloShapeSingleCloseOpe, ZavRiloShapeSingleCloseImpl>(0, factory, data, skin, infra);
}
