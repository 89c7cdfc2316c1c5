#pragma once
#include "ZavRiloRemoveSpecificRibbons.h"

// Takes fillets off, with the corner patches where they meet.
class ZavRiloRemoveFillet : public ZavRiloRemoveSpecificRibbons {
 public:
  using ZavRiloRemoveSpecificRibbons::ZavRiloRemoveSpecificRibbons;
  ZavRiloRemoveFillet* CastToZavRiloRemoveFillet() override { return this; }
};
