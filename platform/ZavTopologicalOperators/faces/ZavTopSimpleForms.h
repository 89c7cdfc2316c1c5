#pragma once
#include "ZavBodyOperator.h"

// Some systems store flat and round faces as free forms. Gives a solid with such flat faces the planes, cylinders and
// so on that its faces are in truth; null for any other solid.
class ZavTopSimpleForms : public ZavBodyOperator {
 public:
  ZavTopSimpleForms(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body)
      : ZavBodyOperator(factory, data), _Body(body) {}

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Body;
};

inline std::unique_ptr<ZavTopSimpleForms> ZavCreateTopSimpleForms(ZavGeoFactory* factory, const ZavTopData* data,
                                                                  ZavBody* body) {
  return ZavCreateBodyOperator<ZavTopSimpleForms>(factory, data, body);
}
