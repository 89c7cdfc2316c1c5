#pragma once
#include "ZavDeclarativeManifoldAgent.h"

// Declares the stamps of a body as groups. Needs drafts that were declared before.
class ZavStampRecognizer : public ZavDeclarativeManifoldAgent {
 public:
  HRESULT CreateImageManifolds() override;
  int GetPriority() const override { return 23; }
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override { return CloneOf(*this); }
};
