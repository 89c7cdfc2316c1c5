/*
 * Reads the direction and the two lengths of the wrapped extrusion and hands them on as plain
 * output values, with no further checks.
 */
#include "ZavDigitizationExtrude.h"

#include "ZavMathVector.h"

HRESULT ZavDigitizationExtrude::GetDirection(ZavMathVector& direction) const {
  const Eigen::Vector3d& along = _Extrude.getExtrudeDirection();
  direction = ZavMathVector(along.x(), along.y(), along.z());
  return S_OK;
}

HRESULT ZavDigitizationExtrude::GetHeightLimits(double& first, double& second) const {
  std::tie(first, second) = _Extrude.getExtrudeLengths();
  return S_OK;
}
