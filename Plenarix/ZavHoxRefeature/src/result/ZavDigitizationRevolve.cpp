/*
 * Reports the angle limits of a revolution in degrees, and its axis as a point and a direction.
 */
#include "ZavDigitizationRevolve.h"

#include <cmath>
#include <numbers>

#include "ZavMathPoint.h"
#include "ZavMathVector.h"

HRESULT ZavDigitizationRevolve::GetAngleLimits(double& first, double& second) const {
  const auto isFullTurn = [](double whole, double none) {
    return std::abs(std::abs(whole) - 360) < 0.1 && std::abs(none) < 0.1;
  };
  std::tie(first, second) = _Revolve.getRevolveAngles();
  // A full turn within 0.1, such as 360 and 0 or 0 and -360, is returned as it stands; otherwise
  // the limit values, in radians, replace both numbers.
  if (isFullTurn(first, second) || isFullTurn(second, first)) return S_OK;
  const auto [lower, upper] = _Revolve.getLimitValues();
  first = lower * 180 / std::numbers::pi;
  second = upper * 180 / std::numbers::pi;
  return S_OK;
}

HRESULT ZavDigitizationRevolve::GetAxis(ZavMathPoint& center, ZavMathVector& direction) const {
  const auto [origin, axis] = _Revolve.getAxis();
  center = ZavMathPoint(origin.x(), origin.y(), origin.z());
  direction = ZavMathVector(axis.x(), axis.y(), axis.z());
  return S_OK;
}
