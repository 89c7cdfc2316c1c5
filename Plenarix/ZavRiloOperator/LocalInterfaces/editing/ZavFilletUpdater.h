#pragma once
#include "ZavManifoldUpdater.h"

// Fillets, which are built again with their new radii. They also offer radii at further places along them: inactive,
// until a caller wants them to vary there.
class ZavFilletUpdater : public ZavManifoldUpdater {
 public:
  using ZavManifoldUpdater::ZavManifoldUpdater;
  void ComputeParameters() override;
  // A radius of its own at an end takes the place of the single one; without any at its ends, that counts again.
  void PropagateParameterChanges() override;

 private:
  void MatchPlaces();
  void MatchEnds();
  bool IsAtEnd(const ZavManifoldParameter& parameter) const;
};
