#pragma once
#include "ZavCellManifoldGroup.h"
#include "ZavRiloRemoveSpecificFeature.h"

// Takes groups of faces off a body for good: patterns, with what only their instances hold, and logos. Nobody puts them
// back yet: a run that is to create followers is refused.
class ZavRiloRemoveGroup : public ZavRiloRemoveSpecificFeature {
 public:
  ZavRiloRemoveGroup(const ZavTopData& data, ZavPersistentBody* body, const ZavListPtrZavCellManifoldGroup& groups,
                     ZavRiloInfra& infra, int numOperatorId)
      : ZavRiloRemoveSpecificFeature(data, body, infra, numOperatorId), _Groups(groups) {}
  ZavRiloRemoveGroup* CastToZavRiloRemoveGroup() override { return this; }
  int RunPersistentOperator() override;

 private:
  void ComputeFacesToRemove();

  ZavListPtrZavCellManifoldGroup _Groups;
};
