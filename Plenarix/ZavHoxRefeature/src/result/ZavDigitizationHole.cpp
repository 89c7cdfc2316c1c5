/*
 * Answers direction, height limits and depth of a hole, from its extrusion when it has one and
 * otherwise, for direction and depth, from its navigator.
 */
#include "ZavDigitizationHole.h"

#include "ZavCellManifoldHoleNavigatorInterface.h"
#include "ZavMathLine.h"

HRESULT ZavDigitizationHole::GetDirection(ZavMathVector& direction) const {
  if (_Extrude) return ZavDigitizationExtrude(*_Extrude).GetDirection(direction);
  ZavMathLine axis;
  double length = 0;
  if (!_Navigator || FAILED(_Navigator->GetAxis(axis, length))) return E_FAIL;
  return axis.GetDirection(direction);
}

HRESULT ZavDigitizationHole::GetHeightLimits(double& first, double& second) const {
  return _Extrude ? ZavDigitizationExtrude(*_Extrude).GetHeightLimits(first, second) : E_FAIL;
}

HRESULT ZavDigitizationHole::GetDepth(double& depth) const {
  if (_Extrude) {
    // Lengths 3 and 2 on the two sides give a depth of 5.
    const auto [along, against] = _Extrude->getExtrudeLengths();
    return depth = along + against, S_OK;
  }
  double diameter = 0;
  return _Navigator ? _Navigator->GetDiameterAndDepth(diameter, depth) : E_FAIL;
}
