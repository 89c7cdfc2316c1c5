#pragma once
#include "ZavBodyOperator.h"
#include "ZavMathLine.h"

// Drills a round hole with a flat end, from the origin of the axis along its direction.
class ZavTopDrill : public ZavBodyOperator {
 public:
  ZavTopDrill(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavMathLine& axis, double diameter,
              double depth)
      : ZavBodyOperator(factory, data), _Body(body), _Axis(axis), _Diameter(diameter), _Depth(depth) {}

 protected:
  ZavBody* Compute() override;

 private:
  ZavBody* _Body;
  ZavMathLine _Axis;
  double _Diameter, _Depth;
};

inline std::unique_ptr<ZavTopDrill> ZavCreateTopDrill(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                      const ZavMathLine& axis, double diameter, double depth) {
  return ZavCreateBodyOperator<ZavTopDrill>(factory, data, body, axis, diameter, depth);
}
