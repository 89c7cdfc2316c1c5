#pragma once
#include "ZavRiloShapeSingleSkinImpl.h"

// Closes one skin: its free borders are filled, and it becomes a solid.
class ZavRiloShapeSingleCloseImpl : public ZavRiloShapeSingleSkinImpl {
 public:
  using ZavRiloShapeSingleSkinImpl::ZavRiloShapeSingleSkinImpl;
  const ZavString* GetOperatorId() const override;

 protected:
  int RunAllPassZavRiloShapeOperator() override;
};
