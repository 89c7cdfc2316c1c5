/*
 * Appends one feature to a sequence, adding its cover to the total area and merging its domains
 * into the running ones. The three lists grow together, so one position describes one feature.
 */
#include "QelFeatureSequence.h"

void QelFeatureSequence::addFeatureToSequence(const std::shared_ptr<QelDigitizationProfileShape>& feature,
                                              unsigned index, const QelFeatureDomains& domains,
                                              const QelMeshPartition& partition) {
  _TotalSeparatedArea += domains.getDomain(QelFeatureDomains::Cover).computeArea(partition);
  _SequenceDomains = combineSequenceDomains(_SequenceDomains, domains);
  _SequenceFeatures.push_back(feature);
  _SequenceFeaturesIdx.push_back(index);
  _SequenceFeaturesDomains.push_back(domains);
}
