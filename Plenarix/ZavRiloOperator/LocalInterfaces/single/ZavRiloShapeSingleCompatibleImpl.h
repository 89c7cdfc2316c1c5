#pragma once
#include "ZavRiloShapeSingleCombineImpl.h"

// Cuts bodies by each other and keeps all pieces in one body.
class ZavRiloShapeSingleCompatibleImpl : public ZavRiloShapeSingleCombineImpl {
 public:
  using ZavRiloShapeSingleCombineImpl::ZavRiloShapeSingleCombineImpl;
  ZavRiloShapeSingleCompatibleImpl* CastToLiveSingleCompatibleImpl() override { return this; }

  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void Dump(ZavHoxOutput& output) override;
  void DumpOutput(ZavHoxOutput& output) override;

 protected:
  void CheckBeforeRemoveFeature() override;
  int RunAllPassZavRiloShapeOperator() override;
};
