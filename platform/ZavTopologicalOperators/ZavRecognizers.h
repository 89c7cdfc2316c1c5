#pragma once
#include "ZavDeclarativeManifoldAgent.h"

// Agents that find features on the new faces of a body. What another agent or an earlier body declared already stays.

// Fillets with their supports and corners, and which of two touching ones was built later.
class ZavFilletRecognizer : public ZavDeclarativeManifoldAgent {
 public:
  HRESULT CreateImageManifolds() override;
  int GetPriority() const override { return 10; }
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override { return std::make_unique<ZavFilletRecognizer>(); }
};

// Planes, cylinders, cones, tori and spheres, also behind free-form surfaces.
class ZavCanonicAdvancedRecognizer : public ZavDeclarativeManifoldAgent {
 public:
  HRESULT CreateImageManifolds() override;
  int GetPriority() const override { return 15; }
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override {
    return std::make_unique<ZavCanonicAdvancedRecognizer>();
  }
};
