#pragma once
#include "QelCADExtrude.h"
#include "ZavMathVector.h"
#include "ZavProfileSurface.h"

// What extrusions with straight and with leaning sides answer alike.
template <class Interface>
class ZavExtrudeBase : public ZavProfileSurfaceBase<Interface> {
 public:
  explicit ZavExtrudeBase(const QelCADExtrude& extrude)
      : ZavProfileSurfaceBase<Interface>(extrude), _Extrude(extrude) {}

  HRESULT GetDirection(ZavMathVector& direction) const override {
    const Eigen::Vector3d& along = _Extrude.getExtrudeDirection();
    return direction = ZavMathVector(along.x(), along.y(), along.z()), S_OK;
  }
  HRESULT GetHeightLimits(double& first, double& second) const override {
    return std::tie(first, second) = _Extrude.getExtrudeLengths(), S_OK;
  }

 protected:
  const QelCADExtrude& _Extrude;
};

class ZavDigitizationExtrude : public ZavExtrudeBase<ZavIPJexDigitizationExtrude> {
 public:
  using ZavExtrudeBase::ZavExtrudeBase;
  int GetType() const override { return Extrude; }
  ZavIPJexDigitizationExtrude* GetAsDigitizationExtrude() override { return this; }
};

class ZavDigitizationDraftedExtrude : public ZavExtrudeBase<ZavIPJexDigitizationDraftedExtrude> {
 public:
  using ZavExtrudeBase::ZavExtrudeBase;
  int GetType() const override { return DraftedExtrude; }
  ZavIPJexDigitizationDraftedExtrude* GetAsDigitizationDraftedExtrude() override { return this; }
  HRESULT GetDraftAngle(double& angle) const override { return angle = _Extrude.getDraftAngle(), S_OK; }
};
