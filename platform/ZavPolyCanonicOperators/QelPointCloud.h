#pragma once
#include <Eigen/Core>
#include <utility>
#include <vector>

// Points in space, numbered from 0.
class QelPointCloud {
 public:
  explicit QelPointCloud(std::vector<Eigen::Vector3d> vertices) : _Vertices(std::move(vertices)) {}

  const std::vector<Eigen::Vector3d>& getVertices() const { return _Vertices; }

  // The smallest and the largest corner; the origin twice without points.
  std::pair<Eigen::Vector3d, Eigen::Vector3d> computeBoundingBox() const;
  // Centre and radius of the sphere about the middle of that box that just holds every point.
  std::pair<Eigen::Vector3d, double> computeBoundingSphere() const;

 private:
  std::vector<Eigen::Vector3d> _Vertices;
};
