#pragma once
#include "ZavRiloShapeSingleExtrapolImpl.h"
#include "ZavRiloShapeSingleFrame.h"

// Extends or shortens one skin or one wire.
//
//   auto op = ZavCreateRiloShapeSingleExtrapolOpe(&factory, &topData, skin);
//   op->AppendEdges({edge}, 10);
//   if (op->Run() == 0) result = op->GetResult();
class ZavRiloShapeSingleExtrapolOpe
    : public ZavRiloShapeSingleFront<ZavRiloShapeSingleExtrapolOpe, ZavRiloShapeSingleExtrapolImpl> {
 public:
  static constexpr const char* Name = "ZavRiloShapeSingleExtrapolOpe";
  using ZavRiloShapeSingleFront::ZavRiloShapeSingleFront;

  // Cells that were given before get the new length or target.
  void AppendEdges(const ZavListPtrZavCell& edges, double length);
  void AppendEdges(const ZavListPtrZavCell& edges, ZavBody* target);
  void AppendVertices(const ZavListPtrZavCell& vertices, double length);
  void SetContextualInput(const ZavfynLiveExtrapolContext& context);  // takes its options
};

std::unique_ptr<ZavRiloShapeSingleExtrapolOpe> ZavCreateRiloShapeSingleExtrapolOpe(ZavGeoFactory* factory,
                                                                                   const ZavTopData* data,
                                                                                   ZavPersistentBody* body,
                                                                                   ZavRiloInfra* infra);
std::unique_ptr<ZavRiloShapeSingleExtrapolOpe> ZavCreateRiloShapeSingleExtrapolOpe(ZavGeoFactory* factory,
                                                                                   const ZavTopData* data,
                                                                                   ZavBody* body);
// From a record; null when it cannot be read.
std::unique_ptr<ZavRiloShapeSingleExtrapolOpe> ZavLoadRiloShapeSingleExtrapol(ZavMathStream& stream, double scale = 1);
