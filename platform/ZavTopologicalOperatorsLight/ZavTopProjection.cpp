/*
 * Takes the faces of the skin and a plane through the given origin and normal, and lets
 * LineOfFaces work out the wire.
 */
#include "ZavTopProjection.h"

#include "ExtrudedFacesKernel.h"
#include "OperatorKernel.h"
#include "ZavMathKernel.h"

ZavBody* ZavTopProjection::Compute() {
  return ZavRunAlgorithm(*this, {}, "Projection", "TopOpIntBadTopology", [&] {
    const gp_Pln plane(KernelPoint(_Plane.GetOrigin()), KernelVector(_Plane.GetNormal()));
    ZavListPtrZavFace faces;
    _Skin->GetAllFaces(faces);
    return LineOfFaces(ZavFacesOf(*_Skin, faces), plane);
  });
}
