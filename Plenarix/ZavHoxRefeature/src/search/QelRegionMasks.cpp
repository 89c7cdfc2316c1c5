/*
 * Does the set algebra of feature domains on bit masks, one bit for each mesh region, so that 64
 * regions are handled at once. The constructor turns the domains of all features and closed
 * profile splits into masks and notes which features each feature rules out. A State holds the
 * features still available and the four region sets of a sequence: Start gives the empty one,
 * After derives the next when a feature is added, and ReachableCover and AreaBeside evaluate it.
 * Both the masks and the states use the order of Kinds, which the indices 0 to 3 rely on.
 */
#include "QelRegionMasks.h"

#include <algorithm>
#include <bit>

using Domains = QelFeatureDomains;

namespace {

constexpr Domains::RegionType Kinds[] = {Domains::PositiveCover, Domains::NegativeCover, Domains::PositiveInterior,
                                         Domains::NegativeInterior};

void Set(QelRegionMasks::Bits& bits, unsigned place) {
  // Place 70 is bit 6 of word 1. The 1 is widened first, as shifting a plain int by up to 63 would
  // be undefined.
  bits[place / 64] |= std::uint64_t(1) << place % 64;
}

template <class Visit>
void ForEach(const QelRegionMasks::Bits& bits, const Visit& visit) {
  // Each round visits the lowest set bit and then clears it with left & (left - 1): 10100 in
  // binary visits 2, then 4. Places come in rising order and empty words cost one test.
  for (std::size_t word = 0; word < bits.size(); ++word)
    for (std::uint64_t left = bits[word]; left != 0; left &= left - 1)
      visit(static_cast<unsigned>(64 * word) + static_cast<unsigned>(std::countr_zero(left)));
}

}  // namespace

QelRegionMasks::QelRegionMasks(const QelFeatureSequenceNode::Candidates& candidates)
    : _Words((candidates.partition.size() + 63) / 64) {
  for (const auto& region : candidates.partition) _Areas.push_back(region->getArea());
  for (const QelFeatureDomains& domains : candidates.featuresDomains)
    _Features.push_back(MaskOf(domains, candidates.partition));
  for (const QelFeatureDomains& domains : candidates.closedProfileSplitsDomains)
    _Splits.push_back(MaskOf(domains, candidates.partition));
  for (unsigned feature = 0; feature < _Features.size(); ++feature) {
    // Has one bit for each feature, not for each region, and is therefore sized apart from _Words.
    Bits& gone = _Gone.emplace_back((_Features.size() + 63) / 64);
    for (const unsigned other : candidates.precedenceMap.at(feature)) Set(gone, other);
  }
}

QelRegionMasks::Bits QelRegionMasks::BitsOf(const QelFeatureDomain& domain) const {
  Bits bits(_Words);
  for (const unsigned region : domain.getMeshRegions()) Set(bits, region);
  return bits;
}

QelRegionMasks::Mask QelRegionMasks::MaskOf(const QelFeatureDomains& domains, const QelMeshPartition& partition) const {
  Mask mask;
  for (std::size_t kind = 0; kind < 4; ++kind) mask.regions[kind] = BitsOf(domains.getDomain(Kinds[kind]));
  mask.cover = BitsOf(domains.getDomain(Domains::Cover));
  mask.interior = BitsOf(domains.getDomain(Domains::Interior));
  mask.area = domains.getDomain(Domains::Cover).computeArea(partition);
  // Lets After skip the work on regions for a feature that touches none.
  mask.isEmpty = std::all_of(domains.getDomains().begin(), domains.getDomains().end(),
                             [](const auto& one) { return one.second.isEmpty(); });
  return mask;
}

QelRegionMasks::State QelRegionMasks::Start() const {
  State state;
  state.available.resize((_Features.size() + 63) / 64);
  // Sets bits one by one so that those beyond the last feature stay 0 and ForEach never visits a
  // feature that does not exist.
  for (unsigned feature = 0; feature < _Features.size(); ++feature) Set(state.available, feature);
  state.regions.fill(Bits(_Words));
  return state;
}

QelRegionMasks::State QelRegionMasks::After(const State& before, unsigned feature, bool isSplit) const {
  State after = before;
  for (std::size_t word = 0; word < after.available.size(); ++word) after.available[word] &= ~_Gone[feature][word];
  const Mask& added = Of(feature, isSplit);
  // Comes after the update of the available features, which has to happen even if no region
  // changes.
  if (added.isEmpty) return after;
  for (std::size_t i = 0; i < _Words; ++i) {
    const std::uint64_t cover = before.regions[0][i], hollow = before.regions[1][i], material = before.regions[2][i],
                        air = before.regions[3][i];
    const std::uint64_t ownCover = added.regions[0][i], ownHollow = added.regions[1][i],
                        ownMaterial = added.regions[2][i], ownAir = added.regions[3][i];
    // Old cover inside the added feature is lost. A hollow face adds cover where there is
    // material, and an outer face where there is none. The next line mirrors this for the negative
    // side.
    after.regions[0][i] = (cover & ~added.interior[i]) | (ownHollow & material) | (ownCover & ~material);
    after.regions[1][i] = (hollow & ~added.interior[i]) | (ownCover & air) | (ownHollow & ~air);
    // Needs the new cover just computed, since a region that is covered no longer counts as
    // interior. Material met by a hollow face thus ends as cover 1, material 0.
    after.regions[2][i] = ((material & ~ownAir) | ownMaterial) & ~after.regions[0][i];
    after.regions[3][i] = ((air & ~ownMaterial) | ownAir) & ~after.regions[1][i];
  }
  return after;
}

QelRegionMasks::State QelRegionMasks::With(State state, const QelFeatureDomains& domains) const {
  // Only the regions are replaced. The available features stay those of the given state.
  for (std::size_t kind = 0; kind < 4; ++kind) state.regions[kind] = BitsOf(domains.getDomain(Kinds[kind]));
  return state;
}

QelRegionMasks::Bits QelRegionMasks::ReachableCover(const State& state) const {
  std::array<Bits, 4> left;
  left.fill(Bits(_Words));
  ForEach(state.available, [&](unsigned feature) {
    for (std::size_t kind = 0; kind < 4; ++kind)
      for (std::size_t i = 0; i < _Words; ++i) left[kind][i] |= _Features[feature].regions[kind][i];
  });
  Bits reachable(_Words);
  for (std::size_t i = 0; i < _Words; ++i) {
    // Outside material a region can be covered by an outer face, or by a hollow face once material
    // is added there. Inside it is the reverse. The union forgets which feature gave which bit, so
    // neither their order nor their compatibility is checked.
    const std::uint64_t outside = left[0][i] | (left[1][i] & left[2][i]),
                        inside = left[1][i] | (left[0][i] & left[3][i]);
    const std::uint64_t material = state.regions[2][i];
    // What is covered now always counts, so with no feature left the result is the present cover.
    reachable[i] = state.regions[0][i] | (outside & ~material) | (inside & material);
  }
  return reachable;
}

double QelRegionMasks::AreaBeside(const State& state, unsigned feature) const {
  Bits beside = state.regions[0];
  for (std::size_t i = 0; i < _Words; ++i) beside[i] &= ~_Features[feature].cover[i];
  return AreaOf(beside);
}

double QelRegionMasks::AreaOf(const Bits& regions) const {
  double area = 0;
  ForEach(regions, [&](unsigned region) { area += _Areas[region]; });
  return area;
}

std::vector<unsigned> QelRegionMasks::ListOf(const Bits& bits) {
  std::vector<unsigned> list;
  ForEach(bits, [&](unsigned place) { list.push_back(place); });
  return list;
}
