/*
 * Presents a split of the model: the side to keep and whether it is solid are read from the model
 * at each call, while the cutting surface is a wrapper that this object owns.
 */
#pragma once
#include <memory>

#include "QelCADSplit.h"
#include "ZavIPJexFeature.h"

class ZavDigitizationSplit : public ZavIPJexDigitizationSplit {
 public:
  explicit ZavDigitizationSplit(const QelCADSplit& split);
  int GetType() const override { return Split; }
  ZavIPJexDigitizationSplit* GetAsDigitizationSplit() override { return this; }

  HRESULT IsSolid(bool& solid) const override { return solid = _Split.isSolid(), S_OK; }
  HRESULT GetSplitSurface(ZavIPJexProfileSurface*& surface) const override {
    // The caller gets a borrowed pointer, valid as long as this object.
    return _Surface ? (surface = _Surface.get(), S_OK) : E_FAIL;
  }
  HRESULT GetSideToKeep(bool& side) const override { return side = _Split.getSideToKeep(), S_OK; }

 private:
  const QelCADSplit& _Split;
  std::unique_ptr<ZavIPJexProfileSurface> _Surface;  // null unless it was recognised as an extrusion or a revolution
};
