#pragma once
#include "ZavBodyOperator.h"

// Turns the surfaces of balls in corners until no pole of them lies on their faces: these can be walls of a sweep then.
// Gives the body itself when it has none.
class ZavPolesAside : public ZavBodyOperator {
 public:
  ZavPolesAside(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body)
      : ZavBodyOperator(factory, data), _Body(body) {}

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Body;
};
