#pragma once
#include <utility>
#include <vector>

#include "QelMeshRegion.h"

// Regions of a partition by their numbers, in the order in which they came.
class QelFeatureDomain {
 public:
  QelFeatureDomain() = default;
  explicit QelFeatureDomain(std::vector<unsigned> regions) : _MeshRegions(std::move(regions)) {}

  const std::vector<unsigned>& getMeshRegions() const { return _MeshRegions; }
  bool isEmpty() const { return _MeshRegions.empty(); }
  void addRegion(unsigned region);  // once only
  void addRegionWithoutChecking(unsigned region) { _MeshRegions.push_back(region); }
  double computeArea(const QelMeshPartition& partition) const;

 private:
  std::vector<unsigned> _MeshRegions;
};

// What both hold, what only `a` holds, and everything: in the order of `a`, then of `b`.
QelFeatureDomain intersectDomains(const QelFeatureDomain& a, const QelFeatureDomain& b);
QelFeatureDomain subtractDomains(const QelFeatureDomain& a, const QelFeatureDomain& b);
QelFeatureDomain uniteDomains(const QelFeatureDomain& a, const QelFeatureDomain& b);

// The regions that hold any of the mesh faces.
QelFeatureDomain findTouchedRegions(const std::vector<unsigned>& faces, const QelMeshPartition& partition);
