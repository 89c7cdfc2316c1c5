#pragma once
#include "HRESULT.h"

class ZavMathLine;

// A hole that was recognised on a solid. Lives as long as the recognition that found it.
class ZavCellManifoldHoleNavigatorInterface {
 public:
  virtual ~ZavCellManifoldHoleNavigatorInterface() = default;

  virtual HRESULT GetAxis(ZavMathLine& axis, double& length) const = 0;  // from the mouth into the hole
  virtual HRESULT GetDiameterAndDepth(double& diameter, double& depth) const = 0;
};
