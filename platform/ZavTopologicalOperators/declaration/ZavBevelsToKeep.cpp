/*
 * Lists the bevels of a body with the faces they lie on and the faces they rest on. Recorded
 * chamfers come first, on request, then cones at ends found in the shape itself.
 */
#include "ZavBevelsToKeep.h"

#include "EndConesKernel.h"
#include "OperatorKernel.h"
#include "ZavLiveBody.h"

static std::vector<TopoDS_Face> FacesOf(const ZavBody& body, const ZavListPtrZavCellManifold& manifolds) {
  ZavListPtrZavFace faces;
  for (const ZavCellManifold* manifold : manifolds) manifold->GetFaces(faces);
  return ZavFacesOf(body, faces);
}

// A body without a live body gives an empty list, even if it has end cones. When chamfersFollow is
// false, features stays empty and the cones alone are listed.
std::vector<BevelToKeep> ZavBevelsToKeep(const ZavBody& body, bool chamfersFollow) {
  std::vector<BevelToKeep> bevels;
  const ZavLiveBody* live = body.GetLiveBody();
  if (!live) return bevels;
  ZavListPtrZavDeclarativeManifold features;
  if (chamfersFollow) live->GetDeclarativeManifolds(features);
  for (ZavDeclarativeManifold* feature : features) {
    const ZavBoneChamfer* chamfer = feature->GetAsBoneChamfer();
    if (!chamfer) continue;
    constexpr int LengthAndAngle = 2;
    const ZavBoneChamfer::Definition& definition = chamfer->GetDefinition();
    bevels.push_back({FacesOf(body, chamfer->GetCellManifolds()),
                      {FacesOf(body, definition.firstSupports), FacesOf(body, definition.secondSupports)},
                      definition.type == LengthAndAngle});
  }
  for (const EndCone& cone : RecogniseEndCones(ZavShapeOf(body))) {
    // A cone has its end as first support and nothing as second.
    BevelToKeep& turned = bevels.emplace_back(BevelToKeep{cone.faces, {{cone.end}, {}}});
    turned.isTurned = true;
  }
  return bevels;
}
