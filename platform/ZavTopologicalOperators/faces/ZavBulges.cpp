/*
 * Puts the faces, circles and heights of the bulges into the kernel's terms, in the order given,
 * and has WithBulges make them all in a single run on the body's shape.
 */
#include "ZavBulges.h"

#include "BulgeKernel.h"
#include "OperatorKernel.h"
#include "ZavMathKernel.h"

static std::vector<Bulge> KernelBulges(const ZavBody& body, const std::vector<ZavBulge>& given) {
  std::vector<Bulge> bulges;
  for (const auto& [faces, circle, height] : given)
    bulges.push_back({ZavFacesOf(body, faces), KernelAxes(circle.GetPlane()), circle.GetRadius(), height});
  return bulges;
}

ZavBody* ZavBulges::Compute() {
  return ZavRunAlgorithm(*this, {_Body}, "Bulges", "TopOpInLiveCircularShapeOpe_ERR_8446",
                         [&] { return WithBulges(ZavShapeOf(*_Body), KernelBulges(*_Body, _Bulges)); });
}
