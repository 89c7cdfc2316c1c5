#pragma once
#include "QelDigitizationFillet.h"
#include "QelDigitizationProfileShape.h"
#include "QelFeatureDomains.h"

// Candidates in the order in which a body may have been built, and what the body made of them covers. Copies share the
// candidates.
class QelFeatureSequence {
 public:
  QelFeatureSequence() = default;
  QelFeatureSequence(QelCandidateList features, std::vector<unsigned> featuresIdx, QelFilletList fillets,
                     std::vector<QelFeatureDomains> featuresDomains, QelFeatureDomains sequenceDomains,
                     double totalSeparatedArea)
      : _SequenceFeatures(std::move(features)),
        _SequenceFeaturesIdx(std::move(featuresIdx)),
        _SequenceFillets(std::move(fillets)),
        _SequenceFeaturesDomains(std::move(featuresDomains)),
        _SequenceDomains(std::move(sequenceDomains)),
        _TotalSeparatedArea(totalSeparatedArea) {}
  std::shared_ptr<QelFeatureSequence> clone() const { return std::make_shared<QelFeatureSequence>(*this); }
  QelFeatureSequence getEmptySequence() const { return {}; }

  // `index` is the place of the feature among all candidates.
  void addFeatureToSequence(const std::shared_ptr<QelDigitizationProfileShape>& feature, unsigned index,
                            const QelFeatureDomains& domains, const QelMeshPartition& partition);

  double computeCurrentCoverArea(const QelMeshPartition& partition) const {
    return _SequenceDomains.getPositiveCoverArea(partition);
  }
  double computeComplexityTerm(double coverArea) const { return _TotalSeparatedArea - coverArea; }

  const QelCandidateList& getSequenceFeatures() const {
    return _SequenceFeatures;
  }  // null where a candidate was left out
  void setSequenceFeatures(const QelCandidateList& features) { _SequenceFeatures = features; }
  const std::vector<unsigned>& getSequenceFeaturesIdx() const { return _SequenceFeaturesIdx; }
  void setSequenceFeaturesIdx(const std::vector<unsigned>& featuresIdx) { _SequenceFeaturesIdx = featuresIdx; }
  const QelFilletList& getSequenceFillets() const { return _SequenceFillets; }
  void setSequenceFillets(const QelFilletList& fillets) { _SequenceFillets = fillets; }

  const std::vector<QelFeatureDomains>& getSequenceFeaturesDomains() const { return _SequenceFeaturesDomains; }
  void setSequenceFeaturesDomains(const std::vector<QelFeatureDomains>& domains) { _SequenceFeaturesDomains = domains; }
  void addSequenceFeaturesDomains(const QelFeatureDomains& domains) { _SequenceFeaturesDomains.push_back(domains); }
  const QelFeatureDomains& getSequenceDomains() const { return _SequenceDomains; }  // of the whole sequence
  void setSequenceDomains(const QelFeatureDomains& domains) { _SequenceDomains = domains; }
  // What all features and fillets cover, counted as often as it is covered.
  double getTotalSeparatedArea() const { return _TotalSeparatedArea; }
  void setTotalSeparatedArea(double area) { _TotalSeparatedArea = area; }

 private:
  QelCandidateList _SequenceFeatures;
  std::vector<unsigned> _SequenceFeaturesIdx;
  QelFilletList _SequenceFillets;
  std::vector<QelFeatureDomains> _SequenceFeaturesDomains;
  QelFeatureDomains _SequenceDomains;
  double _TotalSeparatedArea = 0;
};
