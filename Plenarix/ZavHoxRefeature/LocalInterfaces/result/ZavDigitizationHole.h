/*
 * Presents an extrusion or a revolution of the model as a hole. The constructor chosen settles
 * which: it passes the surface to the base for the common answers and takes the hole navigator
 * from it, and later calls tell the two apart by whether the extrusion is null.
 */
#pragma once
#include "QelDigitizationRevolve.h"
#include "ZavDigitizationExtrude.h"

// A hole, made by an extrusion or, when it is stepped or conical, by a revolution.
class ZavDigitizationHole : public ZavProfileSurfaceBase<ZavIPJexDigitizationHole> {
 public:
  explicit ZavDigitizationHole(const QelCADExtrude& extrude)
      : ZavProfileSurfaceBase(extrude), _Extrude(&extrude), _Navigator(extrude.GetHoleNavigatorItf()) {}
  // Leaves the extrusion at its default, null, which marks the hole as a revolution.
  explicit ZavDigitizationHole(const QelDigitizationRevolve& revolve)
      : ZavProfileSurfaceBase(revolve), _Navigator(revolve.GetHoleNavigatorItf()) {}
  int GetType() const override { return Hole; }
  ZavIPJexDigitizationHole* GetAsDigitizationHole() override { return this; }

  ZavCellManifoldHoleNavigatorInterface* GetHoleNavigator() const override { return _Navigator; }
  HRESULT GetDirection(ZavMathVector& direction) const override;
  HRESULT GetDepth(double& depth) const override;
  HRESULT GetHeightLimits(double& first, double& second) const override;
  // Only extrusions run up to surfaces.
  HRESULT IsUpToSurface(bool& first, bool& second) const override {
    // For a revolution both flags stay as the caller set them, so the result has to be checked
    // first.
    return _Extrude ? ZavProfileSurfaceBase::IsUpToSurface(first, second) : E_FAIL;
  }
  HRESULT IsProfileSupport(bool& first, bool& second) const override {
    return _Extrude ? ZavProfileSurfaceBase::IsProfileSupport(first, second) : E_FAIL;
  }

 private:
  const QelCADExtrude* _Extrude = nullptr;  // null for a revolution
  ZavCellManifoldHoleNavigatorInterface* _Navigator;
};
