#pragma once
#include <memory>
#include <vector>

#include "ZavTopDeformation.h"

class ZavOperatorRecord;

// A map as records keep it: known at the points of a grid over a body, and smooth in between. Affine maps come back
// exactly.
//
//   if (auto recorded = ZavRecordedTopoMap::Create(map, body, 0.001)) recorded->Exchange(record);
class ZavRecordedTopoMap : public ZavSpaceDeformationTopoMap {
 public:
  ZavRecordedTopoMap() = default;  // to be read
  // Null when it would leave the map by more than the tolerance somewhere on the body.
  static std::shared_ptr<ZavRecordedTopoMap> Create(const ZavSpaceDeformationTopoMap& map, const ZavBody& body,
                                                    double tolerance);
  ZavMathPoint Map(const ZavMathPoint& point) const override;
  void Exchange(ZavOperatorRecord& record);

 private:
  ZavMathPoint _Low, _High;
  int _Count = 0;  // along each axis
  std::vector<ZavMathPoint> _Images;
};
