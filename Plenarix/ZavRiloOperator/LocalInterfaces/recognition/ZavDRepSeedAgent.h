#pragma once
#include "ZavDRepSeedCreator.h"
#include "ZavDeclarativeManifoldAgent.h"

class ZavDRepCreator;
class ZavPersistentCellInfra;

// Describes a body in two steps: a seed creator finds pieces of features, a creator declares them. Creator and soil
// stay the caller's. A copy has neither, so it has nothing to run.
class ZavDRepSeedAgent : public ZavDeclarativeManifoldAgent {
 public:
  explicit ZavDRepSeedAgent(ZavPersistentCellInfra* infra = nullptr) : _Infra(infra) {}
  ZavDRepSeedAgent(ZavDRepCreator* creator, ZavDRepSoil* soil) : ZavDRepSeedAgent(nullptr, creator, soil) {}
  ZavDRepSeedAgent(ZavPersistentCellInfra* infra, ZavDRepCreator* creator, ZavDRepSoil* soil)
      : _Infra(infra), _Creator(creator), _Soil(soil) {}

  HRESULT CreateImageManifolds() override;  // E_FAIL without creator
  int GetPriority() const override { return 39; }
  bool IsAllowedToWorkOnCellManifoldWithoutAdvancedParentDeclarativeManifold() const override { return false; }
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override;
  ZavPersistentCellInfra* GetInfra() const { return _Infra; }

 private:
  void CreateDrepSeedCreator();

  ZavPersistentCellInfra* _Infra;
  std::unique_ptr<ZavDRepSeedCreator> _SeedCreator;
  ZavDRepCreator* _Creator = nullptr;
  ZavDRepSoil* _Soil = nullptr;
};
