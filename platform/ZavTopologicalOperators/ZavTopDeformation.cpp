/*
 * Deforms a body by sending kernel points through the caller's map and back; a missing map is
 * refused inside the run, as a kernel failure.
 */
#include "ZavTopDeformation.h"

#include "DeformKernel.h"
#include "OperatorKernel.h"
#include "ZavGeoFactory.h"
#include "ZavMathKernel.h"

ZavBody* ZavTopDeformation::Compute() {
  return ZavRunAlgorithm(*this, {_Body}, "Deformation", "TopOpIntInvalidInput", [&] {
    if (!_Map) throw KernelFailure("there is no map to deform it with");
    const auto map = [&](const gp_Pnt& point) { return KernelPoint(_Map->Map(FromKernel(point))); };
    return Deform(ZavShapeOf(*_Body), map, GetFactory()->GetResolution());
  });
}
