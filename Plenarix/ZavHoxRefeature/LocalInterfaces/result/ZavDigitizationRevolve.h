#pragma once
#include "QelDigitizationRevolve.h"
#include "ZavProfileSurface.h"

class ZavDigitizationRevolve : public ZavProfileSurfaceBase<ZavIPJexDigitizationRevolve> {
 public:
  explicit ZavDigitizationRevolve(const QelDigitizationRevolve& revolve)
      : ZavProfileSurfaceBase(revolve), _Revolve(revolve) {}
  int GetType() const override { return Revolve; }
  ZavIPJexDigitizationRevolve* GetAsDigitizationRevolve() override { return this; }

  // A full turn as it is stored, (360, 0) or (0, 360); otherwise the lower and the upper limit.
  HRESULT GetAngleLimits(double& first, double& second) const override;
  HRESULT GetAxis(ZavMathPoint& center, ZavMathVector& direction) const override;

 private:
  const QelDigitizationRevolve& _Revolve;
};
