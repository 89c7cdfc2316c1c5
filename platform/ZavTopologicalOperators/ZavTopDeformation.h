#pragma once
#include "ZavBodyOperator.h"
#include "ZavMathPoint.h"

// Where the points of space go. Must be continuous; what it does outside the body does not matter.
class ZavSpaceDeformationTopoMap {
 public:
  virtual ~ZavSpaceDeformationTopoMap() = default;
  virtual ZavMathPoint Map(const ZavMathPoint& point) const = 0;
};

// Deforms a body as the map says; every face and edge stays the same one. Affine maps are exact, others within the
// factory's resolution. Without a map it refuses.
//
//   struct Widening : ZavSpaceDeformationTopoMap { ZavMathPoint Map(const ZavMathPoint& p) const override { ... } };
//   auto deform = ZavPJexCreateTopDeformation(&factory, &data, &widening, body);
class ZavTopDeformation : public ZavBodyOperator {
 public:
  ZavTopDeformation(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                    const ZavSpaceDeformationTopoMap* map)
      : ZavBodyOperator(factory, data), _Body(body), _Map(map) {}

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Body;
  const ZavSpaceDeformationTopoMap* _Map;
};

inline std::unique_ptr<ZavTopDeformation> ZavPJexCreateTopDeformation(ZavGeoFactory* factory, const ZavTopData* data,
                                                                      const ZavSpaceDeformationTopoMap* map,
                                                                      ZavBody* body) {
  return factory && body ? std::make_unique<ZavTopDeformation>(factory, data, body, map) : nullptr;
}
