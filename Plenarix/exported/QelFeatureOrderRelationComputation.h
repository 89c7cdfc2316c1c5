#pragma once
#include <atomic>
#include <limits>

#include "QelDigitizationFillet.h"
#include "QelDigitizationProfileShape.h"
#include "QelFeatureBasket.h"

// For every candidate, the regions that shall be covered before it makes sense: those of its lower limit, of its upper
// limit and of the supports of its sketch.
using QelPrereqMap = std::map<unsigned, std::vector<std::set<unsigned>>>;
using QelFilletPrereqMap = std::map<unsigned, QelFeatureDomain>;  // the same for fillets

// Which candidates must come before which: one whose solid would swallow the surface of another comes first.
//
//   QelFeatureOrderRelationComputation relations(domains, partition, 0.05);
//   relations.buildRealRelations();
//   relations.buildFeaturePrereqRelations(candidates);
//   const QelPrecedenceMap& precedence = relations.getPrecedenceMap();
//
// Refers to the domains and the partition, which must outlive it.
class QelFeatureOrderRelationComputation {
 public:
  enum RelationType { FirstBeforeSecond = 0, SecondBeforeFirst = 1, NoOrder = 2, Impossible = 3 };

  // What a solid may swallow of a surface without any consequence is less than the tolerance, a part of that surface.
  QelFeatureOrderRelationComputation(const std::vector<QelFeatureDomains>& featuresDomains,
                                     const QelMeshPartition& partition, double relationTol);

  void buildRealRelations();
  // Nothing happens unless there is a candidate for every domain set.
  void buildFeaturePrereqRelations(const QelCandidateList& candidates);
  void buildFilletPrereqRelations(const QelFilletList& fillets);
  void buildRelations();  // the real ones, what follows from them, and the virtual ones

  void propagateOrderConstraints();  // what must come before a candidate's predecessor comes before the candidate
  // Orders candidates that only share surface: the one that covers more besides goes first. Throws std::logic_error
  // when it takes too long, and keeps what it has found.
  void addVirtualConstraints();
  static void setMaxTime(int seconds) { _maxTime = seconds; }  // default: no limit

  // `a` comes before `b`; a virtual constraint only where nothing impossible follows.
  void addOrderConstraint(unsigned a, unsigned b) { _PrecedenceMap[b].insert(a); }
  void addVirtualOrderConstraint(unsigned a, unsigned b);

  // Impossible: each swallows the other, or their order is settled.
  RelationType decideOrderRelation(unsigned first, unsigned second) const;
  RelationType decideVirtualOrderRelation(unsigned first, unsigned second) const;

  const QelPrecedenceMap& getPrecedenceMap() const { return _PrecedenceMap; }
  const QelPrereqMap& getPrereqMap() const { return _PrereqMap; }
  const QelFilletPrereqMap& getFilletPrereqMap() const { return _FilletPrereqMap; }

 private:
  QelPrecedenceMap computeClosure() const;

  const std::vector<QelFeatureDomains>& _FeaturesDomains;
  const QelMeshPartition& _Partition;
  double _RelationTol;
  QelPrecedenceMap _PrecedenceMap;
  QelPrereqMap _PrereqMap;
  QelFilletPrereqMap _FilletPrereqMap;
  inline static std::atomic<int> _maxTime = std::numeric_limits<int>::max();
};
