#pragma once
#include "ZavDeclarativeManifoldAgent.h"

// Makes groups of the walls and bends of a folded sheet. Needs fillets that were declared before.
class ZavWallAndBendRecognizer : public ZavDeclarativeManifoldAgent {
 public:
  HRESULT CreateImageManifolds() override;
  int GetPriority() const override { return 24; }
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override { return CloneOf(*this); }
  void SetRefFace(ZavFace* face) { _Reference = face; }  // where to begin. Default: the largest face

 private:
  ZavFace* _Reference = nullptr;
};
