/*
 * Checks the faces against the vertices once, then derives barycentres, normals and areas on
 * request. Each compute method for faces clears and refills its arrays in the order of the faces,
 * so it can be called again. The area sums read what computeFaceNormalsAndAreas stored, so that
 * has to run first.
 */
#include "QelMesh.h"

#include <Eigen/Geometry>
#include <numeric>
#include <stdexcept>

QelMesh::QelMesh(std::vector<Eigen::Vector3d> vertices, std::vector<Face> faces)
    : QelPointCloud(std::move(vertices)), _Faces(std::move(faces)) {
  for (const Face& face : _Faces) {
    for (const unsigned vertex : face) {
      if (vertex >= getVertices().size()) throw std::invalid_argument("QelMesh: a face names a missing vertex");
    }
  }
}

void QelMesh::computeFaceBarycenters() {
  _Barycenters.clear();
  for (const auto& [a, b, c] : _Faces)
    _Barycenters.push_back((getVertices()[a] + getVertices()[b] + getVertices()[c]) / 3);
}

void QelMesh::computeFaceNormalsAndAreas(double tolerance) {
  _Normals.clear();
  _Areas.clear();
  for (const auto& [a, b, c] : _Faces) {
    const Eigen::Vector3d& corner = getVertices()[a];
    // The corners (0, 0, 0), (2, 0, 0), (0, 2, 0) give the cross product (0, 0, 4), hence the area
    // 2 and the normal (0, 0, 1).
    const Eigen::Vector3d cross = (getVertices()[b] - corner).cross(getVertices()[c] - corner);
    const double area = cross.norm() / 2;
    _Areas.push_back(area);
    _Normals.push_back(area > tolerance ? Eigen::Vector3d(cross / (2 * area)) : Eigen::Vector3d::Zero());
  }
}

double QelMesh::computeMeshArea() const {
  return std::accumulate(_Areas.begin(), _Areas.end(), 0.0);
}

double QelMesh::computeSubMeshArea(const std::vector<unsigned>& faces) const {
  double area = 0;
  for (const unsigned face : faces) area += _Areas[face];
  return area;
}
