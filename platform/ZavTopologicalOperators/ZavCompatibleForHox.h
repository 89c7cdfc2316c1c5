#pragma once
#include "ZavBodyOperator.h"

// Cuts two bodies by each other and keeps all pieces in one body; where they meet they share cells. A skin cuts a
// volume into volumes; what lies outside the volume is left out.
class ZavCompatibleForHox : public ZavBodyOperator {
 public:
  ZavCompatibleForHox(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* first, ZavBody* second)
      : ZavBodyOperator(factory, data), _First(first), _Second(second) {}

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody *_First, *_Second;
};

inline std::unique_ptr<ZavCompatibleForHox> ZavCreateCompatibleForHox(ZavGeoFactory* factory, const ZavTopData* data,
                                                                      ZavBody* first, ZavBody* second) {
  return ZavCreateBodyOperator<ZavCompatibleForHox>(factory, data, first, second);
}
