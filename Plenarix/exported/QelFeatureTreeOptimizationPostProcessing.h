#pragma once
#include "QelDigitizationExtrude.h"
#include "QelFeatureSequence.h"

class QelMesh;

// Improves sequences after the search, and makes splits for that out of the segments of profiles.
//
//   QelFeatureTreeOptimizationPostProcessing postProcessing(mesh);
//   QelCandidateList splits = postProcessing.generateElementarySplitsNotErasingMesh(candidates, 0.002);
class QelFeatureTreeOptimizationPostProcessing {
 public:
  explicit QelFeatureTreeOptimizationPostProcessing(const QelMesh& mesh);  // which must outlive it

  // Without the features that add nothing to what the sequence covers, and with the splits that visibly do.
  static QelFeatureSequence postProcessSequence(const QelFeatureSequence& sequence, const QelCandidateList& splits,
                                                const std::vector<QelFeatureDomains>& splitDomains,
                                                const QelMeshPartition& partition);

  // For every straight or free segment of an extrusion's profile, the surface through it that reaches across the whole
  // mesh, when it lies on some of the mesh and would cut away hardly any. The tolerance is a part of the mesh's size.
  QelCandidateList generateElementarySplitsNotErasingMesh(const QelCandidateList& candidates, double tolerance) const;

 private:
  std::vector<std::shared_ptr<QelDigitizationExtrude>> getElementarySplitsFromExtrude(
      const QelDigitizationExtrude& extrude) const;
  bool canSplitBeUseful(const QelDigitizationExtrude& split, double tolerance) const;

  const QelMesh& _Mesh;
  Eigen::Vector3d _Center;  // of the sphere around the mesh
  double _Radius;
};
