#pragma once
#include "ZavBodyOperator.h"

enum class ZavRelimitMode { Inside = 1, Outside = 2 };

// The part of a body, of whatever dimension, that lies inside or outside a volume. No result when there is none.
class ZavRelimitByVolume : public ZavBodyOperator {
 public:
  ZavRelimitByVolume(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, ZavBody* volume)
      : ZavBodyOperator(factory, data), _Body(body), _Volume(volume) {}
  void SetMode(ZavRelimitMode mode) { _Mode = mode; }  // outside unless set

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody *_Body, *_Volume;
  ZavRelimitMode _Mode = ZavRelimitMode::Outside;
};

inline std::unique_ptr<ZavRelimitByVolume> ZavCreateRelimitByVolume(ZavGeoFactory* factory, const ZavTopData* data,
                                                                    ZavBody* body, ZavBody* volume) {
  return ZavCreateBodyOperator<ZavRelimitByVolume>(factory, data, body, volume);
}
