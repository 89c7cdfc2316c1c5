#pragma once
#include "ZavRiloShapeSingleSkinImpl.h"
#include "ZavfynFillInputData.h"

// How holes are filled; see ZavTopologicalAutomaticFill.
struct ZavRiloShapeFillOptions {
  int flatFaceMode = 0;
  bool canonicalDetection = false;
  ZavTopologicalFillType type = ZavTopologicalFillType_autofill_level1;
};

// Fills holes in one body, or between it and others. The new faces are all there is in the result.
class ZavRiloShapeSingleFillImpl : public ZavRiloShapeSingleSkinImpl {
 public:
  ZavRiloShapeSingleFillImpl(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                             ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra);

  ZavRiloShapeFillOptions options;
  // A hole with an edge that one had before gives that its modes.
  void AppendInputData(const ZavfynFillInputData::Data& hole, const ZavListPtrZavPersistentBody& bodies);

  const ZavString* GetOperatorId() const override;
  void GetPersistentBodiesNecessaryForNextRun(ZavListPtrZavPersistentBody& bodies) const override;
  void GetLocalInputPersistentBodyList(ZavListPtrZavPersistentBody& bodies) const override;

 protected:
  int RunAllPassZavRiloShapeOperator() override;

 private:
  ZavfynInputs<ZavfynFillInputData> _Holes;
  ZavListPtrZavPersistentBody _Bodies;  // that have the edges
};
