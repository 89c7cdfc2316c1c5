#pragma once
#include <algorithm>
#include <cmath>

#include "ZavMathConstants.h"

// What counts as equal in a model. Lengths in millimetres, angles in radians.
//
//   const ZavTolerance& tolerance = ZavGetDefaultTolerance();
//   if (tolerance.IsGreater(length, limit)) ...
class ZavTolerance {
 public:
  explicit ZavTolerance(double resolution = ZavResolution) : _Resolution(resolution) {}

  double GetResolution() const { return _Resolution; }   // lengths below it count as zero
  double GetScale() const { return _Resolution * 1e9; }  // largest length of a model
  double GetAngle() const { return ZavSmoothAngle; }     // below it two surfaces meet smoothly
  double GetEpsilonAngle() const { return 1e-6; }        // below it two directions are parallel
  double GetRelative() const { return 1e-12; }           // what rounding does to long numbers
  // Coefficients of transformations that differ by less are equal.
  double GetTransformationTolerance() const { return 1e-6; }

  // Comparisons of lengths, with the relative part that long numbers need.
  bool IsEqual(double a, double b) const { return std::abs(a - b) <= Slack(a, b); }
  bool IsGreater(double a, double b) const { return a - b > Slack(a, b); }
  bool IsZero(double length) const { return IsEqual(length, 0); }

  // 0 when the values can be worked with.
  int GetStatus() const { return _Resolution > 0 && std::isfinite(_Resolution) ? 0 : 1; }

 private:
  double Slack(double a, double b) const { return std::max(std::abs(a), std::abs(b)) * GetRelative() + _Resolution; }
  double _Resolution;
};

// Of the process; used wherever there is no factory to ask.
const ZavTolerance& ZavGetDefaultTolerance();
// Throws when the tolerance cannot be worked with.
void ZavToleranceError(const ZavTolerance& tolerance);
