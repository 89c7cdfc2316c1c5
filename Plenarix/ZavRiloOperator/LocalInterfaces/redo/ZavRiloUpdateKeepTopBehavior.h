#pragma once
#include "ZavRiloRedoSpecificFeature.h"

// Puts stamps back whose top is to stay where it was: the walls reach to the support wherever that is now.
class ZavRiloUpdateKeepTopBehavior : public ZavRiloRedoSpecificFeature {
 public:
  ZavRiloUpdateKeepTopBehavior(const ZavTopData& data, ZavPersistentBody* body, Structure* structure,
                               ZavRiloInfra& infra, int numOperatorId, ZavfynAgentInputDataCarrier* carrier);
  ZavRiloUpdateKeepTopBehavior* GetAsUpdateKeepTopBehavior() override { return this; }
  int RunPersistentOperator() override;
};
