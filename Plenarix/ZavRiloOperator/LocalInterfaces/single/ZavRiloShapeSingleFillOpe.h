#pragma once
#include "ZavRiloShapeSingleFillImpl.h"
#include "ZavRiloShapeSingleFrame.h"

// Fills holes of one body of a running edit.
class ZavRiloShapeSingleFillOpe
    : public ZavRiloShapeSingleFront<ZavRiloShapeSingleFillOpe, ZavRiloShapeSingleFillImpl> {
 public:
  static constexpr const char* Name = "ZavRiloShapeSingleFillOpe";
  using ZavRiloShapeSingleFront::ZavRiloShapeSingleFront;
};

inline std::unique_ptr<ZavRiloShapeSingleFillOpe> ZavCreateRiloShapeSingleFillOpe(ZavGeoFactory* factory,
                                                                                  const ZavTopData* data,
                                                                                  ZavPersistentBody* body,
                                                                                  ZavRiloInfra& infra) {
  return ZavCreateRiloShape<ZavRiloShapeSingleFillOpe, ZavRiloShapeSingleFillImpl>(0, factory, data, body, &infra);
}
