/*
 * Finds the bounding box in one pass over the points and the radius of the sphere in another.
 */
#include "QelPointCloud.h"

#include <algorithm>

std::pair<Eigen::Vector3d, Eigen::Vector3d> QelPointCloud::computeBoundingBox() const {
  if (_Vertices.empty()) return {Eigen::Vector3d::Zero(), Eigen::Vector3d::Zero()};
  Eigen::Vector3d low = _Vertices.front(), high = low;
  for (const Eigen::Vector3d& vertex : _Vertices) low = low.cwiseMin(vertex), high = high.cwiseMax(vertex);
  return {low, high};
}

// The points (0, 0, 0) and (4, 3, 0) give the centre (2, 1.5, 0) and the radius 2.5.
std::pair<Eigen::Vector3d, double> QelPointCloud::computeBoundingSphere() const {
  const auto [low, high] = computeBoundingBox();
  const Eigen::Vector3d center = (low + high) / 2;
  double radius = 0;
  for (const Eigen::Vector3d& vertex : _Vertices) radius = std::max(radius, (vertex - center).norm());
  return {center, radius};
}
