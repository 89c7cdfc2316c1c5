#pragma once
#include "ZavDeclarativeManifoldAgent.h"

// When an edit copies faces that hold a pattern, the copies are patterns too: each gets groups and a reference of its
// own. The pattern itself follows its body without help.
class ZavCellManifoldPatternGroupCarrier : public ZavDeclarativeManifoldAgent {
 public:
  HRESULT CreateImageManifolds() override;
  int GetPriority() const override { return 21; }
  bool IsAllowedToWorkOnCellManifoldWithoutAdvancedParentDeclarativeManifold() const override { return false; }
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override { return CloneOf(*this); }
};
