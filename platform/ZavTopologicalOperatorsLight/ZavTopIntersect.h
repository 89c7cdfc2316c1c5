#pragma once
#include "ZavBodyOperator.h"

// The wires and points in which two skins or wires cross, or the faces in which they coincide. No result when they do
// not meet.
class ZavTopIntersect : public ZavBodyOperator {
 public:
  ZavTopIntersect(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* first, ZavBody* second)
      : ZavBodyOperator(factory, data), _First(first), _Second(second) {}

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody *_First, *_Second;
};

inline std::unique_ptr<ZavTopIntersect> ZavCreateTopIntersect(ZavGeoFactory* factory, const ZavTopData* data,
                                                              ZavBody* first, ZavBody* second) {
  return ZavCreateBodyOperator<ZavTopIntersect>(factory, data, first, second);
}
