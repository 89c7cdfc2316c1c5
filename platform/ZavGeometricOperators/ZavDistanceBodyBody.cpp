#include "ZavDistanceBodyBody.h"

#include "ShapeQueriesKernel.h"
#include "ZavBodyKernel.h"
#include "ZavMathKernel.h"

int ZavDistanceBodyBody::Run() {
  _FirstCell = _SecondCell = nullptr;
  for (ZavCell* first : _First)
    for (ZavCell* second : _Second) {
      if (!first || !second || !first->IsAlive() || !second->IsAlive()) continue;
      const Nearest nearest = NearestPoints(ZavShapeOf(*first), ZavShapeOf(*second));
      if (_FirstCell && nearest.distance >= _Distance - Precision::Confusion()) continue;
      _Distance = nearest.distance;
      _FirstCell = first, _SecondCell = second;
      _FirstPoint = FromKernel(nearest.onFirst), _SecondPoint = FromKernel(nearest.onSecond);
    }
  return _FirstCell ? 0 : 1;
}

std::unique_ptr<ZavDistanceBodyBody> ZavHoxCreateDistanceBodyBodyOp(const ZavListPtrZavCell& first,
                                                                    const ZavListPtrZavCell& second) {
  return std::make_unique<ZavDistanceBodyBody>(first, second);
}
