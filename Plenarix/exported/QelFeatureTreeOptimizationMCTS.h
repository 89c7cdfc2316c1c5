#pragma once
#include "QelFeatureTreeInferenceParameters.h"
#include "QelSequenceOptimizationMCTS.h"

// Finds the sequences of candidates that explain a mesh best: much of its area covered, with little made in vain and
// little left open. Says on standard output how far it came.
//
//   QelFeatureTreeOptimizationMCTS optimization(meshArea, candidates, {}, {}, domains, {}, {}, partition);
//   optimization.optimizeFeatureTree({});
//   QelFeatureSequence best = optimization.getBestSequence();
class QelFeatureTreeOptimizationMCTS {
 public:
  using Parameters = QelFeatureTreeInferenceParameters::FeatureTreeInferenceParameters::FeatureTreeOptimization;

  // A closed-profile split belongs to the candidate at the same place; there may be none of them.
  QelFeatureTreeOptimizationMCTS(double meshArea, QelCandidateList elementaryFeatures,
                                 QelCandidateList closedProfileSplits, QelFilletList fillets,
                                 std::vector<QelFeatureDomains> elementaryFeaturesDomains,
                                 std::vector<QelFeatureDomains> closedProfileSplitsDomains,
                                 std::vector<QelFeatureDomains> filletsDomains, QelMeshPartition partition)
      : _MeshArea(meshArea),
        _ElementaryFeatures(std::move(elementaryFeatures)),
        _ClosedProfileSplits(std::move(closedProfileSplits)),
        _Fillets(std::move(fillets)),
        _ElementaryFeaturesDomains(std::move(elementaryFeaturesDomains)),
        _ClosedProfileSplitsDomains(std::move(closedProfileSplitsDomains)),
        _FilletsDomains(std::move(filletsDomains)),
        _Partition(std::move(partition)) {}
  QelFeatureTreeOptimizationMCTS(const QelFeatureTreeOptimizationMCTS&) = delete;
  QelFeatureTreeOptimizationMCTS& operator=(const QelFeatureTreeOptimizationMCTS&) = delete;

  void optimizeFeatureTree(const Parameters& parameters);

  // Before the optimisation these throw std::runtime_error.
  QelFeatureSequence getBestSequence() const;
  std::vector<QelFeatureSequence> getkBestSequences(unsigned k) const;  // best first; one at least

  const QelCandidateList& getElementaryFeatures() const { return _ElementaryFeatures; }
  const QelCandidateList& getClosedProfileSplits() const { return _ClosedProfileSplits; }
  const QelFilletList& getFillets() const { return _Fillets; }
  const std::vector<QelFeatureDomains>& getElementaryFeaturesDomains() const { return _ElementaryFeaturesDomains; }
  const std::vector<QelFeatureDomains>& getClosedProfileSplitsDomains() const { return _ClosedProfileSplitsDomains; }
  const std::vector<QelFeatureDomains>& getFilletsDomains() const { return _FilletsDomains; }
  const QelMeshPartition& getPartition() const { return _Partition; }
  const std::unique_ptr<QelSequenceOptimizationMCTS>& getOptimizationOp() const { return _OptimizationOp; }

 private:
  QelSequenceOptimizationMCTS::OptimizationProblemMCTS buildOptimizationProblem(double coverWeight,
                                                                                double complexityWeight) const;
  QelFeatureOrderRelationComputation computeOrderRelations() const;
  double computeReachableArea() const;
  void report(const QelFeatureSequence& sequence, const std::string& label) const;

  double _MeshArea;
  QelCandidateList _ElementaryFeatures, _ClosedProfileSplits;
  QelFilletList _Fillets;
  std::vector<QelFeatureDomains> _ElementaryFeaturesDomains, _ClosedProfileSplitsDomains, _FilletsDomains;
  QelMeshPartition _Partition;
  std::unique_ptr<QelSequenceOptimizationMCTS> _OptimizationOp;
};
