#pragma once
#include "ZavRiloShapeSingleCircularShapeImpl.h"
#include "ZavRiloShapeSingleFrame.h"

// Bulges faces with a round border, on one domain.
//
//   auto op = ZavCreateRiloShapeSingleCircularShapeOpe(&factory, &topData, body);
//   op->AppendCircularShapeInputData({top}, 5, ZavfynCircularShapeInputData::Height);
//   if (op->Run() == 0) result = op->GetResult();
class ZavRiloShapeSingleCircularShapeOpe
    : public ZavRiloShapeSingleFront<ZavRiloShapeSingleCircularShapeOpe, ZavRiloShapeSingleCircularShapeImpl> {
 public:
  static constexpr const char* Name = "ZavRiloShapeSingleCircularShapeOpe";
  using ZavRiloShapeSingleFront::ZavRiloShapeSingleFront;
  ZavRiloShapeSingleCircularShapeOpe* CastToSingleCircularShapeOpe() override { return this; }

  // Faces that were given before get the new value.
  void AppendCircularShapeInputData(const ZavListPtrZavFace& faces, double value, int mode);
};

std::unique_ptr<ZavRiloShapeSingleCircularShapeOpe> ZavCreateRiloShapeSingleCircularShapeOpe(ZavGeoFactory* factory,
                                                                                             const ZavTopData* data,
                                                                                             ZavPersistentBody* body,
                                                                                             ZavRiloInfra* infra);
std::unique_ptr<ZavRiloShapeSingleCircularShapeOpe> ZavCreateRiloShapeSingleCircularShapeOpe(ZavGeoFactory* factory,
                                                                                             const ZavTopData* data,
                                                                                             ZavBody* body);
// From a record; null when it cannot be read.
std::unique_ptr<ZavRiloShapeSingleCircularShapeOpe> ZavLoadRiloShapeSingleCircularShape(ZavMathStream& stream,
                                                                                        double scale = 1);
