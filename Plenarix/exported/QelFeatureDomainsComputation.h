#pragma once
#include <map>
#include <memory>
#include <tuple>
#include <utility>

#include "QelDigitizationFillet.h"
#include "QelDigitizationProfileShape.h"
#include "QelFeatureDomains.h"

class QelMesh;

// Tells for every candidate which parts of a mesh it explains: cuts the mesh into regions whose faces all stand in the
// same relation to every candidate, and lists the regions on the surface and inside the solid of each.
//
//   QelFeatureDomainsComputation computation(mesh, 0.1, 0.1, false, 2);
//   auto [domains, splitDomains, filletDomains, partition] = computation.computeFeatureDomains(candidates, {}, {});
//
// The mesh must know its areas, normals and barycentres, and outlive the object.
class QelFeatureDomainsComputation {
 public:
  // How far a face may lie from a surface, and from the limits of a solid, to count as on or in it. Octrees give the
  // same result sooner when candidates are small; `octreeRatio` says how much smaller than the mesh their cells may
  // become.
  QelFeatureDomainsComputation(const QelMesh& mesh, double boundaryTolerance, double interiorTolerance, bool useOctrees,
                               double octreeRatio);

  struct Explained {  // faces of the mesh, in order
    std::vector<unsigned> cover, interior;
  };
  // By candidate and tolerance. Computations on the same mesh that share it look at each candidate once.
  using Known = std::map<std::pair<std::shared_ptr<const QelDigitizationProfileShape>, double>, Explained>;
  void setKnown(std::shared_ptr<Known> known) { _Known = std::move(known); }  // default: null

  // Domains of the features, of the splits by the feature at the same place, and of the fillets; then the partition.
  // Splits may be null or missing. They count as solids while this runs, then as surfaces again.
  std::tuple<std::vector<QelFeatureDomains>, std::vector<QelFeatureDomains>, std::vector<QelFeatureDomains>,
             QelMeshPartition>
  computeFeatureDomains(const QelCandidateList& features, const QelCandidateList& splits,
                        const QelFilletList& fillets) const;

 private:
  Explained classifyFaces(const QelDigitizationProfileShape& candidate,
                          const QelOctree::OrientedBoundingBox& box) const;
  std::vector<unsigned> findInBox(const std::vector<Eigen::Vector3d>& points, const std::unique_ptr<QelOctree>& octree,
                                  const QelOctree::OrientedBoundingBox& box) const;

  const QelMesh& _Mesh;
  double _BoundaryTolerance, _InteriorTolerance;
  std::unique_ptr<QelOctree> _FaceOctree, _VertexOctree;  // null unless asked for
  std::shared_ptr<Known> _Known;
};
