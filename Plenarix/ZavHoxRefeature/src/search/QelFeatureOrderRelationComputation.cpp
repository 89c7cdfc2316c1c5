/*
 * Works out which features must come before others, judging by how their domains overlap on the
 * mesh partition. _PrecedenceMap holds for each feature the set of those that precede it.
 * buildRelations fills it in three stages: orders forced by the geometry, their transitive
 * closure, then weaker virtual orders for pairs that are still open. Two more builders record the
 * mesh regions that features and fillets depend on.
 */
#include "QelFeatureOrderRelationComputation.h"

#include <stdexcept>

#include "QelErrorMessage.h"
#include "QelScopedTimer.h"
#include "ZavHoxnull.h"

using Domains = QelFeatureDomains;

QelFeatureOrderRelationComputation::QelFeatureOrderRelationComputation(
    const std::vector<QelFeatureDomains>& featuresDomains, const QelMeshPartition& partition, double relationTol)
    : _FeaturesDomains(featuresDomains), _Partition(partition), _RelationTol(relationTol) {
  if (featuresDomains.empty()) ZavHoxnull();
  // Creates an empty set for each feature, because the methods below look features up with at(),
  // which throws on a missing key.
  for (unsigned i = 0; i < featuresDomains.size(); ++i) _PrecedenceMap[i];
}

// A feature whose interior takes in the other's cover has to come first, or it would bury that
// cover. With a tolerance of 0.05, if the first swallows 2 percent of the second's cover and the
// second 60 percent of the first's, the answer is SecondBeforeFirst. When both swallow too much,
// no order works.
QelFeatureOrderRelationComputation::RelationType QelFeatureOrderRelationComputation::decideOrderRelation(
    unsigned first, unsigned second) const {
  const auto barelySwallows = [&](const QelFeatureDomains& solid, const QelFeatureDomains& surface) {
    const QelFeatureDomain& cover = surface.getDomain(Domains::Cover);
    const QelFeatureDomain swallowed = intersectDomains(solid.getDomain(Domains::Interior), cover);
    return swallowed.computeArea(_Partition) / cover.computeArea(_Partition) < _RelationTol;
  };
  const QelFeatureDomains &a = _FeaturesDomains.at(first), &b = _FeaturesDomains.at(second);
  const bool firstIsHarmless = barelySwallows(a, b), secondIsHarmless = barelySwallows(b, a);
  if (firstIsHarmless != secondIsHarmless) return firstIsHarmless ? SecondBeforeFirst : FirstBeforeSecond;
  // A pair that already has an order, in either direction, counts as Impossible here. NoOrder
  // therefore means that the pair is still open, which the virtual stage relies on.
  const bool settled = _PrecedenceMap.at(first).contains(second) || _PrecedenceMap.at(second).contains(first);
  return firstIsHarmless && !settled ? NoOrder : Impossible;
}

QelFeatureOrderRelationComputation::RelationType QelFeatureOrderRelationComputation::decideVirtualOrderRelation(
    unsigned first, unsigned second) const {
  const QelFeatureDomains &a = _FeaturesDomains.at(first), &b = _FeaturesDomains.at(second);
  const auto area = [&](const QelFeatureDomain& domain) { return domain.computeArea(_Partition); };
  const auto hasNo = [&](const QelFeatureDomains& domains, Domains::RegionType type) {
    return area(domains.getDomain(type)) == 0;
  };
  // One feature with only negative cover and one with only positive cover have no virtual order.
  if (hasNo(a, Domains::PositiveCover) && hasNo(b, Domains::NegativeCover)) return Impossible;
  if (hasNo(a, Domains::NegativeCover) && hasNo(b, Domains::PositiveCover)) return Impossible;
  const double shared = area(intersectDomains(a.getDomain(Domains::Cover), b.getDomain(Domains::Cover)));
  // The feature whose cover lies almost wholly within the other's goes later. With covers of 10
  // and 4, a shared area of 4 and a tolerance of 0.05, only the second passes 0.95, so the first
  // goes before it. If both or neither pass, nothing is decided.
  const bool secondIsShared = shared / area(b.getDomain(Domains::Cover)) > 1 - _RelationTol;
  const bool firstIsShared = shared / area(a.getDomain(Domains::Cover)) > 1 - _RelationTol;
  if (firstIsShared == secondIsShared) return Impossible;
  return secondIsShared ? FirstBeforeSecond : SecondBeforeFirst;
}

void QelFeatureOrderRelationComputation::buildRealRelations() {
  for (unsigned i = 0; i < _FeaturesDomains.size(); ++i) {
    addOrderConstraint(i, i);
    for (unsigned j = i + 1; j < _FeaturesDomains.size(); ++j) {
      const RelationType relation = decideOrderRelation(i, j);
      if (relation == FirstBeforeSecond) addOrderConstraint(i, j);
      if (relation == SecondBeforeFirst) addOrderConstraint(j, i);
    }
  }
}

void QelFeatureOrderRelationComputation::buildRelations() {
  buildRealRelations();
  // The virtual stage needs a closed map: it must see indirect orders as settled, and it checks
  // only the pairs that a new constraint brings in.
  propagateOrderConstraints();
  addVirtualConstraints();
}

void QelFeatureOrderRelationComputation::buildFeaturePrereqRelations(const QelCandidateList& candidates) {
  // Candidates and domains are matched by index, so lists of different length leave the map as it
  // was.
  if (candidates.size() != _FeaturesDomains.size()) return;
  const auto touched = [&](std::vector<unsigned> faces, const std::vector<unsigned>& moreFaces = {}) {
    faces.insert(faces.end(), moreFaces.begin(), moreFaces.end());
    const QelFeatureDomain regions = findTouchedRegions(faces, _Partition);
    return std::set<unsigned>(regions.getMeshRegions().begin(), regions.getMeshRegions().end());
  };
  for (unsigned i = 0; i < candidates.size(); ++i) {
    const QelDigitizationProfileShape& candidate = *candidates[i];
    // The position of each set matters: lower limit, upper limit, then the sketch supports of both
    // sides merged into one.
    _PrereqMap[i] = {touched(candidate.getInfUpToFaces()), touched(candidate.getSupUpToFaces()),
                     touched(candidate.getInfSketchSupportFaces(), candidate.getSupSketchSupportFaces())};
  }
}

void QelFeatureOrderRelationComputation::buildFilletPrereqRelations(const QelFilletList& fillets) {
  for (unsigned i = 0; i < fillets.size(); ++i)
    _FilletPrereqMap[i] = findTouchedRegions(fillets[i]->getFilletTangentElements(), _Partition);
}

// Warshall's algorithm on a boolean matrix, where before(j, i) means that j precedes i. If 0
// precedes 1 and 1 precedes 2, the round with via = 1 merges column 1 into column 2, so 0 precedes
// 2. The via loop must stay outermost for one sweep to be enough.
QelPrecedenceMap QelFeatureOrderRelationComputation::computeClosure() const {
  const unsigned count = _FeaturesDomains.size();
  Eigen::Array<bool, Eigen::Dynamic, Eigen::Dynamic> before(count, count);  // a column for each set
  before.setConstant(false);
  for (unsigned i = 0; i < count; ++i) {
    for (const unsigned earlier : _PrecedenceMap.at(i)) before(earlier, i) = true;
  }
  for (unsigned via = 0; via < count; ++via) {
    for (unsigned i = 0; i < count; ++i) {
      if (before(via, i)) before.col(i) = before.col(i) || before.col(via);
    }
  }
  QelPrecedenceMap closure;
  for (unsigned i = 0; i < count; ++i) {
    std::set<unsigned>& earlier = closure[i];
    for (unsigned j = 0; j < count; ++j) {
      // Each feature is put into its own set as well. Since j rises, the end hint is always right
      // and the insertion is cheap.
      if (j == i || before(j, i)) earlier.insert(earlier.end(), j);
    }
  }
  return closure;
}

void QelFeatureOrderRelationComputation::propagateOrderConstraints() {
  _PrecedenceMap = computeClosure();
}

void QelFeatureOrderRelationComputation::addVirtualOrderConstraint(unsigned a, unsigned b) {
  // Inserted on trial. The flag tells whether the entry is new, so that a rejection does not erase
  // a constraint that was there before.
  const bool added = _PrecedenceMap.at(b).insert(a).second;
  const QelPrecedenceMap closure = computeClosure();
  const auto isConsistent = [&] {
    for (const auto& [later, earlierOnes] : closure) {
      for (const unsigned earlier : earlierOnes) {
        // Pairs already in the map were accepted earlier; only the consequences of the trial entry
        // are tested.
        if (_PrecedenceMap.at(later).contains(earlier)) continue;
        const RelationType relation = decideOrderRelation(later, earlier);
        if (relation == Impossible) return false;
        if (relation == NoOrder && decideVirtualOrderRelation(later, earlier) == FirstBeforeSecond) return false;
      }
    }
    return true;
  };
  if (isConsistent())
    _PrecedenceMap = closure;
  else if (added)
    _PrecedenceMap.at(b).erase(a);
}

void QelFeatureOrderRelationComputation::addVirtualConstraints() {
  QelScopedTimer timer("featureOrderRelations", false);
  for (unsigned i = 0; i < _FeaturesDomains.size(); ++i) {
    for (unsigned j = i + 1; j < _FeaturesDomains.size(); ++j) {
      // Each accepted constraint may settle later pairs through the closure, so the outcome
      // depends on the order in which pairs are visited.
      if (decideOrderRelation(i, j) != NoOrder) continue;
      const RelationType relation = decideVirtualOrderRelation(i, j);
      if (relation == FirstBeforeSecond) addVirtualOrderConstraint(i, j);
      if (relation == SecondBeforeFirst) addVirtualOrderConstraint(j, i);
    }
    // Checked once per outer round, so a long round can overshoot the limit before the exception
    // is thrown.
    if (const int elapsed = timer.stop(); elapsed > _maxTime)
      throw std::logic_error(
          formatErrorMessage("Adding virtual constraints takes too long (" + std::to_string(elapsed) +
                                 " seconds so far and the limit was set to " + std::to_string(_maxTime) + "seconds).",
                             __func__, __FILE__, __LINE__));
  }
}
