/*
 * Answers questions about a fillet by passing them on to the model's object at each call.
 */
#pragma once
#include "QelCADEdgeFillet.h"
#include "ZavIPJexFeature.h"

class ZavDigitizationEdgeFillet : public ZavIPJexDigitizationEdgeFillet {
 public:
  explicit ZavDigitizationEdgeFillet(const QelCADEdgeFillet& fillet) : _Fillet(fillet) {}
  int GetType() const override { return Plain; }
  ZavIPJexDigitizationEdgeFillet* GetAsDigitizationEdgeFillet() override { return this; }

  HRESULT IsSolid(bool& solid) const override { return solid = _Fillet.isSolid(), S_OK; }
  HRESULT GetPlacesNearEdges(std::vector<std::vector<ZavMathPoint>>& places) const override;
  double GetRadius() const override { return _Fillet.getRadius(); }

 private:
  /* Kept by reference, not copied: the model's fillet must outlive this object. */
  const QelCADEdgeFillet& _Fillet;
};
