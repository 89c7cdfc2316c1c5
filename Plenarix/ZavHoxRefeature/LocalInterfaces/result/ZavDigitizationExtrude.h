/*
 * One class stands for two kinds of extrusion: whether the model's extrusion is drafted, asked
 * anew at each call, decides both the type and which of the two conversions gives an object, so
 * that these agree.
 */
#pragma once
#include "QelCADExtrude.h"
#include "ZavMathVector.h"
#include "ZavProfileSurface.h"

// An extrusion with straight sides or, as long as it is drafted, with leaning ones.
class ZavDigitizationExtrude : public ZavProfileSurfaceBase<ZavIPJexDigitizationDraftedExtrude> {
 public:
  explicit ZavDigitizationExtrude(const QelCADExtrude& extrude) : ZavProfileSurfaceBase(extrude), _Extrude(extrude) {}
  int GetType() const override { return _Extrude.getIsDrafted() ? DraftedExtrude : Extrude; }
  // The drafted interface converts to this one, too; without the check a drafted extrusion would
  // pass for a straight one.
  ZavIPJexDigitizationExtrude* GetAsDigitizationExtrude() override { return _Extrude.getIsDrafted() ? nullptr : this; }
  ZavIPJexDigitizationDraftedExtrude* GetAsDigitizationDraftedExtrude() override {
    return _Extrude.getIsDrafted() ? this : nullptr;
  }

  HRESULT GetDirection(ZavMathVector& direction) const override {
    const Eigen::Vector3d& along = _Extrude.getExtrudeDirection();
    return direction = ZavMathVector(along.x(), along.y(), along.z()), S_OK;
  }
  HRESULT GetHeightLimits(double& first, double& second) const override {
    // The tie assigns both parts of the pair to the caller's variables in order.
    return std::tie(first, second) = _Extrude.getExtrudeLengths(), S_OK;
  }
  HRESULT GetDraftAngle(double& angle) const override { return angle = _Extrude.getDraftAngle(), S_OK; }

 private:
  const QelCADExtrude& _Extrude;
};
