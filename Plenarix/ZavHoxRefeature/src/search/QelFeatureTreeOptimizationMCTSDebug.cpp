/*
 * Gathers statistics about a running tree search and writes them to the log. The search calls in
 * at fixed points: the roll-out counter goes up as a step begins, visited sequences and new bests
 * are noted during it, and the summaries come after the last step. The counter, the scores and the
 * maps by depth belong to the class and not to an object, so they carry over from one search to
 * the next until resetDebuggerInstance clears them. Most printing takes a verbosity level v that
 * is passed on to the logger.
 */
#include "QelFeatureTreeOptimizationMCTSDebug.h"

#include <fstream>

#include "VopLoggerInterface.h"

using Debug = QelFeatureTreeOptimizationMCTSDebug;
using Log = VopLoggerInterface;

void Debug::incrementAndLogNbRollOuts(int v) {
  // Goes up before the step does any work, so what is logged during the first step already bears
  // the number 1.
  ++_nbRollOuts;
  Log::log(v) << std::endl;
  Log::log_info(v) << "MCTS rollout nb " << _nbRollOuts << std::endl;
}

void Debug::storeBestSequenceScore(const Search& search, const Node& node) {
  // Called once after each step, so the position in the list is the step, and a score repeats
  // while the best sequence stays the same.
  _bestScores.push_back(search.getProblem().objectiveFunction(node));
}

void Debug::setAndLogNbSequencesVisitedBeforeOptimalSolution(unsigned count, int v) {
  // The count is kept in any case, but only logged once a roll-out has begun.
  _nbSequencesVisitedBeforeBestSequence = count;
  if (_nbRollOuts)
    Log::log_info(v) << "number of sequences explored before finding the new best sequence: " << count << std::endl;
}

void Debug::addSequenceToMapDepthToVisited(const Node& node) {
  // Filed by depth under the list of feature numbers, so a sequence met again with the same list
  // adds nothing to the count.
  _mapDepthToVisitedSequences[node.getDepth()].insert(node.getSequenceFeaturesIdx());
}

void Debug::addSequenceToMapDepthToKBestVisitedSequences(const Node& node) {
  // Climbs from the sequence to the root, whose parent is null. Ancestors shared by several of the
  // best count once: two sequences of depth 3 that begin with the same feature give 2 at depth 3
  // but 1 at depth 1.
  for (const Node* current = &node; current; current = current->getParentSequence())
    _mapDepthToKBestVisitedSequences[current->getDepth()].insert(current->getSequenceFeaturesIdx());
}

void Debug::buildMapDepthToKBestVisitedSequences(const Search::Ranking& sequences, unsigned k) {
  // At least the best sequence is taken, even for k = 0, and no more than the ranking holds.
  for (std::size_t i = 0; i < sequences.size() && i < std::max(k, 1u); ++i)
    addSequenceToMapDepthToKBestVisitedSequences(*sequences[i].node);
}

void Debug::logTime(double seconds, const std::string& unit, int v) {
  Log::log(v) << "MCTS step " << _nbRollOuts << ": " << seconds << unit << std::endl;
}

void Debug::printNewBestSequenceInfos(double score, int v) {
  // Silent before the first roll-out, when there is no simulation number to report.
  if (!_nbRollOuts) return;
  Log::log_info(v) << "new best sequence found at simulation: " << _nbRollOuts << std::endl;
  Log::log_info(v) << "best sequence score: " << score << std::endl;
}

void Debug::printSelectedSequenceId(unsigned id, int v) {
  Log::log(v) << "selected sequence id " << id << std::endl;
}

void Debug::printSoftmaxWeights(const Search::Ranking& sequences, const std::vector<double>& weights, int v) {
  for (std::size_t i = 0; i < sequences.size(); ++i)
    Log::log(v) << i << " selection score " << sequences[i].selection << " and softmax weight " << weights[i]
                << std::endl;
}

void Debug::printSequenceIds(const Node& node, int v) {
  // The stream is held in a reference so that the ids join the line begun here.
  Log& line = Log::log_info(v) << "seq ids:";
  for (const unsigned feature : node.getSequenceFeaturesIdx()) line << " " << feature;
  line << std::endl;
}

void Debug::printAdmissibleSequenceInfos(const Search& search, const Node& node, int v) {
  // Leaves early when nothing would be shown, which spares the evaluation of the score.
  if (!Log::checkVerbosity(v)) return;
  Log::log_info(v) << "cover: " << node.getCoverArea() << std::endl;
  Log::log_info(v) << "complexity: " << node.getComplexity() << std::endl;
  Log::log_info(v) << "theoretical cover: " << node.getTheoreticalCoverArea() << std::endl;
  Log::log_info(v) << "score: " << search.getProblem().objectiveFunction(node) << std::endl;
  printSequenceIds(node, v);
  Log::log(v) << std::endl;
}

void Debug::printSelectionSequenceInfos(const Search& search, const Node& node, int v) {
  if (!Log::checkVerbosity(v)) return;
  const Search::OptimizationProblemMCTS& problem = search.getProblem();
  const double objective = problem.objectiveFunction(node);
  // Solves the objective, (cover - 0.1 * complexity) / area, for the area, which the search does
  // not hand out. This rests on a complexity weight of 0.1 and a score other than zero: cover 60,
  // complexity 100 and objective 0.5 give (60 - 10) / 0.5 = 100.
  const double meshArea = (node.getCoverArea() - 0.1 * node.getComplexity()) / objective;
  printSequenceIds(node, v);
  Log::log_info(v) << "objectiveFunction: " << objective << std::endl;
  Log::log_info(v) << "selectionFunction: " << problem.selectionFunction(node) << std::endl;
  Log::log_info(v) << "greedyFunction: " << problem.greedyFunction(node) << std::endl;
  Log::log_info(v) << "cover: " << node.getCoverArea() / meshArea << std::endl;
  Log::log_info(v) << "complexity: " << node.getComplexity() / meshArea << std::endl;
  Log::log_info(v) << "theoretical cover: " << node.getTheoreticalCoverArea() / meshArea << std::endl;
  Log::log(v) << std::endl;
}

void Debug::printKTopSelectionSequence(const Search& search, unsigned k, int v) {
  const Search::Ranking& sequences = search.getExplorableSequences();
  // The ranking is sorted by selection score, so its first k entries are the likeliest to be drawn
  // next.
  for (std::size_t i = 0; i < sequences.size() && i < k; ++i) {
    Log::log_info(v) << "sequence number " << i << " in explorable sequences" << std::endl;
    printSelectionSequenceInfos(search, *sequences[i].node, v);
  }
}

void Debug::printRolloutSequenceInfos(const Search& search, const Search::RollOut& path, int v) {
  for (const auto& [node, siblings] : path) {
    Log::log_info(v) << "sequence of depth " << node->getDepth() << " in rollout sequences" << std::endl;
    printSelectionSequenceInfos(search, *node, v);
  }
}

void Debug::printCountsByDepth(const SequencesByDepth& sequences, int v) {
  for (const auto& [depth, visited] : sequences)
    Log::log_info(v) << visited.size() << " different sequence(s) explored at depth " << depth << std::endl;
  Log::log(v) << std::endl;
}

void Debug::printExploredSequencesByDepth(int v) {
  Log::log_info(v) << "All explored sequences by depth:" << std::endl;
  printCountsByDepth(_mapDepthToVisitedSequences, v);
}

void Debug::printKBestVisitedSequencesByDepth(const Search::Ranking& sequences, unsigned k, int v) {
  // Adds to the map without emptying it, so sequences from an earlier call are counted too unless
  // the map was reset in between.
  buildMapDepthToKBestVisitedSequences(sequences, k);
  Log::log_info(v) << k << " best sequences by depth:" << std::endl;
  printCountsByDepth(_mapDepthToKBestVisitedSequences, v);
}

void Debug::printKBestSequenceInfos(const Search& search, unsigned k, int v) {
  const Search::Ranking& sequences = search.getAdmissibleSequences();
  printKBestVisitedSequencesByDepth(sequences, k, v);
  if (sequences.empty()) return;
  // The best sequence is reported one level lower than the others, so that it can be shown without
  // them.
  Log::log_info(v - 1) << "best sequence found at simulation: " << _bestSequenceRollOutId << std::endl;
  Log::log(v - 1) << std::endl;
  Log::log_info(v - 1) << "best sequence" << std::endl;
  printAdmissibleSequenceInfos(search, *sequences.front().node, v - 1);
  // Starts at 1 because the best is printed already: k = 10 lists the best and up to nine more.
  for (std::size_t i = 1; i < sequences.size() && i < k; ++i) {
    Log::log_info(v) << "top sequence number " << i << std::endl;
    printAdmissibleSequenceInfos(search, *sequences[i].node, v);
  }
}

void Debug::exportBestScores(int v) {
  std::string path = Log::getOutputPath();
  if (!Log::checkVerbosity(v) || path.empty()) return;
  // Takes off a four-character ending such as the ".txt" that resetDebuggerInstance appends:
  // "run.txt" becomes "run_bestScorebyIteration.txt".
  if (path.size() >= 4) path.resize(path.size() - 4);
  path += "_bestScorebyIteration.txt";
  // Not through the log, which would have to leave its own file for it.
  std::ofstream file(path);
  // Empty before the first score and a comma afterwards, so the list has none at either end.
  const char* separator = "";
  for (const double score : _bestScores) {
    file << separator << score;
    separator = ", ";
  }
  file << std::endl;
  // Tested after std::endl has flushed the file, so a failed opening and a failed write both show
  // up here.
  if (!file) Log::log_error(v) << "cannot write the best scores to " << path << std::endl;
}

void Debug::resetDebuggerInstance(const std::string& name, bool toFile) {
  // The output changes first, and only on request. The statistics are cleared either way.
  if (toFile) Log::setOutput(name + ".txt", std::ios::out);
  resetNbRollOuts();
  resetBestSequenceRollOutId();
  resetNbSequencesVisitedBeforeOptimalSolution();
  resetBestScores();
  resetMapDepthToVisitedSequences();
  resetMapDepthToKBestVisitedSequences();
}
