#pragma once
#include "HRESULT.h"

class ZavMathLine;

// One cylinder; one with cones or blends; several cylinders.
enum ZavDeclarativeType : int {
  ZavDeclarativeType_PlainHole = 11,
  ZavDeclarativeType_ShapedHole = 12,
  ZavDeclarativeType_SteppedHole = 13,
};

// A hole that was recognised on a solid. Lives as long as the recognition that found it.
class ZavCellManifoldHoleNavigatorInterface {
 public:
  enum ZavHoleClogType : int { Through = 0, FlatEnd = 1, OtherEnd = 2 };  // how it is closed

  virtual ~ZavCellManifoldHoleNavigatorInterface() = default;

  virtual HRESULT GetAxis(ZavMathLine& axis, double& length) const = 0;  // from the mouth into the hole
  virtual HRESULT GetDiameterAndDepth(double& diameter, double& depth) const = 0;
};
