#pragma once
#include "ZavBodyOperator.h"

// Fills a closed wire with one face, planar where the wire is.
class ZavTopologicalAutomaticFill : public ZavBodyOperator {
 public:
  ZavTopologicalAutomaticFill(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* wire)
      : ZavBodyOperator(factory, data), _Wire(wire) {}

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Wire;
};

inline std::unique_ptr<ZavTopologicalAutomaticFill> ZavPJexCreateTopologicalAutomaticFill(ZavGeoFactory* factory,
                                                                                          const ZavTopData* data,
                                                                                          ZavBody* wire) {
  return ZavCreateBodyOperator<ZavTopologicalAutomaticFill>(factory, data, wire);
}
