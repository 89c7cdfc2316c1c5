#include "ZavMathKernel.h"

gp_Trsf KernelTransformation(const ZavMathTransformation& transformation) {
  double c[12];
  transformation.GetCoefficients(12, c);
  gp_Trsf result;
  if (transformation.IsTranslation())
    result.SetTranslation(gp_Vec(c[9], c[10], c[11]));
  else
    result.SetValues(c[0], c[1], c[2], c[9], c[3], c[4], c[5], c[10], c[6], c[7], c[8], c[11]);
  return result;
}
