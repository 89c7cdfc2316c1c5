#pragma once
#include "QelCADFeature_3D.h"
#include "ZavIPJexFeature.h"

// Any feature of the model as callers see it.
class ZavFeature : public ZavIPJexFeature {
 public:
  explicit ZavFeature(const QelCADFeature*) {}
  int GetType() const override { return Plain; }
};

// The same for features that make or change a solid; the feature may be null.
class ZavFeature_3D : public ZavIPJexFeature_3D {
 public:
  explicit ZavFeature_3D(const QelCADFeature_3D* feature) : _Feature(feature) {}
  int GetType() const override { return Plain; }
  HRESULT IsSolid(bool& solid) const override { return _Feature ? (solid = _Feature->isSolid(), S_OK) : E_FAIL; }

 private:
  const QelCADFeature_3D* _Feature;
};
