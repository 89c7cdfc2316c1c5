#pragma once
#include "QelCADExtrude.h"
#include "ZavProfileSurface.h"

class ZavDigitizationExtrude : public ZavProfileSurfaceBase<ZavIPJexDigitizationExtrude> {
 public:
  explicit ZavDigitizationExtrude(const QelCADExtrude& extrude) : ZavProfileSurfaceBase(extrude), _Extrude(extrude) {}
  int GetType() const override { return Extrude; }
  ZavIPJexDigitizationExtrude* GetAsDigitizationExtrude() override { return this; }

  HRESULT GetDirection(ZavMathVector& direction) const override;
  HRESULT GetHeightLimits(double& first, double& second) const override;

 private:
  const QelCADExtrude& _Extrude;
};
