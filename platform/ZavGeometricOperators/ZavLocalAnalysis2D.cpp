/*
 * Asks the kernel for the two main curvatures of a face at one place and keeps them with their
 * directions, so that the curvature along other directions is later combined from these without
 * the kernel.
 */
#include "ZavLocalAnalysis2D.h"

#include "ShapeQueriesKernel.h"
#include "ZavBodyKernel.h"
#include "ZavMathKernel.h"

double ZavLocalAnalysis2D::GetNormalCurvature(const ZavMathVector& direction) const {
  double curvature = 0;
  // Euler's formula: each curvature counts by the squared cosine of the angle to its direction, so
  // 0 and 0.2 give 0.1 at 45 degrees.
  for (const int i : {0, 1})
    curvature += _Curvatures[i] * std::pow(direction.Dot(_Directions[i]) / direction.Norm(), 2);
  return curvature;
}

std::unique_ptr<ZavLocalAnalysis2D> ZavHoxCreateLocalAnalysis2D(const ZavFace& face, const ZavSurParam& at) {
  try {
    const SurfacePoint place = EvaluateFace(ZavFaceOf(face), {at.GetParamU(), at.GetParamV()});
    auto analysis = std::make_unique<ZavLocalAnalysis2D>();
    for (const int i : {0, 1}) {
      analysis->_Directions[i] = FromKernel(gp_Vec(place.direction[i]));
      analysis->_Curvatures[i] = place.curvature[i];
    }
    return analysis;
  } catch (const KernelFailure&) {
    return nullptr;
  }
}
