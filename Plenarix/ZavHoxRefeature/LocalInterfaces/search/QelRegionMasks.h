#pragma once
#include <array>
#include <cstdint>

#include "QelFeatureSequenceNode.h"

// The regions and candidates of a search as bits: it combines them hundreds of thousands of times. Tells the same as
// QelFeatureDomains and QelFeatureBasket.
class QelRegionMasks {
 public:
  using Bits = std::vector<std::uint64_t>;
  struct State {
    Bits available;               // candidates that can still come
    std::array<Bits, 4> regions;  // of the sequence, the kinds that have a sign
  };

  explicit QelRegionMasks(const QelFeatureSequenceNode::Candidates& candidates);

  State Start() const;
  State After(const State& before, unsigned feature, bool isSplit) const;
  // The state with the regions of these domains.
  State With(State state, const QelFeatureDomains& domains) const;

  double CoverArea(const State& state) const { return AreaOf(state.regions[0]); }
  Bits ReachableCover(const State& state) const;  // with all that can still come
  double AreaOf(const Bits& regions) const;
  static std::vector<unsigned> ListOf(const Bits& bits);

  // What the candidate covers, or its split.
  double OwnArea(unsigned feature, bool isSplit) const { return Of(feature, isSplit).area; }
  // Of what the sequence covers, the part that the candidate does not.
  double AreaBeside(const State& state, unsigned feature) const;
  bool IsEmpty(unsigned feature, bool isSplit) const { return Of(feature, isSplit).isEmpty; }

 private:
  struct Mask {
    std::array<Bits, 4> regions;
    Bits cover, interior;
    double area = 0;
    bool isEmpty = true;
  };
  const Mask& Of(unsigned feature, bool isSplit) const { return (isSplit ? _Splits : _Features).at(feature); }
  Bits BitsOf(const QelFeatureDomain& domain) const;
  Mask MaskOf(const QelFeatureDomains& domains, const QelMeshPartition& partition) const;

  std::size_t _Words;  // for all regions
  std::vector<double> _Areas;
  std::vector<Mask> _Features, _Splits;
  std::vector<Bits> _Gone;  // which candidates may no longer come after each
};
