/*
 * Copies the points near each rounded edge into the caller's list, one inner list per edge,
 * replacing what it held.
 */
#include "ZavDigitizationEdgeFillet.h"

#include "ZavMathPoint.h"

HRESULT ZavDigitizationEdgeFillet::GetPlacesNearEdges(std::vector<std::vector<ZavMathPoint>>& places) const {
  places.clear();
  for (const auto& edge : _Fillet.getPointsNearEdge()) {
    places.emplace_back();
    for (const Eigen::Vector3d& place : edge) places.back().emplace_back(place.x(), place.y(), place.z());
  }
  return S_OK;
}
