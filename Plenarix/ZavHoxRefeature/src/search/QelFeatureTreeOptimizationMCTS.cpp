/*
 * Sets up the search for a feature tree and runs it. optimizeFeatureTree measures the largest
 * cover the candidates could reach, derives the order relations between features, and hands both,
 * with four scoring functions, to a QelSequenceOptimizationMCTS that it keeps. The getters read
 * their sequences from that kept search, so they throw until optimizeFeatureTree has created it.
 * Scores and printed figures are areas divided by the mesh area, which must not be zero.
 */
#include "QelFeatureTreeOptimizationMCTS.h"

#include <cmath>
#include <stdexcept>

#include "QelErrorMessage.h"
#include "QelScopedTimer.h"
#include "VopLoggerInterface.h"
#include "ZavHoxOutput.h"
#include "ZavfynProjectPilot.h"

QelSequenceOptimizationMCTS::OptimizationProblemMCTS QelFeatureTreeOptimizationMCTS::buildOptimizationProblem(
    double coverWeight, double complexityWeight) const {
  using Node = QelFeatureSequenceNode;
  // Local copies, so that the lambdas capture plain numbers and not this object: the search keeps
  // them after this call has returned.
  const double area = _MeshArea, k = complexityWeight, c = coverWeight;
  // With area 200, cover 150, complexity 100 and k = 0.1 this gives 0.75 - 0.05 = 0.7.
  const auto objective = [=](const Node& node) { return node.getCoverArea() / area - node.getComplexity() * k / area; };
  // At first what a sequence might still cover fills the gap. The more its first candidate was explored, the more
  // counts what was really reached from its parent, and all of it fades.
  const auto selection = [=](const Node& node) {
    const double explorations = node.getNbExplorationsFromBase();
    // 1 for an unexplored base, 0.8 after one exploration, and held at 0.1 from the eleventh on,
    // so the theoretical cover never loses its say entirely.
    const double trust = std::max(std::pow(0.8, explorations), 0.1);
    const double reached = node.getParentSequence()->getMinReachedCover() / area;
    const double promise = (1 - trust) * reached + trust * (node.getTheoreticalCoverArea() / area);
    const double cover = node.getCoverArea() / area;
    // The promise counts only for the share not covered yet. One exploration, reached 0.5,
    // theoretical cover 0.9, cover 0.4 and a complexity term of 0.05 give promise 0.82, then 0.95
    // * (0.82 * 0.6 + 0.4 - 0.05), about 0.8.
    return std::pow(0.95, explorations) * ((promise * (1 - cover) + cover) - node.getComplexity() / area * k);
  };
  const bool weighsComplexityToo = ZavGetEnvInteger("K3R_Fix_IR_1322098") != 0;
  const auto greedy = [=](const Node& node) {
    const double cover = node.getCoverArea(), reachable = node.getTheoreticalCoverArea();
    const double complexity = node.getComplexity() * k;
    // With c = 10, cover 50, weighted complexity 5, reachable 80 and area 100, the first form
    // gives 5.3 and the second 5.75: only the first multiplies the complexity by c as well.
    return (weighsComplexityToo ? (cover - complexity) * c + reachable : cover * c + reachable - complexity) / area;
  };
  // The same complexity cost as in the objective, set against the theoretical cover. The search
  // drops a sequence when this falls below the best objective found.
  const auto upperBound = [=](const Node& node) {
    return (node.getTheoreticalCoverArea() - node.getComplexity() * k) / area;
  };
  return {objective, selection, greedy, upperBound};
}

double QelFeatureTreeOptimizationMCTS::computeReachableArea() const {
  const QelFeatureBasket basket(_ElementaryFeaturesDomains, static_cast<unsigned>(_Partition.size()));
  QelFeatureDomain reachable = basket.computeExteriorPotentialCover();
  for (const QelFeatureDomains& fillet : _FilletsDomains)
    reachable = uniteDomains(reachable, fillet.getDomain(QelFeatureDomains::PositiveCover));
  return reachable.computeArea(_Partition);
}

QelFeatureOrderRelationComputation QelFeatureTreeOptimizationMCTS::computeOrderRelations() const {
  QelFeatureOrderRelationComputation relations(_ElementaryFeaturesDomains, _Partition, 0.05);
  relations.buildRealRelations();
  relations.buildFeaturePrereqRelations(_ElementaryFeatures);
  relations.buildFilletPrereqRelations(_Fillets);
  return relations;
}

namespace {
struct BriefLog {
  // Read before the constructor body lowers the verbosity. The destructor puts it back, also when
  // the search leaves by an exception.
  const int before = VopLoggerInterface::getVerbosity();
  BriefLog() { VopLoggerInterface::setVerbosity(1); }
  ~BriefLog() { VopLoggerInterface::setVerbosity(before); }
};
}  // namespace

void QelFeatureTreeOptimizationMCTS::optimizeFeatureTree(const Parameters& parameters) {
  const BriefLog brief;
  const double reachableArea = computeReachableArea();
  ZavHoxOutput::GetOut() << "max reachable cover: " << reachableArea / _MeshArea << "\n";

  QelScopedTimer relationsTimer("Order relations computation", true);
  const QelFeatureOrderRelationComputation relations = computeOrderRelations();
  // Stopped by hand so that the relations are timed apart from the optimization step, although the
  // timer lives on to the end of the function.
  relationsTimer.stop();

  const QelScopedTimer timer("Optimization step", true);
  // Stored before the search runs: if findBestSequence throws at its time limit, the getters still
  // find what was reached until then.
  _OptimizationOp = std::make_unique<QelSequenceOptimizationMCTS>(
      relations.getPrecedenceMap(), relations.getFilletPrereqMap(), relations.getPrereqMap(),
      buildOptimizationProblem(parameters.coverWeight, parameters.complexityWeight), parameters.rollOutBudget);
  _OptimizationOp->buildInitSequence(_ElementaryFeatures, _ElementaryFeaturesDomains, _ClosedProfileSplits,
                                     _ClosedProfileSplitsDomains, _Fillets, _FilletsDomains, _Partition, reachableArea);
  _OptimizationOp->findBestSequence();
}

void QelFeatureTreeOptimizationMCTS::report(const QelFeatureSequence& sequence, const std::string& label) const {
  const double cover = sequence.computeCurrentCoverArea(_Partition);
  ZavHoxOutput::GetOut() << label << "coverage: " << cover / _MeshArea << "\n";
  ZavHoxOutput::GetOut() << label << "complexity: " << sequence.computeComplexityTerm(cover) / _MeshArea << "\n";
}

QelFeatureSequence QelFeatureTreeOptimizationMCTS::getBestSequence() const {
  if (!_OptimizationOp) QEL_THROW("Optimize feature tree first");
  QelFeatureSequence best = _OptimizationOp->getBestSequence();
  report(best, "final ");
  return best;
}

std::vector<QelFeatureSequence> QelFeatureTreeOptimizationMCTS::getkBestSequences(unsigned k) const {
  if (!_OptimizationOp) QEL_THROW("Optimize feature tree first");
  std::vector<QelFeatureSequence> sequences = _OptimizationOp->getKBestSequences(k);
  for (std::size_t i = 0; i < sequences.size(); ++i)
    report(sequences[i], i == 0 ? "final " : "tree " + std::to_string(i) + " ");
  return sequences;
}
