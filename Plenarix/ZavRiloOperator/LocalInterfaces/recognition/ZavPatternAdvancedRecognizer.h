#pragma once
#include "ZavCellManifoldPatternCreator.h"

// Finds equal holes, pockets and pads in rows, grids and rings, and declares each set as a pattern with the first one
// as its reference.
class ZavPatternAdvancedRecognizer : public ZavCellManifoldPatternCreator {
 public:
  HRESULT CreateImageManifolds() override;
  int GetPriority() const override { return 34; }
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override { return CloneOf(*this); }
};
