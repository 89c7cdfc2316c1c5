#pragma once
#include "ZavRiloShapeSingleSkinImpl.h"
#include "ZavfynParallelInputData.h"

// Makes curves beside edges and skins beside faces of one domain. They are all there is in the result.
class ZavRiloShapeSingleParallelImpl : public ZavRiloShapeSingleSkinImpl {
 public:
  ZavRiloShapeSingleParallelImpl(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                                 ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra);

  void SetBothSide(bool both) { _BothSides = both; }
  // Cells that come again get the new values.
  void Append(const ZavfynParallelInputData::Data& data, const ZavListPtrZavFace& support);

  const ZavString* GetOperatorId() const override;
  void GetPersistentBodiesNecessaryForNextRun(ZavListPtrZavPersistentBody& bodies) const override;

 protected:
  int RunAllPassZavRiloShapeOperator() override;

 private:
  using Input = ZavfynParallelInputData;
  ZavPersistentBody* Compute(Input& input);
  ZavfynInputs<Input> _Inputs;
  bool _BothSides = false;
};
