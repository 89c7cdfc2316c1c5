/*
 * Lets a builder read its feature once, and gathers faces from manifolds without duplicates.
 */
#include "ZavBldFeatSpec.h"

ZavListPtrZavFace ZavBldFeatSpec::FacesOf(const ZavListPtrZavCellManifold& manifolds) {
  ZavListPtrZavFace faces;
  for (const ZavCellManifold* manifold : manifolds) manifold->GetFaces(faces);
  faces.RemoveDuplicates();
  return faces;
}

void ZavBldFeatSpec::SetNavigator(const ZavManifoldNavigator& navigator, const ZavLiveBody& recognised,
                                  ZavPersistentBody* body) {
  if (_IsBuilt) ThrowInvalidInput();
  // Set before the build, so a builder whose build threw refuses a second try as well.
  _IsBuilt = true;
  Build(navigator, recognised, body);
}
