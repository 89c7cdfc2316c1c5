#pragma once
#include "ZavRiloShapeSingleChamferImpl.h"
#include "ZavRiloShapeSingleFrame.h"

// Breaks edges of one domain. Callers with whole bodies use the operator of the same name without "Single".
class ZavRiloShapeSingleChamferOpe
    : public ZavRiloShapeSingleFront<ZavRiloShapeSingleChamferOpe, ZavRiloShapeSingleChamferImpl> {
 public:
  static constexpr const char* Name = "ZavRiloShapeSingleChamferOpe";
  using ZavRiloShapeSingleFront::ZavRiloShapeSingleFront;
  static const ZavString& GetDefaultOperatorId();
  ZavRiloShapeSingleChamferOpe* CastToSingleChamferOpe() override { return this; }
  ZavExtHoxReplay* IsRecordable(short&, short&) override { return nullptr; }

  // Takes the ribbon, unless another operator owns it; a refused one stays the caller's.
  HRESULT AppendRibbon(ZavDynChamferRibbon* ribbon, ZavRiloShapeExtTopOperator* owner = nullptr);
  void SetApproxChamferMode();  // default: off
  void SetRedoFeatureMode();    // default: off
  void GetBoneToRibbonMatching(ZavListPtrZavBoneChamfer& bones, ZavListPtrZavDynChamferRibbon& ribbons) const;
};

std::unique_ptr<ZavRiloShapeSingleChamferOpe> ZavCreateRiloShapeSingleChamferOpe(ZavGeoFactory* factory,
                                                                                 const ZavTopData* data,
                                                                                 ZavPersistentBody* body,
                                                                                 const ZavListPtrZavEdge& edges,
                                                                                 ZavRiloInfra* infra);
// Null: whole bodies are recorded, by the operator that runs this one.
inline std::unique_ptr<ZavRiloShapeSingleChamferOpe> ZavLoadRiloShapeSingleChamfer(ZavMathStream&) {
  return nullptr;
}
