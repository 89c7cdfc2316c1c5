#pragma once
#include <array>

#include "QelPointCloud.h"

// A triangle mesh. Faces are numbered from 0; seen from outside the solid their vertices run counter-clockwise, so that
// normals point out of it.
//
//   QelMesh mesh(vertices, triangles);
//   mesh.computeFaceBarycenters();
//   mesh.computeFaceNormalsAndAreas(1e-8);
//   double area = mesh.computeMeshArea();
class QelMesh : public QelPointCloud {
 public:
  using Face = std::array<unsigned, 3>;

  // Throws std::invalid_argument when a face names a vertex that does not exist.
  QelMesh(std::vector<Eigen::Vector3d> vertices, std::vector<Face> faces);

  const std::vector<Face>& getFaces() const { return _Faces; }

  // Fill what the questions below answer. A face whose area is at most the tolerance has no normal, but a zero vector.
  void computeFaceBarycenters();
  void computeFaceNormalsAndAreas(double tolerance);

  const std::vector<Eigen::Vector3d>& getFaceBarycenters() const { return _Barycenters; }
  const Eigen::Vector3d& getFaceBarycenter(unsigned face) const { return _Barycenters[face]; }
  const Eigen::Vector3d& getFaceNormal(unsigned face) const { return _Normals[face]; }
  double getFaceArea(unsigned face) const { return _Areas[face]; }
  double computeMeshArea() const;
  double computeSubMeshArea(const std::vector<unsigned>& faces) const;

 private:
  std::vector<Face> _Faces;
  std::vector<Eigen::Vector3d> _Barycenters, _Normals;
  std::vector<double> _Areas;
};
