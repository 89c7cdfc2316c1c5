#pragma once
#include "ZavMathTransformation.h"
#include "ZavRiloShapeOperator.h"
#include "ZavfynRevolPrismData.h"

class ZavRiloInfra;

// Sweeps faces of skins into solids and joins them to the volume that the skins belong to. Where the faces go into the
// material, the solid is taken out instead.
class ZavRiloExtrudeSpecialSingleOpe : public ZavRiloShapeOperator {
 public:
  using ZavRiloShapeOperator::ZavRiloShapeOperator;
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }

  // The newest values count.
  void SetMove(const ZavMathTransformation& move, const ZavfynRevolPrismData& filling, ZavPersistentBody* upTo);
};

// In a larger edit. Null without faces.
std::unique_ptr<ZavRiloExtrudeSpecialSingleOpe> ZavCreateRiloExtrudeSpecialSingleOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavPersistentBody* volume, const ZavListPtrZavPersistentBody& skins,
    const ZavListPtrZavFace& faces, ZavRiloInfra& infra);
