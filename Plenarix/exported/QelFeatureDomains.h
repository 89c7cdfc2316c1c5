#pragma once
#include <map>

#include "QelFeatureDomain.h"

// The regions that a candidate, or a sequence of them, has to do with, by how. A question for a kind that is missing
// throws std::out_of_range; only a set made from a map can lack one.
class QelFeatureDomains {
 public:
  enum RegionType {
    Cover = 0,     // on its surface
    Interior = 1,  // inside its solid; for a split, on the side that it removes
    PositiveCover = 2,
    NegativeCover = 3,  // the same for what removes material, and for splits
    PositiveInterior = 4,
    NegativeInterior = 5
  };

  QelFeatureDomains();
  explicit QelFeatureDomains(std::map<RegionType, QelFeatureDomain> domains) : _Domains(std::move(domains)) {}

  const std::map<RegionType, QelFeatureDomain>& getDomains() const { return _Domains; }
  const QelFeatureDomain& getDomain(RegionType type) const { return _Domains.at(type); }
  const std::vector<unsigned>& getDomainRegions(RegionType type) const { return getDomain(type).getMeshRegions(); }
  void addRegionToDomain(RegionType type, unsigned region) { _Domains.at(type).addRegion(region); }
  double getPositiveCoverArea(const QelMeshPartition& partition) const {
    return getDomain(PositiveCover).computeArea(partition);
  }

 private:
  std::map<RegionType, QelFeatureDomain> _Domains;
};

// The domains of a sequence after one more feature or fillet: its solid swallows the surface inside it, and its surface
// shows on the outside where it adds to the open or cuts into material, else on the inside.
QelFeatureDomains combineSequenceDomains(const QelFeatureDomains& sequence, const QelFeatureDomains& feature);
