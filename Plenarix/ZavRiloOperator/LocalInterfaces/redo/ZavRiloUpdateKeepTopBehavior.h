#pragma once
#include "ZavRiloRedoSpecificFeature.h"

// Puts stamps back whose top is to stay where it was: the walls reach to the support wherever that is now.
class ZavRiloUpdateKeepTopBehavior : public ZavRiloRedoSpecificFeature {
 public:
  using ZavRiloRedoSpecificFeature::ZavRiloRedoSpecificFeature;
  ZavRiloUpdateKeepTopBehavior* GetAsUpdateKeepTopBehavior() override { return this; }
  int RunPersistentOperator() override;
};
