#include "ZavBevelsToKeep.h"

#include "OperatorKernel.h"
#include "ZavLiveBody.h"

static std::vector<TopoDS_Face> FacesOf(const ZavBody& body, const ZavListPtrZavCellManifold& manifolds) {
  ZavListPtrZavFace faces;
  for (const ZavCellManifold* manifold : manifolds) manifold->GetFaces(faces);
  return ZavFacesOf(body, faces);
}

std::vector<BevelToKeep> ZavBevelsToKeep(const ZavBody& body) {
  std::vector<BevelToKeep> bevels;
  ZavListPtrZavDeclarativeManifold features;
  if (const ZavLiveBody* live = body.GetLiveBody()) live->GetDeclarativeManifolds(features);
  for (ZavDeclarativeManifold* feature : features) {
    const ZavBoneChamfer* chamfer = feature->GetAsBoneChamfer();
    if (!chamfer) continue;
    constexpr int LengthAndAngle = 2;
    const ZavBoneChamfer::Definition& definition = chamfer->GetDefinition();
    bevels.push_back({FacesOf(body, chamfer->GetCellManifolds()),
                      {FacesOf(body, definition.firstSupports), FacesOf(body, definition.secondSupports)},
                      definition.type == LengthAndAngle});
  }
  return bevels;
}
