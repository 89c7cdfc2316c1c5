#pragma once
#include "ZavManifoldUpdater.h"

class ZavCellManifoldOffsetNavigator;

// How thick walls are. The side that has the value moves with all its fillets; the other one stays. Walls get no
// thinner than a hundred times what counts as nothing.
class ZavOffsetUpdater : public ZavManifoldUpdater {
 public:
  ZavOffsetUpdater(ZavPersistentBody* body, const ZavListPtrZavCellManifoldGroup& offsets)
      : ZavManifoldUpdater(body, {}), _Offsets(offsets) {}

  void ComputeParameters() override;
  ZavPersistentBody* ModifyBRep(ZavPersistentBody* body, ZavfynPersistentContext* context) override;
  void UpdateDeclaration(ZavPersistentBody* result) override;

 private:
  ZavCellManifoldOffsetNavigator Navigate(const ZavManifoldParameter& parameter) const;

  ZavListPtrZavCellManifoldGroup _Offsets;
  bool _HasHollowedAnew = false;
};
