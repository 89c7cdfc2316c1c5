/*
 * Combines sets of mesh regions that are kept as plain lists. Intersection and difference filter
 * the first list by the second, and union appends what the first lacks, so the order of the first
 * list survives in all three. Flags indexed by region number replace searches, at a memory cost
 * that grows with the largest number.
 */
#include "QelFeatureDomain.h"

#include <algorithm>
#include <unordered_set>

namespace {

// One flag for every region up to the largest: the search combines domains millions of times.
class RegionFlags {
 public:
  explicit RegionFlags(const QelFeatureDomain& domain) {
    const std::vector<unsigned>& regions = domain.getMeshRegions();
    if (!regions.empty()) _Flags.resize(*std::max_element(regions.begin(), regions.end()) + 1);
    for (const unsigned region : regions) _Flags[region] = 1;
  }
  bool operator[](unsigned region) const { return region < _Flags.size() && _Flags[region]; }
  bool Add(unsigned region) {  // false when it was there
    if (region >= _Flags.size()) _Flags.resize(region + 1);
    return !std::exchange(_Flags[region], 1);
  }

 private:
  std::vector<char> _Flags;
};

QelFeatureDomain Select(const QelFeatureDomain& from, const QelFeatureDomain& by, bool held) {
  if (by.isEmpty()) return held ? QelFeatureDomain() : from;
  const RegionFlags flags(by);
  std::vector<unsigned> selected;
  for (const unsigned region : from.getMeshRegions()) {
    // From regions 3, 1, 7 and the flags of 1, 7, 9, held keeps 1, 7 and its opposite keeps 3.
    if (flags[region] == held) selected.push_back(region);
  }
  return QelFeatureDomain(std::move(selected));
}

}  // namespace

void QelFeatureDomain::addRegion(unsigned region) {
  // Searches the whole list each time, so loops that already know a region is new use
  // addRegionWithoutChecking.
  if (std::find(_MeshRegions.begin(), _MeshRegions.end(), region) == _MeshRegions.end()) _MeshRegions.push_back(region);
}

double QelFeatureDomain::computeArea(const QelMeshPartition& partition) const {
  double area = 0;
  for (const unsigned region : _MeshRegions) area += partition[region]->getArea();
  return area;
}

QelFeatureDomain intersectDomains(const QelFeatureDomain& a, const QelFeatureDomain& b) {
  return Select(a, b, true);
}

QelFeatureDomain subtractDomains(const QelFeatureDomain& a, const QelFeatureDomain& b) {
  return Select(a, b, false);
}

QelFeatureDomain uniteDomains(const QelFeatureDomain& a, const QelFeatureDomain& b) {
  if (b.isEmpty()) return a;
  QelFeatureDomain united = a;
  RegionFlags flags(a);
  for (const unsigned region : b.getMeshRegions()) {
    // Add also marks the region, so one that b lists twice still enters once.
    if (flags.Add(region)) united.addRegionWithoutChecking(region);
  }
  return united;
}

QelFeatureDomain findTouchedRegions(const std::vector<unsigned>& faces, const QelMeshPartition& partition) {
  QelFeatureDomain touched;
  if (faces.empty()) return touched;
  const std::unordered_set<unsigned> wanted(faces.begin(), faces.end());
  for (unsigned region = 0; region < partition.size(); ++region) {
    const std::vector<unsigned>& held = partition[region]->getFaceIndices();
    // One wanted face is enough to select a region. Each region is visited once, so no check for
    // repeats is needed.
    if (std::any_of(held.begin(), held.end(), [&](unsigned face) { return wanted.contains(face); }))
      touched.addRegionWithoutChecking(region);
  }
  return touched;
}
