#pragma once
#include "ZavManifoldUpdater.h"
#include "ZavRiloShapeButtonData.h"

// Buttons, caps over a circle: their radius or how high they are. The circle stays.
class ZavButtonManifoldUpdater : public ZavManifoldUpdater {
 public:
  using ZavManifoldUpdater::ZavManifoldUpdater;
  // Whether a feature of the body is one that can get other values. It is one of this updater's then.
  bool Take(ZavDeclarativeManifold* feature);
  bool HasButtons() const { return !_Buttons.empty(); }

  void ComputeParameters() override;
  void PropagateParameterChanges() override;
  ZavPersistentBody* ModifyBRep(ZavPersistentBody* body, ZavfynPersistentContext* context) override;

 private:
  ZavPersistentBody* RunNotAButton(ZavPersistentBody* body, ZavfynPersistentContext* context) const;

  std::vector<std::pair<ZavDeclarativeManifold*, ZavRiloShapeButtonData>> _Buttons;
};

// With those of the features that are buttons. Null for a body of no live infrastructure.
std::unique_ptr<ZavButtonManifoldUpdater> ZavCreateButtonManifoldUpdater(
    ZavPersistentBody* body, const ZavListPtrZavDeclarativeManifold& features);
