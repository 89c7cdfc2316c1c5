#pragma once
#include "ZavBodyOperator.h"

enum class ZavDynBooleanType { Union = 1, Intersection = 2, Difference = 3 };

// Unites, intersects or subtracts two bodies of the same kind: volumes, skins or wires. A union has no walls and seams
// left where the bodies met. The intersection of volumes that only touch is where they touch: faces, edges or points.
class ZavDynBoolean : public ZavBodyOperator {
 public:
  ZavDynBoolean(ZavGeoFactory* factory, const ZavTopData* data, ZavDynBooleanType type, ZavBody* first, ZavBody* second)
      : ZavBodyOperator(factory, data), _Type(type), _First(first), _Second(second) {}

 protected:
  ZavBody* Compute() override;

 private:
  ZavDynBooleanType _Type;
  ZavBody *_First, *_Second;
};

inline std::unique_ptr<ZavDynBoolean> ZavCreateDynBoolean(ZavGeoFactory* factory, const ZavTopData* data,
                                                          ZavDynBooleanType type, ZavBody* first, ZavBody* second) {
  return ZavCreateBodyOperator<ZavDynBoolean>(factory, data, type, first, second);
}
