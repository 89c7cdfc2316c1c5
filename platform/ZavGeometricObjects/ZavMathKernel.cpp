#include "ZavMathKernel.h"

#include <cmath>

#include "ZavError.h"

// Turns, mirrors and scales evenly, so that spheres stay spheres.
static bool KeepsShapes(const double (&c)[12]) {
  const auto dot = [&](int i, int j) { return c[i] * c[j] + c[i + 3] * c[j + 3] + c[i + 6] * c[j + 6]; };
  const double scale = dot(0, 0), allowed = 1e-9 * scale;
  return scale > 0 && std::abs(dot(1, 1) - scale) <= allowed && std::abs(dot(2, 2) - scale) <= allowed &&
         std::abs(dot(0, 1)) <= allowed && std::abs(dot(0, 2)) <= allowed && std::abs(dot(1, 2)) <= allowed;
}

gp_Trsf KernelTransformation(const ZavMathTransformation& transformation) {
  double c[12];
  transformation.GetCoefficients(12, c);
  gp_Trsf result;
  if (transformation.IsIdentity(0)) return result;
  // Turned there and back, as for the instances of a circular pattern, a translation is no longer exact. The kernel
  // must still know it for one.
  constexpr double Rounding = 1e-14;
  if (transformation.IsTranslation(Rounding)) {
    result.SetTranslation(gp_Vec(c[9], c[10], c[11]));
    return result;
  }
  if (!KeepsShapes(c)) ZAV_THROW(InvalidInputData);
  result.SetValues(c[0], c[1], c[2], c[9], c[3], c[4], c[5], c[10], c[6], c[7], c[8], c[11]);
  return result;
}
