#pragma once
#include "ZavRiloShapeSingleFrame.h"
#include "ZavRiloShapeSingleParallelImpl.h"

// Makes curves and skins beside cells of one domain of a running edit.
class ZavRiloShapeSingleParallelOpe
    : public ZavRiloShapeSingleFront<ZavRiloShapeSingleParallelOpe, ZavRiloShapeSingleParallelImpl> {
 public:
  static constexpr const char* Name = "ZavRiloShapeSingleParallelOpe";
  using ZavRiloShapeSingleFront::ZavRiloShapeSingleFront;
};

inline std::unique_ptr<ZavRiloShapeSingleParallelOpe> ZavCreateRiloShapeSingleParallelOpe(ZavGeoFactory* factory,
                                                                                          const ZavTopData* data,
                                                                                          ZavPersistentBody* body,
                                                                                          ZavRiloInfra& infra) {
  return ZavCreateRiloShape<ZavRiloShapeSingleParallelOpe, ZavRiloShapeSingleParallelImpl>(0, factory, data, body,
                                                                                           &infra);
}
