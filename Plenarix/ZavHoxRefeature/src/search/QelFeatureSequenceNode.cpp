/*
 * Implements a node of the search tree over feature sequences, where the path from the root names
 * the features chosen so far. A child is built from its parent plus one candidate, or that
 * candidate's closed profile split, and is measured by the cover it reaches and by its complexity.
 * Region state and domains are computed on demand from the parent, which is held by raw pointer
 * and must outlive the child. Fillets are added on top of a finished sequence, and scores, depths
 * and visit counts are passed back up along the parents.
 */
#include "QelFeatureSequenceNode.h"

#include <algorithm>
#include <array>

#include "QelDigitizationExtrude.h"
#include "QelDigitizationRevolve.h"
#include "QelRegionMasks.h"
#include "ZavfynProjectPilot.h"

using Domains = QelFeatureDomains;

namespace {

constexpr double PrereqSatisfiedTol = 0.1;
// Reached by a revolution that is not a full turn and has nothing settled: 6 + 3. It scales the
// open choices to at most 1 per candidate.
constexpr unsigned MostFreedomDegrees = 9;  // of one candidate
constexpr double FreedomDegreesComplexityWeight = 1. / 90;
constexpr double FilletUncoveredTol = 0.6;
constexpr double FilletEdgePresenceTol = 0.8;
constexpr double DoableFilletTol = 0.01;
constexpr double SplitCoverTol = 0.01;

// What is left to choose for a candidate when some of its limits, and the support of its sketch, are there already.
unsigned FreedomDegrees(const QelDigitizationProfileShape& feature, const std::array<bool, 3>& isThere) {
  constexpr unsigned profile = 3;
  // At most 4 can be settled, so the unsigned subtractions cannot wrap: an extrusion ends at 4 - 4
  // + 3 = 3 and a full revolution at 6 - 4 - 2 + 3 = 3.
  const unsigned settled = isThere[0] + isThere[1] + 2 * isThere[2];
  if (dynamic_cast<const QelDigitizationExtrude*>(&feature)) return 4 - settled + profile;
  if (const auto* revolve = dynamic_cast<const QelDigitizationRevolve*>(&feature))
    return 6 - settled - (revolve->isRevolve360() ? 2 : 0) + profile;
  return profile;
}

}  // namespace

struct QelFeatureSequenceNode::State : QelRegionMasks::State {};

QelFeatureSequenceNode::QelFeatureSequenceNode(const Candidates& candidates)
    : _Candidates(candidates), _Masks(std::make_shared<QelRegionMasks>(candidates)) {}

QelFeatureSequenceNode::~QelFeatureSequenceNode() = default;

// Builds the state on first use, going up through the parents as far as needed; the root begins
// with Start. A dropped state can therefore be rebuilt.
const QelFeatureSequenceNode::State& QelFeatureSequenceNode::state() const {
  if (!_State)
    _State.reset(new State{_ParentSequence ? _Masks->After(_ParentSequence->state(), _FeatureId, _IsClosedProfileSplit)
                                           : _Masks->Start()});
  return *_State;
}

QelFeatureSequenceNode::QelFeatureSequenceNode(QelFeatureSequenceNode& parent, unsigned featureId,
                                               bool isClosedProfileSplit)
    : _Candidates(parent._Candidates),
      _ParentSequence(&parent),
      _Base(parent._ParentSequence ? parent._Base : this),
      _FeatureId(featureId),
      _IsClosedProfileSplit(isClosedProfileSplit),
      _Depth(parent._Depth + 1),
      _Masks(parent._Masks),
      _TotalSeparatedArea(parent._TotalSeparatedArea + _Masks->OwnArea(featureId, isClosedProfileSplit)),
      _FreedomDegrees(parent._FreedomDegrees),
      _MaxReachedDepth(_Depth) {
  // Compares with the parent's sequence domains, so creating a child also builds the parent's
  // content.
  updateFreedomDegrees();
  _CoverArea = _MinReachedCover = _Masks->CoverArea(state());
}

// Also built on demand. The root starts with a basket of all candidates and no domains; a child
// copies its parent's basket, removes its own feature and merges that feature's domains. The
// reference is writable because addFilletsToSequence changes the domains later.
QelFeatureSequenceNode::Content& QelFeatureSequenceNode::content() const {
  if (_Content) return *_Content;
  if (!_ParentSequence) {
    const auto regionCount = static_cast<unsigned>(getPartition().size());
    _Content.reset(new Content{QelFeatureBasket(_Candidates.featuresDomains, regionCount), {}});
  } else {
    const Content& before = _ParentSequence->content();
    _Content.reset(new Content{before.basket, combineSequenceDomains(before.domains, getLastFeatureDomain())});
    _Content->basket.remove(_FeatureId, _Candidates.precedenceMap, _Candidates.featuresDomains);
  }
  return *_Content;
}

void QelFeatureSequenceNode::updateFreedomDegrees() {
  const std::vector<std::set<unsigned>>& slots = _Candidates.prereqMap.at(_FeatureId);
  std::array<bool, 3> isThere{};
  for (std::size_t i = 0; i < isThere.size(); ++i) {
    // A candidate without such faces has nothing to lean on, so the slot counts as open. Skipping
    // it also avoids dividing by an empty area.
    if (slots.at(i).empty()) continue;
    const QelFeatureDomain& parentCover = _ParentSequence->getSequenceDomains().getDomain(Domains::PositiveCover);
    const QelFeatureDomain needed(std::vector<unsigned>(slots.at(i).begin(), slots.at(i).end()));
    // Up to a tenth may be missing: with 0.5 of 10 uncovered the ratio is 0.05 and the limit
    // counts as there.
    isThere[i] = area(subtractDomains(needed, parentCover)) / area(needed) < PrereqSatisfiedTol;
  }
  _FreedomDegrees += FreedomDegrees(*_Candidates.features[_FeatureId], isThere);
}

// What is left open to choose, and surface that was made without showing in the end.
void QelFeatureSequenceNode::computeComplexity() {
  // The root has depth 0 and nothing to divide by. Two extrusions with 7 open choices each give 14
  // / 18, about 0.78.
  const double open = _Depth ? double(_FreedomDegrees) / (MostFreedomDegrees * _Depth) : 0;
  // With that 0.78, a theoretical cover of 90, 100 separated and 80 covered, the result is 0.78 +
  // 20. The theoretical cover must be computed beforehand.
  _Complexity = open * FreedomDegreesComplexityWeight * _TheoreticalCoverArea + (_TotalSeparatedArea - _CoverArea);
}

// Repeats whole passes until one adds nothing, because a fillet may supply the surface that an
// earlier one in the list was waiting for. Each fillet is added at most once, so the loop ends.
template <class CanAdd, class Add>
void QelFeatureSequenceNode::addFillets(CanAdd canAdd, Add add) const {
  std::vector<bool> added(_Candidates.fillets.size());
  for (bool again = true; again;) {
    again = false;
    for (unsigned i = 0; i < added.size(); ++i) {
      if (added[i] || !canAdd(i)) continue;
      add(i);
      added[i] = again = true;
    }
  }
}

// Estimates the cover that can still be reached from this state, then extends it with the fillets
// that this cover would allow. The sequence itself is not changed.
void QelFeatureSequenceNode::computeTheoreticalCoverArea() {
  const QelRegionMasks::Bits cover = _Masks->ReachableCover(state());
  _TheoreticalCoverArea = _Masks->AreaOf(cover);
  if (_Candidates.fillets.empty()) return;
  QelFeatureDomain reachable(QelRegionMasks::ListOf(cover));
  addFillets([&](unsigned fillet) { return isFilletDoable(fillet, reachable); },
             [&](unsigned fillet) {
               const QelFeatureDomains& domains = _Candidates.filletsDomains.at(fillet);
               reachable = uniteDomains(reachable, domains.getDomain(Domains::PositiveCover));
             });
  _TheoreticalCoverArea = area(reachable);
}

bool QelFeatureSequenceNode::isFilletDoable(unsigned fillet, const QelFeatureDomain& cover) const {
  const QelFeatureDomain& needed = _Candidates.filletPrereqMap.at(fillet);
  // Of 200 needed, 1 may be missing (0.005) but not 3 (0.015).
  return area(subtractDomains(needed, cover)) / area(needed) < DoableFilletTol;
}

bool QelFeatureSequenceNode::isFilletUncovered(unsigned fillet) const {
  const QelFeatureDomain& own = _Candidates.filletsDomains.at(fillet).getDomain(Domains::PositiveCover);
  const QelFeatureDomain left = subtractDomains(own, getSequenceDomains().getDomain(Domains::PositiveCover));
  // Keeps out a fillet whose surface is largely there already: more than 60 percent of it must
  // still be missing.
  return area(left) / area(own) > FilletUncoveredTol;
}

bool QelFeatureSequenceNode::canFilletEdgeBeInTree(unsigned fillet) const {
  const QelFeatureDomain& own = _Candidates.filletsDomains.at(fillet).getDomain(Domains::Cover);
  const auto shared = [&](Domains::RegionType type) {
    return area(intersectDomains(own, getSequenceDomains().getDomain(type)));
  };
  // Of what is not inside the material, most lies on its surface when the edge is convex. That may be nothing at all.
  const double onSurface = shared(Domains::PositiveCover), notInside = area(own) - shared(Domains::PositiveInterior);
  // With an area of 10 of which 2 lie inside, 8 remain: a positive radius needs at least 6.4 of
  // them on the surface, any other less than 1.6. If nothing remains, the first test passes with 0
  // >= 0 and the second fails.
  return _Candidates.fillets[fillet]->getRadius() > 0 ? onSurface >= FilletEdgePresenceTol * notInside
                                                      : onSurface < (1 - FilletEdgePresenceTol) * notInside;
}

// A fillet must have its neighbouring surface in place, be largely missing so far, and sit on an
// edge of the right kind. The tests are repeated against domains that already include the fillets
// added before it.
void QelFeatureSequenceNode::addFilletsToSequence() {
  addFillets(
      [&](unsigned fillet) {
        return isFilletDoable(fillet, getSequenceDomains().getDomain(Domains::PositiveCover)) &&
               isFilletUncovered(fillet) && canFilletEdgeBeInTree(fillet);
      },
      [&](unsigned fillet) {
        const QelFeatureDomains& domains = _Candidates.filletsDomains.at(fillet);
        _SequenceFillets.push_back(_Candidates.fillets[fillet]);
        _TotalSeparatedArea += area(domains.getDomain(Domains::Cover));
        // The domains must be updated before the next line, which derives the new state from them.
        // There the old state is still read, since reset frees it only after the new one is built.
        content().domains = combineSequenceDomains(getSequenceDomains(), domains);
        _State.reset(new State{_Masks->With(state(), getSequenceDomains())});
      });
  _CoverArea = _Masks->CoverArea(state());
  computeComplexity();
}

const QelFeatureSequenceNode::ChildList& QelFeatureSequenceNode::getChildSequences() {
  if (!_ChildSequences.empty()) return _ChildSequences;
  const bool keepsAll = ZavGetEnvInteger("K3R_Fix_IR_1322098") != 0;
  for (const unsigned feature : QelRegionMasks::ListOf(state().available)) {
    auto child = getChildSequence(feature);
    // A candidate that does not enlarge the cover is dropped, unless the environment setting is
    // nonzero.
    if (!keepsAll && child->_CoverArea <= _CoverArea) continue;
    child->computeTheoreticalCoverArea();
    child->computeComplexity();
    // The state is freed once the figures that need it are known; state() rebuilds it if the child
    // is visited.
    child->_State.reset();
    _ChildSequences.push_back(std::move(child));
  }
  return _ChildSequences;
}

std::unique_ptr<QelFeatureSequenceNode> QelFeatureSequenceNode::getChildSequence(unsigned featureId) {
  std::unique_ptr<QelFeatureSequenceNode> child(new QelFeatureSequenceNode(*this, featureId, false));
  // One without regions covers what is there already.
  const bool hasSplit = featureId < _Candidates.closedProfileSplitsDomains.size();
  // A split without regions cannot exceed this node's cover, so if the plain child reaches at
  // least that much, building the split node is pointless.
  if (hasSplit && _Masks->IsEmpty(featureId, true) && _CoverArea <= child->_CoverArea) return child;
  auto split = getClosedProfileSplitChildSequence(featureId);
  // The split must be strictly better; on a tie, or without a split, the plain child wins.
  return split && split->_CoverArea > child->_CoverArea ? std::move(split) : std::move(child);
}

// Only an extrusion that adds material can be replaced by its split. The result is null for other
// candidates, and also when the area beside it is no more than 1 percent of the split's cover.
std::unique_ptr<QelFeatureSequenceNode> QelFeatureSequenceNode::getClosedProfileSplitChildSequence(unsigned featureId) {
  const QelDigitizationProfileShape& feature = *_Candidates.features[featureId];
  if (featureId >= _Candidates.closedProfileSplitsDomains.size()) return nullptr;
  if (feature.getActionType() != QelDigitizationProfileShape::Add) return nullptr;
  if (!dynamic_cast<const QelDigitizationExtrude*>(&feature)) return nullptr;
  std::unique_ptr<QelFeatureSequenceNode> split(new QelFeatureSequenceNode(*this, featureId, true));
  return _Masks->AreaBeside(state(), featureId) / split->_CoverArea > SplitCoverTol ? std::move(split) : nullptr;
}

void QelFeatureSequenceNode::removeChild(const QelFeatureSequenceNode& node) {
  const auto found = std::find_if(_ChildSequences.begin(), _ChildSequences.end(), [&](const auto& child) {
    // The index is compared first because it is cheap; the full path has to be collected from the
    // parents.
    return child->_FeatureId == node._FeatureId && child->getSequenceFeaturesIdx() == node.getSequenceFeaturesIdx();
  });
  // Erasing destroys the child together with its own children. If node is that child, the
  // reference is dead afterwards.
  if (found != _ChildSequences.end()) _ChildSequences.erase(found);
}

const QelFeatureDomains& QelFeatureSequenceNode::getLastFeatureDomain() const {
  return (_IsClosedProfileSplit ? _Candidates.closedProfileSplitsDomains : _Candidates.featuresDomains).at(_FeatureId);
}

std::shared_ptr<QelDigitizationProfileShape> QelFeatureSequenceNode::getCurrentFeature() const {
  if (!_IsClosedProfileSplit) return _Candidates.features[_FeatureId];
  // May give null for a split when no split shapes were supplied, so lists of features can hold
  // empty entries.
  return _Candidates.closedProfileSplits.empty() ? nullptr : _Candidates.closedProfileSplits.at(_FeatureId);
}

namespace {

// One thing of every node from the first candidate down to this one.
template <class Get>
auto CollectFromRoot(const QelFeatureSequenceNode& last, Get get) {
  std::vector<std::decay_t<decltype(get(last))>> list;
  list.reserve(last.getDepth());
  // The root has no feature and is left out. The walk runs from last to first, hence the reversal
  // below.
  for (const QelFeatureSequenceNode* node = &last; node->getParentSequence(); node = node->getParentSequence())
    list.push_back(get(*node));
  std::reverse(list.begin(), list.end());
  return list;
}

}  // namespace

std::vector<unsigned> QelFeatureSequenceNode::getSequenceFeaturesIdx() const {
  return CollectFromRoot(*this, [](const QelFeatureSequenceNode& node) { return node._FeatureId; });
}

const std::vector<unsigned>& QelFeatureSequenceNode::getSortedFeaturesIdx() const {
  // The depth of a node does not change, so a list of that size is complete. For the root both are
  // 0 and the empty list is right.
  if (_SortedFeatures.size() != _Depth) {
    _SortedFeatures = getSequenceFeaturesIdx();
    std::sort(_SortedFeatures.begin(), _SortedFeatures.end());
  }
  return _SortedFeatures;
}

QelCandidateList QelFeatureSequenceNode::getSequenceFeatures() const {
  return CollectFromRoot(*this, [](const QelFeatureSequenceNode& node) { return node.getCurrentFeature(); });
}

std::vector<QelFeatureDomains> QelFeatureSequenceNode::getSequenceFeaturesDomains() const {
  return CollectFromRoot(*this, [](const QelFeatureSequenceNode& node) { return node.getLastFeatureDomain(); });
}

QelFeatureSequence QelFeatureSequenceNode::getFeatureSequence() const {
  return {getSequenceFeatures(),        getSequenceFeaturesIdx(), _SequenceFillets,
          getSequenceFeaturesDomains(), getSequenceDomains(),     _TotalSeparatedArea};
}

void QelFeatureSequenceNode::setMinReachedScoreAllParents(double score) {
  for (QelFeatureSequenceNode* node = this; node->_ParentSequence; node = node->_ParentSequence) {
    node->setMinReachedScore(score);
    // Passes on what the node holds after the update rather than the raw score, so each parent is
    // compared with its child's current minimum. The root is not updated.
    score = node->_MinReachedScore;
  }
}

void QelFeatureSequenceNode::setMinReachedCoverAllParents(double cover) {
  for (QelFeatureSequenceNode* node = this; node->_ParentSequence; node = node->_ParentSequence) {
    node->setMinReachedCover(cover);
    cover = node->_MinReachedCover;
  }
}

void QelFeatureSequenceNode::setMaxReachedDepthAllParents(unsigned depth) {
  // Unlike the other three walks, this one includes the root.
  for (QelFeatureSequenceNode* node = this; node; node = node->_ParentSequence) node->setMaxReachedDepth(depth);
}

void QelFeatureSequenceNode::increaseNbExplorationsAllParents() {
  for (QelFeatureSequenceNode* node = this; node->_ParentSequence; node = node->_ParentSequence)
    node->increaseNbExplorations();
}
