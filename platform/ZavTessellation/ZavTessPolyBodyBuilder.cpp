/*
 * Meshes a body face by face, joins the pieces into one mesh and notes which run of triangles each
 * face received. GetTrianglesOf reads these notes, so Run has to come first.
 */
#include "ZavTessPolyBodyBuilder.h"

#include "FaceGraph.h"
#include "MeshKernel.h"
#include "OperatorKernel.h"
#include "QelMesh.h"
#include "ZavHoxTessBody.h"

std::unique_ptr<QelMesh> ZavTessPolyBodyBuilder::Run() {
  std::vector<Eigen::Vector3d> points;
  std::vector<QelMesh::Face> triangles;
  try {
    const FaceGraph graph(ZavShapeOf(_Body));
    const std::vector<FaceMesh> meshes = MeshOf(ZavShapeOf(_Body), _Parameters.GetSag(), _Parameters.GetStep());
    // Mesh i is taken for face i of the graph, so both have to number the faces alike.
    for (int i = 0; i < graph.NbFaces(); ++i) {
      // Each piece numbers its points from 0: after 4 earlier points its triangle (0, 1, 2)
      // becomes (4, 5, 6).
      const auto firstPoint = static_cast<unsigned>(points.size()), first = static_cast<unsigned>(triangles.size());
      for (const gp_Pnt& point : meshes[i].points) points.emplace_back(point.X(), point.Y(), point.Z());
      for (const auto& [a, b, c] : meshes[i].triangles)
        triangles.push_back({firstPoint + a, firstPoint + b, firstPoint + c});
      _Triangles[ZavCellOf(*_Body.GetFactory(), graph.Face(i))->GetAsFace()] = {
          first, static_cast<unsigned>(triangles.size())};
    }
  } catch (const KernelFailure& failure) {
    throw ZavErrorOf(failure, _Body.GetFactory(), "TopOpIntBadTopology");
  }
  return std::make_unique<QelMesh>(std::move(points), std::move(triangles));
}

std::pair<unsigned, unsigned> ZavTessPolyBodyBuilder::GetTrianglesOf(const ZavFace* face) const {
  const auto found = _Triangles.find(face);
  // Equal ends make an empty range, so a loop over it does nothing.
  return found == _Triangles.end() ? std::pair(0u, 0u) : found->second;
}
