/*
 * Wraps the caller's map as a function on kernel points, gathers the settings and leaves the
 * deforming to one kernel call. A missing map is thrown inside the algorithm, not returned as
 * null.
 */
#include "ZavTopDeformation.h"

#include "DeformKernel.h"
#include "OperatorKernel.h"
#include "ZavGeoFactory.h"
#include "ZavMathKernel.h"

ZavBody* ZavTopDeformation::Compute() {
  return ZavRunAlgorithm(*this, {_Body}, "Deformation", "TopOpIntInvalidInput", [&] {
    if (!_Map) throw KernelFailure("there is no map to deform it with");
    Deforming how;
    // With the default of 0 the factory's resolution counts; 0.01 stays 0.01.
    how.tolerance = _Strategy.tolerance > 0 ? _Strategy.tolerance : GetFactory()->GetResolution();
    for (const ZavListPtrZavFace& zone : _RigidZones) how.rigid.push_back(ZavFacesOf(*_Body, zone));
    how.rigidTogether = _RigidTogether, how.plain = _GeometricalApply != ZavFDFGeoApply_FreeForm;
    how.progress = _Progress;
    const auto map = [&](const gp_Pnt& point) { return KernelPoint(_Map->Map(FromKernel(point))); };
    return Deform(ZavShapeOf(*_Body), map, how);
  });
}
