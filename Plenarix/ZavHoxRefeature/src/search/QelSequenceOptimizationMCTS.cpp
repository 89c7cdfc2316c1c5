/*
 * Searches for the best feature sequence with a Monte Carlo tree search. buildInitSequence must
 * come first: it creates the root and ranks its children as explorable. Each step of
 * findBestSequence then draws one explorable sequence, extends it greedily as far as that pays,
 * writes the outcome back to its ancestors, and prunes what can no longer win. _Root owns the
 * nodes, while the explorable and the admissible ranking hold plain pointers to them, so a node
 * has to leave the rankings before it leaves the tree.
 */
#include "QelSequenceOptimizationMCTS.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "QelErrorMessage.h"
#include "QelFeatureTreeOptimizationMCTSDebug.h"
#include "QelScopedTimer.h"
#include "ZavHoxnull.h"
#include "ZavfynProjectPilot.h"

using Debug = QelFeatureTreeOptimizationMCTSDebug;
using Domains = QelFeatureDomains;

namespace {

constexpr unsigned MaxSteps = 201;
constexpr std::size_t MaxSoftmaxSequences = 51;
constexpr double SoftmaxTemperature = 0.01;
constexpr double EqualScoreTol = 1e-10;
constexpr std::size_t KeptForEachCandidate = 100;

// Puts a sequence in its place, unless one that equals it is there. A full ranking loses its last.
template <class Before>
void Insert(QelSequenceOptimizationMCTS::Ranking& ranking, const QelSequenceOptimizationMCTS::RankedSequence& sequence,
            std::size_t limit, Before before) {
  // A binary search, so the ranking must already be sorted by the same comparison.
  const auto place = std::lower_bound(ranking.begin(), ranking.end(), sequence, before);
  if (place != ranking.end() && !before(sequence, *place)) return;
  const bool full = ranking.size() >= limit;
  // Inserted before the last is dropped, so a newcomer worse than all the others in a full ranking
  // is the one to go.
  ranking.insert(place, sequence);
  if (full) ranking.pop_back();
}

// Whether two siblings can be added one after the other, in either order, to the same end.
bool LastFeaturesAreIndependent(const QelFeatureSequenceNode& a, const QelFeatureSequenceNode& b,
                                const QelPrecedenceMap& precedence) {
  // A quick way out before the domains are intersected: siblings with different theoretical cover
  // are taken to depend on each other.
  if (a.getTheoreticalCoverArea() != b.getTheoreticalCoverArea()) return false;
  if (precedence.at(a.getFeatureId()).contains(b.getFeatureId())) return false;
  if (precedence.at(b.getFeatureId()).contains(a.getFeatureId())) return false;
  for (const Domains::RegionType typeOfA : {Domains::Interior, Domains::Cover}) {
    for (const Domains::RegionType typeOfB : {Domains::Interior, Domains::Cover}) {
      const QelFeatureDomain shared =
          intersectDomains(a.getLastFeatureDomain().getDomain(typeOfA), b.getLastFeatureDomain().getDomain(typeOfB));
      // Sharing any area, be it cover or interior, makes the result depend on the order.
      if (shared.computeArea(a.getPartition()) != 0) return false;
    }
  }
  return true;
}

}  // namespace

bool QelSequenceOptimizationMCTS::SequenceComparison::operator()(const RankedSequence& a,
                                                                 const RankedSequence& b) const {
  // Scores closer than the tolerance count as equal, so that rounding does not decide. The shorter
  // sequence then comes first.
  if (std::abs(a.objective - b.objective) >= EqualScoreTol) return a.objective > b.objective;
  if (a.node == b.node) return false;
  if (a.node->getDepth() != b.node->getDepth()) return a.node->getDepth() < b.node->getDepth();
  // Compares sorted numbers, so the same features added in another order rank as equal, and Insert
  // keeps just one of them.
  return a.node->getSortedFeaturesIdx() < b.node->getSortedFeaturesIdx();
}

bool QelSequenceOptimizationMCTS::SequenceSelection::operator()(const RankedSequence& a,
                                                                const RankedSequence& b) const {
  if (std::abs(a.selection - b.selection) >= EqualScoreTol) return a.selection > b.selection;
  return SequenceComparison()(a, b);
}

QelSequenceOptimizationMCTS::QelSequenceOptimizationMCTS(QelPrecedenceMap precedenceMap,
                                                         QelFilletPrereqMap filletPrereqMap, QelPrereqMap prereqMap,
                                                         OptimizationProblemMCTS problem, unsigned rollOutBudget)
    : _PrecedenceMap(std::move(precedenceMap)),
      _FilletPrereqMap(std::move(filletPrereqMap)),
      _PrereqMap(std::move(prereqMap)),
      _Problem(std::move(problem)),
      _RollOutBudget(rollOutBudget) {}

void QelSequenceOptimizationMCTS::buildInitSequence(const QelCandidateList& features,
                                                    const std::vector<QelFeatureDomains>& featuresDomains,
                                                    const QelCandidateList& closedProfileSplits,
                                                    const std::vector<QelFeatureDomains>& closedProfileSplitsDomains,
                                                    const QelFilletList& fillets,
                                                    const std::vector<QelFeatureDomains>& filletsDomains,
                                                    const QelMeshPartition& partition, double maxCover) {
  // The rankings point into the old tree, so they are emptied before it is destroyed.
  _ExplorableSequences.clear();
  _AdmissibleSequences.clear();
  _Root.reset();
  // The limit of both rankings grows with the problem: 30 features allow 3000 sequences in each.
  _MaxSequencesKept = KeptForEachCandidate * features.size();
  _Candidates.reset(new Node::Candidates{features, featuresDomains, closedProfileSplits, closedProfileSplitsDomains,
                                         fillets, filletsDomains, partition, _PrecedenceMap, _FilletPrereqMap,
                                         _PrereqMap});
  _Root = std::make_unique<Node>(*_Candidates);
  // The root has no feature to derive its theoretical cover from, so the largest reachable cover
  // is given from outside.
  _Root->setTheoreticalCoverArea(maxCover);
  for (Node* child : expand(*_Root)) Insert(_ExplorableSequences, rank(*child), _MaxSequencesKept, SequenceSelection());
}

std::vector<QelFeatureSequenceNode*> QelSequenceOptimizationMCTS::expand(Node& node) {
  std::vector<Node*> children;
  // Copied to a list of its own, so that the caller may remove children while going through it.
  for (const auto& child : node.getChildSequences()) children.push_back(child.get());
  // The budget is counted in sequences created, not in steps: a node with 12 children uses up 12
  // of it.
  _RollOutCount += static_cast<unsigned>(children.size());
  return children;
}

QelSequenceOptimizationMCTS::RankedSequence QelSequenceOptimizationMCTS::rank(Node& node) const {
  return {&node, _Problem.objectiveFunction(node), _Problem.selectionFunction(node)};
}

void QelSequenceOptimizationMCTS::findBestSequence() {
  QelScopedTimer timer("MCTS Search", false);
  // The budget is looked at only between steps, so the last step may exceed it. The search also
  // ends when nothing is left to explore.
  for (unsigned step = 0; step < MaxSteps && _RollOutCount <= _RollOutBudget && !_ExplorableSequences.empty(); ++step) {
    Debug::incrementAndLogNbRollOuts(4);
    QelScopedTimer stepTimer("", false);
    MCTSStep();
    // Not null here, because the step has put the sequences of its path into the admissible
    // ranking.
    Debug::storeBestSequenceScore(*this, *getBestSequenceNode());
    Debug::logTime(stepTimer.stop(), "s", 3);
    // stop() does not reset the timer, so this is the time since the search began, in whole
    // seconds. Going over the limit throws, but the ranking found so far remains.
    if (const int elapsed = timer.stop(); elapsed > _maxTime)
      throw std::logic_error(formatErrorMessage("MCTS search takes too long (" + std::to_string(elapsed) +
                                                    " seconds so far and the limit was set to " +
                                                    std::to_string(_maxTime) + "seconds).",
                                                __func__, __FILE__, __LINE__));
  }
  Debug::printExploredSequencesByDepth(2);
  Debug::printKBestSequenceInfos(*this, 10, 2);
  Debug::exportBestScores(4);
}

void QelSequenceOptimizationMCTS::MCTSStep() {
  Debug::printKTopSelectionSequence(*this, 10, 3);
  // The order matters: the drawn sequence starts the roll-out, its path feeds the
  // back-propagation, and pruning comes last because the best objective may just have risen.
  const RollOut path = rollOutStep(sequenceSelectionStep());
  Debug::printRolloutSequenceInfos(*this, path, 3);
  rollOutBackPropagationStep(path);
  pruningStep();
}

// Uniform in [0, 1]. The distributions of the standard library differ between platforms.
double QelSequenceOptimizationMCTS::drawUniform() {
  // Two declarators in a row, so the first draw is always the low part and a given seed gives the
  // same number everywhere.
  const double low = _Generator(), high = _Generator();
  return (low + high * 4294967296.0) / 18446744073709551616.0;
}

QelFeatureSequenceNode& QelSequenceOptimizationMCTS::sequenceSelectionStep() {
  // Expects at least one explorable sequence, which the loop in findBestSequence checks.
  const std::size_t count = std::min(_ExplorableSequences.size(), MaxSoftmaxSequences);
  // A copy, still needed after the chosen entry has left the ranking.
  const Ranking best(_ExplorableSequences.begin(), _ExplorableSequences.begin() + count);
  std::vector<double> weights;
  double sum = 0;
  for (const RankedSequence& sequence : best) {
    // Measured from the best score, so the largest exponent is about 0 and nothing overflows. A
    // sequence 0.01 behind gets e^-1, about 0.37 against 1, and one 0.05 behind only about 0.007.
    weights.push_back(std::exp((sequence.selection - best.front().selection) / SoftmaxTemperature));
    sum += weights.back();
  }
  for (double& weight : weights) weight /= sum;
  Debug::printSoftmaxWeights(best, weights, 3);

  const double drawn = drawUniform();
  unsigned chosen = 0;
  // Walks the running sum until it reaches the drawn number: weights 0.73 and 0.27 with 0.8 drawn
  // choose the second. The bound on chosen catches a sum that rounding leaves just below 1.
  for (double reached = weights[0]; reached < drawn && chosen + 1 < count; reached += weights[chosen]) ++chosen;
  Debug::printSelectedSequenceId(chosen, 3);
  // Taken out because it is about to be expanded. The ranking holds only sequences that are still
  // to be explored.
  _ExplorableSequences.erase(_ExplorableSequences.begin() + chosen);
  return *best[chosen].node;
}

bool QelSequenceOptimizationMCTS::canBeatBest(const Node& node) const {
  // With nothing to compare to, everything may win. The tolerance keeps sequences whose bound
  // merely equals the best.
  return _AdmissibleSequences.empty() ||
         _Problem.upperBoundFunction(node) >= _AdmissibleSequences.front().objective - EqualScoreTol;
}

QelSequenceOptimizationMCTS::RollOut QelSequenceOptimizationMCTS::rollOutStep(Node& start) {
  const bool judgesByBound = ZavGetEnvInteger("K3R_Fix_IR_1322098") != 0;
  // The start has no siblings to put back, as they are in the ranking already or were dropped
  // earlier.
  RollOut path{{&start, {}}};
  for (;;) {
    Node& current = *path.back().first;
    // The current sequence may also stand in the ranking as another node with the same features in
    // a different order. That one would only repeat this roll-out.
    const auto [first, last] =
        std::equal_range(_ExplorableSequences.begin(), _ExplorableSequences.end(), rank(current), SequenceSelection());
    _ExplorableSequences.erase(first, last);

    const double reached = _Problem.objectiveFunction(current);
    std::vector<Node*> improving;
    Node* best = nullptr;
    double bestScore = 0;
    for (Node* child : expand(current)) {
      // Judged by its bound, a child may go on even if its own score is lower than its parent's.
      // Judged by the objective, each feature has to pay off at once.
      const double promise = judgesByBound ? _Problem.upperBoundFunction(*child) : _Problem.objectiveFunction(*child);
      if (!canBeatBest(*child) || !(promise > reached)) {
        // Destroys the child for good, which is possible here because no ranking points to it yet.
        current.removeChild(*child);
        continue;
      }
      improving.push_back(child);
      // Starts from 0, so only a positive greedy score is followed, and on a tie the earlier child
      // stays.
      if (const double score = _Problem.greedyFunction(*child); score > bestScore) best = child, bestScore = score;
    }
    if (!best) return path;
    // Siblings independent of the best need no branch of their own, since they can still be added
    // after it with the same result. The others are kept, to be explored later.
    std::erase_if(improving, [&](const Node* child) {
      return child == best || LastFeaturesAreIndependent(*best, *child, _PrecedenceMap);
    });
    path.emplace_back(best, std::move(improving));
  }
}

void QelSequenceOptimizationMCTS::rollOutBackPropagationStep(const RollOut& path) {
  Node& leaf = *path.back().first;
  // The values for the ancestors are taken before the fillets are added to the leaf. Its own
  // ranking, further down, comes after that.
  leaf.increaseNbExplorationsAllParents();
  leaf.setMaxReachedDepthAllParents(static_cast<unsigned>(path.size()));
  leaf.setMinReachedScoreAllParents(_Problem.objectiveFunction(leaf));
  leaf.setMinReachedCoverAllParents(leaf.getCoverArea());
  leaf.addFilletsToSequence();

  // The selection scores have changed with what the roll-out reached.
  const SequenceSelection isBetter;
  // Changed scores break the sorting that Insert and equal_range depend on, so all entries are
  // ranked and sorted again before anything is inserted.
  for (RankedSequence& sequence : _ExplorableSequences) sequence = rank(*sequence.node);
  std::ranges::stable_sort(_ExplorableSequences, isBetter);
  // After sorting, two neighbours are equal if the first is not better than the second. The first
  // of them stays.
  const auto same =
      std::ranges::unique(_ExplorableSequences, [&](const auto& a, const auto& b) { return !isBetter(a, b); });
  _ExplorableSequences.erase(same.begin(), same.end());

  // From the leaf back to the start. Each sequence on the path is evaluated, not just the leaf, so
  // a shorter one can turn out best.
  for (auto step = path.rbegin(); step != path.rend(); ++step) {
    for (Node* sibling : step->second)
      Insert(_ExplorableSequences, rank(*sibling), _MaxSequencesKept, SequenceSelection());
    evaluateSequence(*step->first);
    Debug::addSequenceToMapDepthToVisited(*step->first);
  }
}

void QelSequenceOptimizationMCTS::evaluateSequence(Node& node) {
  const RankedSequence ranked = rank(node);
  node.setMinReachedScore(ranked.objective);
  // Kept only to see whether the front has changed, and never followed.
  const Node* before = _AdmissibleSequences.empty() ? nullptr : _AdmissibleSequences.front().node;
  Insert(_AdmissibleSequences, ranked, _MaxSequencesKept, SequenceComparison());
  // An equal sequence is not inserted, so it does not count as a new best either.
  if (_AdmissibleSequences.front().node == before) return;
  Debug::setAndLogNbSequencesVisitedBeforeOptimalSolution(_RollOutCount, 2);
  Debug::printNewBestSequenceInfos(ranked.objective, 1);
  Debug::setBestSequenceRollOutId();
}

void QelSequenceOptimizationMCTS::pruningStep() {
  std::erase_if(_ExplorableSequences, [&](const RankedSequence& sequence) {
    if (canBeatBest(*sequence.node)) return false;
    // Explorable sequences have not been expanded, so no admissible sequence hangs below the one
    // removed. Its entry is dropped right after, and the pointer is not used again.
    sequence.node->getParentSequence()->removeChild(*sequence.node);
    return true;
  });
}

const QelFeatureSequenceNode* QelSequenceOptimizationMCTS::getBestSequenceNode() const {
  if (_AdmissibleSequences.empty()) return ZavHoxnull(), nullptr;
  return _AdmissibleSequences.front().node;
}

QelFeatureSequence QelSequenceOptimizationMCTS::getBestSequence() const {
  const Node* best = getBestSequenceNode();
  // Gives an empty sequence if there is none, where getKBestSequences throws.
  return best ? best->getFeatureSequence() : QelFeatureSequence();
}

std::vector<QelFeatureSequence> QelSequenceOptimizationMCTS::getKBestSequences(unsigned k) const {
  if (_AdmissibleSequences.empty())
    throw std::logic_error(formatErrorMessage("No admissible sequence found!!!", __func__, __FILE__, __LINE__));
  std::vector<QelFeatureSequence> sequences;
  for (const RankedSequence& ranked : _AdmissibleSequences) {
    sequences.push_back(ranked.node->getFeatureSequence());
    // Tested after adding, so even k = 0 returns the best one. With fewer than k in the ranking
    // all are returned, best first.
    if (sequences.size() >= k) break;
  }
  return sequences;
}
