#pragma once
#include "QelFeatureDomainsComputation.h"
#include "QelFeatureTreeOptimizationMCTS.h"
#include "QelFeatureTreeOptimizationPostProcessing.h"

class QelCADFeatureTree;

// Works out how a body was built: from candidate features and a mesh of its surface to an ordered feature tree.
//
//   QelFeatureTreeInference inference(mesh, QelFeatureTreeInferenceParameters::getParametersFromCategory("Uniform"));
//   QelFeatureSequence sequence = inference.optimizeFeatureTree(candidates, {});
//   auto tree = inference.generateFeatureTree(sequence.getSequenceFeatures(), sequence.getSequenceFillets());
//
// The mesh must know its areas, normals and barycentres, and outlive the object.
class QelFeatureTreeInference {
 public:
  using Parameters = QelFeatureTreeInferenceParameters::FeatureTreeInferenceParameters;
  using DomainsList = std::vector<QelFeatureDomains>;

  QelFeatureTreeInference(const QelMesh& mesh, const Parameters& parameters) : _Mesh(mesh), _Parameters(parameters) {}

  void SetPostProcessSplits(const QelCandidateList& splits) { _PostProcessSplits = splits; }  // tried after the search
  // Keeps thin features apart: nothing counts as lying on a face from half this length on. Default: unset.
  void setSmallestExtrudeLength(double length) { _SmallestExtrudeLength = length; }

  // For several searches on the same mesh. Default: null.
  void setKnown(std::shared_ptr<QelFeatureDomainsComputation::Known> known) { _Known = std::move(known); }

  QelFeatureSequence optimizeFeatureTree(QelCandidateList candidates, QelFilletList fillets);
  // The best ones in order, one at least; without the splits. Throws std::logic_error when there is none.
  std::vector<QelFeatureSequence> optimizeKFeatureTrees(QelCandidateList candidates, QelFilletList fillets, unsigned k);
  std::vector<QelFeatureSequence> postProcessBestSequences(const std::vector<QelFeatureSequence>& sequences,
                                                           const QelCandidateList& splits,
                                                           const DomainsList& splitDomains) const;
  std::shared_ptr<QelCADFeatureTree> generateFeatureTree(const QelCandidateList& features,
                                                         const QelFilletList& fillets) const;

  // Domains of the candidates, of their splits and of the extra features.
  std::tuple<DomainsList, DomainsList, DomainsList> computeFeatureDomains(const QelCandidateList& candidates,
                                                                          const QelCandidateList& splits,
                                                                          const QelFilletList& fillets,
                                                                          const QelCandidateList& extraFeatures);

  QelCandidateList generateElementarySplits(const QelCandidateList& candidates);
  // For every candidate the surface of its pad, across the whole mesh; null when it is no pad.
  QelCandidateList generateClosedProfileSplits(const QelCandidateList& candidates) const;
  // Those of the last domain computation that a sequence leaves out although their edges are there.
  QelFilletList generateRemainingFillets(const QelFeatureDomains& sequenceDomains) const;

  // Lets the limits of every feature follow the surfaces that are there before it.
  void setFeatureConstraints(const QelCandidateList& features, const DomainsList& domains) const;
  void optimizeConstraints(const QelCandidateList& features) const {}  // they are as good as they get

  // Of the last run; the driver is null before it.
  const std::unique_ptr<QelFeatureTreeOptimizationMCTS>& getOptimization() const { return _Optimization; }
  const QelMeshPartition& getPartition() const { return _Partition; }

 private:
  void optimize(const QelCandidateList& candidates, const QelFilletList& fillets, DomainsList domains,
                DomainsList splitDomains);
  bool setFeatureLimitConstraint(QelDigitizationProfileShape& feature, const std::vector<unsigned>& faces,
                                 QelCADProfileSurface::LimitingMode mode, bool first,
                                 const QelFeatureDomains& before) const;

  const QelMesh& _Mesh;
  Parameters _Parameters;
  std::unique_ptr<QelFeatureTreeOptimizationMCTS> _Optimization;
  QelFilletList _Fillets;
  DomainsList _FilletDomains;
  QelCandidateList _PostProcessSplits;
  QelMeshPartition _Partition;
  double _SmallestExtrudeLength = -1;
  std::shared_ptr<QelFeatureDomainsComputation::Known> _Known;
};
