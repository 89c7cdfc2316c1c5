/*
 * Counts for each region how many available features cover it or have it in their interior, so
 * that potential covers follow from the counts without a pass over the features. The constructor
 * counts every feature in and removal counts them out again; the counts and _AvailableFeatures
 * have to change together.
 */
#include "QelFeatureBasket.h"

using Domains = QelFeatureDomains;

QelFeatureBasket::QelFeatureBasket(const std::vector<QelFeatureDomains>& domains, unsigned regionCount) {
  _Counts.fill(std::vector<unsigned>(regionCount));
  for (unsigned feature = 0; feature < domains.size(); ++feature) {
    count(domains[feature], 1);
    _AvailableFeatures.insert(_AvailableFeatures.end(), feature);
  }
}

void QelFeatureBasket::count(const QelFeatureDomains& domains, unsigned change) {
  for (unsigned i = 0; i < _Counts.size(); ++i) {
    // The order of _Counts has to match the RegionType values from PositiveCover on.
    for (const unsigned region : domains.getDomainRegions(Domains::RegionType(Domains::PositiveCover + i)))
      _Counts[i][region] += change;
  }
}

QelFeatureDomain QelFeatureBasket::selectRegions(Domains::RegionType cover, Domains::RegionType otherCover,
                                                 Domains::RegionType material) const {
  QelFeatureDomain selected;
  for (unsigned region = 0; region < _Counts[0].size(); ++region) {
    if (counts(cover)[region] || (counts(otherCover)[region] && counts(material)[region]))
      selected.addRegionWithoutChecking(region);
  }
  return selected;
}

QelFeatureDomain QelFeatureBasket::computeExteriorPotentialCover() const {
  return selectRegions(Domains::PositiveCover, Domains::NegativeCover, Domains::PositiveInterior);
}

QelFeatureDomain QelFeatureBasket::computeInteriorPotentialCover() const {
  return selectRegions(Domains::NegativeCover, Domains::PositiveCover, Domains::NegativeInterior);
}

void QelFeatureBasket::remove(unsigned feature, const QelPrecedenceMap& relations,
                              const std::vector<QelFeatureDomains>& domains) {
  for (const unsigned gone : relations.at(feature)) {
    // A feature that is already gone is not counted out twice. Adding -1u wraps around and so
    // lowers an unsigned count by one.
    if (_AvailableFeatures.erase(gone)) count(domains[gone], -1u);
  }
}
