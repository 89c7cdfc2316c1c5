/*
 * Holds the faces of one mesh region, computes their area on request and divides a region in two
 * by a predicate.
 */
#include "QelMeshRegion.h"

#include "QelMesh.h"

void QelMeshRegion::computeArea(const QelMesh& mesh) {
  _Area = mesh.computeSubMeshArea(_FaceIndices);
}

std::pair<QelMeshRegion::RegionPtr, QelMeshRegion::RegionPtr> QelMeshRegion::computeLogicalSubRegions(
    const RegionPtr& region, const std::function<bool(unsigned face)>& predicate) {
  std::vector<unsigned> inside, outside;
  for (const unsigned face : region->_FaceIndices) (predicate(face) ? inside : outside).push_back(face);
  // An undivided region is returned by its own pointer, not copied; an empty one counts as inside.
  if (outside.empty()) return {region, nullptr};
  if (inside.empty()) return {nullptr, region};
  return {std::make_shared<QelMeshRegion>(std::move(inside)), std::make_shared<QelMeshRegion>(std::move(outside))};
}
