#pragma once
#include <vector>

#include "ZavBody.h"
#include "ZavListPtrTypes.h"
#include "ZavManifold.h"

class ZavCellManifoldGroup;
class ZavLiveBody;

// What faces mean: the features that they are a part of, and those around them.
class ZavFeaturesOfFaces {
 public:
  // Features that the cells or cell manifolds are a part of, and among these the ones that rest on neighbours.
  static void GetDeclManifolds(const ZavListPtrZavGeometry& objects, const ZavLiveBody* liveBody,
                               ZavListPtrZavDeclarativeManifold& features);
  static void GetContManifolds(const ZavListPtrZavCellManifold& manifolds, ZavListPtrZavDeclarativeManifold& features);
  // Features that refer to the manifolds: fillets on these supports, corners of these ribbons.
  static void GetDependencies(const ZavListPtrZavCellManifold& manifolds, const ZavLiveBody* liveBody,
                              ZavListPtrZavDeclarativeManifold& features);
  // Splits a mixed list by kind.
  static void SortManifolds(const ZavListPtrZavManifold& manifolds, ZavListPtrZavDeclarativeManifold& features,
                            ZavListPtr<ZavCellManifoldGroup>& groups);
  static void GetFilletsManifold(const ZavListPtrZavManifold& manifolds, ZavListPtrZavDeclarativeManifold& fillets);
  static void GetChamfersManifold(const ZavListPtrZavManifold& manifolds, ZavListPtrZavDeclarativeManifold& chamfers);
  static void GetDraftsManifold(const ZavListPtrZavManifold& manifolds, ZavListPtrZavDeclarativeManifold& drafts);
  static void GetGroupsOfConnexCellManifolds(const ZavListPtrZavCellManifold& manifolds,
                                             std::vector<ZavListPtrZavCellManifold>& groups);
  // The faces with the rest of every feature that they are a part of.
  static void ExtendTroughDeclarativeManifolds(const ZavListPtrZavFace& faces, const ZavLiveBody* liveBody,
                                               ZavListPtrZavFace& extended);
  // Neighbours of the faces as they would be without fillets and chamfers, and the ribbons that are stepped over.
  static void GetNeighboorFaceListThrowRibbons(const ZavListPtrZavFace& faces, const ZavLiveBody* liveBody,
                                               ZavListPtrZavFace& neighbours, ZavListPtrZavFace* ribbons = nullptr);
  // What lies between two sets of faces: those that touch both, as they would without fillets and chamfers.
  static void GetPathFaceListThrowRibbons(const ZavListPtrZavFace& from, const ZavListPtrZavFace& to,
                                          const ZavLiveBody* liveBody, ZavListPtrZavFace& path);
};
