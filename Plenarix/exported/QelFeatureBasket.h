#pragma once
#include <array>
#include <set>

#include "QelFeatureDomains.h"

// For every candidate, the candidates that may no longer come once it was applied. Each stands in its own set.
using QelPrecedenceMap = std::map<unsigned, std::set<unsigned>>;

// The candidates that a sequence can still take, and which regions they can still make: every region counts the
// available candidates that list it.
//
//   QelFeatureBasket basket(domains, partition.size());
//   basket.remove(candidate, precedence, domains);
//   double reachable = basket.computeExteriorPotentialCover().computeArea(partition);
class QelFeatureBasket {
 public:
  QelFeatureBasket(const std::vector<QelFeatureDomains>& domains, unsigned regionCount);

  const std::set<unsigned>& getAvailableFeatures() const { return _AvailableFeatures; }
  QelFeatureDomain computeExteriorPotentialCover() const;  // surface of added material, or cut into it
  QelFeatureDomain computeInteriorPotentialCover() const;  // surface of removed volumes, or built inside them
  // Takes out the candidates in the set of `feature`. Without such a set it throws std::out_of_range and changes
  // nothing.
  void remove(unsigned feature, const QelPrecedenceMap& relations, const std::vector<QelFeatureDomains>& domains);

 private:
  using Counts = std::array<std::vector<unsigned>, 4>;
  void count(const QelFeatureDomains& domains, unsigned change);
  QelFeatureDomain selectRegions(QelFeatureDomains::RegionType cover, QelFeatureDomains::RegionType otherCover,
                                 QelFeatureDomains::RegionType material) const;
  const std::vector<unsigned>& counts(QelFeatureDomains::RegionType type) const {
    return _Counts[type - QelFeatureDomains::PositiveCover];
  }

  std::set<unsigned> _AvailableFeatures;
  Counts _Counts;  // of the four kinds that have a sign
};
