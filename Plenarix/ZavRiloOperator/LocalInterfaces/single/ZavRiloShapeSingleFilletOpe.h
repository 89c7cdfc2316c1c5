#pragma once
#include "ZavRiloShapeSingleFilletImpl.h"
#include "ZavRiloShapeSingleFrame.h"

// Rounds edges of one domain. Callers with whole bodies use the operator of the same name without "Single".
class ZavRiloShapeSingleFilletOpe
    : public ZavRiloShapeSingleFront<ZavRiloShapeSingleFilletOpe, ZavRiloShapeSingleFilletImpl> {
 public:
  static constexpr const char* Name = "ZavRiloShapeSingleFilletOpe";
  using ZavRiloShapeSingleFront::ZavRiloShapeSingleFront;
  static const ZavString& GetDefaultOperatorId();
  ZavRiloShapeSingleFilletOpe* CastToSingleFilletOpe() override { return this; }
  ZavExtHoxReplay* IsRecordable(short&, short&) override { return nullptr; }

  // Takes the ribbon, unless another operator owns it; a refused one stays the caller's.
  HRESULT AppendRibbon(ZavDynFilletRibbon* ribbon, ZavRiloShapeExtTopOperator* owner = nullptr);
  HRESULT SetMultiRibbonSafeMode(bool safe);                                             // default: on
  void SetRedoFeatureMode(bool redo);                                                    // default: off
  void SetVertexRibbonOrderList(const ZavListPtrZavDynFilletVertexRibbonOrder& orders);  // keeps copies
  void GetBoneToRibbonMatching(ZavListPtrZavBoneFillet& bones, ZavListPtrZavDynFilletRibbon& ribbons) const;
};

std::unique_ptr<ZavRiloShapeSingleFilletOpe> ZavCreateRiloShapeSingleFilletOpe(ZavGeoFactory* factory,
                                                                               const ZavTopData* data,
                                                                               ZavPersistentBody* body,
                                                                               const ZavListPtrZavEdge& edges,
                                                                               ZavRiloInfra* infra);
std::unique_ptr<ZavRiloShapeSingleFilletOpe> ZavCreateRiloShapeSingleFilletOpe(ZavGeoFactory* factory,
                                                                               const ZavTopData* data, ZavBody* body,
                                                                               const ZavListPtrZavEdge& edges = {});
// From a record; null when it cannot be read.
std::unique_ptr<ZavRiloShapeSingleFilletOpe> ZavLoadRiloShapeSingleFillet(ZavMathStream& stream, double scale = 1);
