#pragma once
#include "ZavRiloShapeSingleCornerFaceImpl.h"
#include "ZavRiloShapeSingleFrame.h"

// Rounds corners in the border of one skin. Those that cannot be rounded stay, and the last warning names them.
//
//   auto op = ZavCreateRiloShapeSingleCornerFaceOpe(&factory, &topData, skin);
//   op->AppendVertices({corner}, 10);
//   if (op->Run() == 0) result = op->GetResult();
class ZavRiloShapeSingleCornerFaceOpe
    : public ZavRiloShapeSingleFront<ZavRiloShapeSingleCornerFaceOpe, ZavRiloShapeSingleCornerFaceImpl> {
 public:
  static constexpr const char* Name = "ZavRiloShapeSingleCornerFaceOpe";
  using ZavRiloShapeSingleFront::ZavRiloShapeSingleFront;

  // Vertices that were given before get the new radius.
  void AppendVertices(const ZavListPtrZavCell& vertices, double radius);
};

std::unique_ptr<ZavRiloShapeSingleCornerFaceOpe> ZavCreateRiloShapeSingleCornerFaceOpe(ZavGeoFactory* factory,
                                                                                       const ZavTopData* data,
                                                                                       ZavPersistentBody* body,
                                                                                       ZavRiloInfra* infra);
std::unique_ptr<ZavRiloShapeSingleCornerFaceOpe> ZavCreateRiloShapeSingleCornerFaceOpe(ZavGeoFactory* factory,
                                                                                       const ZavTopData* data,
                                                                                       ZavBody* body);
// From a record; null when it cannot be read.
std::unique_ptr<ZavRiloShapeSingleCornerFaceOpe> ZavLoadRiloShapeSingleCornerFace(ZavMathStream& stream,
                                                                                  double scale = 1);
