/*
 * Presents a sweep along a guide: the base answers for the profile, this class for the guide and
 * the axis it winds about. Both come from the guide's sketch, and without one the calls fail and
 * leave their outputs alone.
 */
#pragma once
#include "QelCADPlane.h"
#include "QelCADSimpleSweep.h"
#include "QelCADSketch.h"
#include "ZavMathPoint.h"
#include "ZavMathVector.h"
#include "ZavProfileSurface.h"

class ZavDigitizationSweep : public ZavProfileSurfaceBase<ZavIPJexDigitizationSweep> {
 public:
  explicit ZavDigitizationSweep(const QelCADSimpleSweep& sweep) : ZavProfileSurfaceBase(sweep), _Sweep(sweep) {}
  int GetType() const override { return Plain; }
  ZavIPJexDigitizationSweep* GetAsDigitizationSweep() override { return this; }

  HRESULT GetGuideBody(ZavBody*& guide) const override {
    return _Sweep.getGuide() ? (guide = _Sweep.getGuide()->getProfileBody(), S_OK) : E_FAIL;
  }
  // The guide winds about the normal of its plane.
  HRESULT GetAxis(ZavMathPoint& center, ZavMathVector& direction) const override {
    if (!_Sweep.getGuide() || !_Sweep.getGuide()->getPlane()) return E_FAIL;
    const QelCADPlane& plane = *_Sweep.getGuide()->getPlane();
    // The sketch's own origin (0, 0), brought into space, serves as the centre, so the axis runs
    // through it along the normal.
    const Eigen::Vector3d at = plane.unprojectPoint({0, 0}), normal = plane.getNormal();
    center = ZavMathPoint(at.x(), at.y(), at.z()), direction = ZavMathVector(normal.x(), normal.y(), normal.z());
    return S_OK;
  }

 private:
  const QelCADSimpleSweep& _Sweep;
};
