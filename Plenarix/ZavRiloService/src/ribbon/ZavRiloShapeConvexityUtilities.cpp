#include "ZavRiloShapeConvexityUtilities.h"

#include "ZavHoxnull.h"
#include "ZavManifold.h"
#include "ZavPersistentCellInfra.h"

namespace {

// The face of the body that the feature's first face is or became.
ZavFace* FindFace(const ZavDeclarativeManifold& manifold, ZavPersistentBody* body, ZavPersistentCellInfra& infra,
                  const ZavListPtrZavPersistentBody* among) {
  ZavListPtrZavFace faces, images;
  manifold.GetFaces(faces);
  if (faces.IsEmpty()) return nullptr;
  ZavListPtrZavPersistentFace persistentFaces;
  for (ZavPersistentBody* holder : among ? *among : ZavListPtrZavPersistentBody{body})
    infra.GetListOfPersistentFacesInContainer({faces[1]}, holder, persistentFaces);
  infra.GetListOfPersistentFacesRepresentation(persistentFaces, body, images);
  return images.IsEmpty() ? nullptr : images[1];
}

short JudgeByNormal(const ZavMathAxis& axis, bool hasCentre, const ZavFace* face, const ZavBody* body) {
  const ZavSurParam at = face->GetInnerParam();
  ZavMathVector normal;
  if (!body->GetOutwardNormal(face, at, normal)) return 0;
  const ZavMathPoint point = face->GetInnerPoint();
  const ZavMathPoint middle =
      hasCentre ? axis.GetOrigin() : ZavMathLine(axis.GetOrigin(), axis.GetThirdDirection()).Project(point);
  return (point - middle).Dot(normal) < 0 ? -1 : 1;
}

short Judge(ZavDeclarativeManifold& manifold, const ZavFace* face, const ZavBody* body) {
  if (const ZavBoneFillet* fillet = manifold.GetAsBoneFillet()) return fillet->GetDefinition().convexity;
  if (const ZavBoneChamfer* chamfer = manifold.GetAsBoneChamfer()) return chamfer->GetDefinition().convexity;
  const auto* canonic = ZavCast<ZavCanonicManifold>(&manifold);
  if (!canonic) return 0;
  if (canonic->IsPlane()) return 1;
  return JudgeByNormal(canonic->GetAxis(), canonic->IsSphere(), face, body);
}

}  // namespace

short ZavRiloShapeConvexityUtilities::ComputeMatterConvexity(ZavSoftwareConfiguration*,
                                                             ZavDeclarativeManifold* manifold, ZavPersistentBody* body,
                                                             ZavPersistentCellInfra* infra,
                                                             const ZavListPtrZavPersistentBody* among) {
  const ZavFace* face = manifold && body && infra ? FindFace(*manifold, body, *infra, among) : nullptr;
  const short convexity = face ? Judge(*manifold, face, infra->GetBodyFromPersistentBody(body)) : 0;
  if (convexity == 0) ZavHoxnull();
  return convexity;
}
