#pragma once
#include "ZavManifoldUpdater.h"

// Fillets, which are built again with their new radii. One of a single radius also offers radii at places along it:
// inactive, until a caller wants it to vary.
class ZavFilletUpdater : public ZavManifoldUpdater {
 public:
  using ZavManifoldUpdater::ZavManifoldUpdater;
  void ComputeParameters() override;
  // A radius of its own at an end takes the place of the single one; without any at its ends, that counts again.
  void PropagateParameterChanges() override;

 private:
  bool IsAtEnd(const ZavManifoldParameter& parameter) const;
};
