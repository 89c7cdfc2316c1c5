#pragma once
#include "QelSequenceOptimizationMCTS.h"

// Counts what the sequence searches of this process do, and writes it to the log: each line with the verbosity `v` that
// the caller gives. Everything adds up over all searches until it is reset.
class QelFeatureTreeOptimizationMCTSDebug {
 public:
  using Search = QelSequenceOptimizationMCTS;
  using Node = QelFeatureSequenceNode;
  using SequencesByDepth = std::map<unsigned, std::set<std::vector<unsigned>>>;  // by the numbers of their candidates

  static unsigned getNbRollOuts() { return _nbRollOuts; }
  static unsigned getBestSequenceRollOutId() { return _bestSequenceRollOutId; }
  static unsigned getNbSequencesVisitedBeforeBestSequence() { return _nbSequencesVisitedBeforeBestSequence; }
  static const SequencesByDepth& getMapDepthToVisitedSequences() { return _mapDepthToVisitedSequences; }
  static const SequencesByDepth& getMapDepthToKBestVisitedSequences() { return _mapDepthToKBestVisitedSequences; }
  static const std::vector<double>& getBestScores() { return _bestScores; }  // after every step

  static void incrementAndLogNbRollOuts(int v);
  static void storeBestSequenceScore(const Search& search, const Node& node);
  static void setAndLogNbSequencesVisitedBeforeOptimalSolution(unsigned count, int v);
  static void setBestSequenceRollOutId() { _bestSequenceRollOutId = _nbRollOuts; }
  static void addSequenceToMapDepthToVisited(const Node& node);
  static void addSequenceToMapDepthToKBestVisitedSequences(const Node& node);  // and the sequences that it goes on from
  static void buildMapDepthToKBestVisitedSequences(const Search::Ranking& sequences, unsigned k);  // one at least

  static void logTime(double seconds, const std::string& unit, int v);
  static void printNewBestSequenceInfos(double score, int v);
  static void printSelectedSequenceId(unsigned id, int v);
  static void printSoftmaxWeights(const Search::Ranking& sequences, const std::vector<double>& weights, int v);
  static void printAdmissibleSequenceInfos(const Search& search, const Node& node, int v);
  static void printSelectionSequenceInfos(const Search& search, const Node& node, int v);
  static void printKTopSelectionSequence(const Search& search, unsigned k, int v);
  static void printRolloutSequenceInfos(const Search& search, const Search::RollOut& path, int v);
  static void printExploredSequencesByDepth(int v);
  static void printKBestVisitedSequencesByDepth(const Search::Ranking& sequences, unsigned k, int v);
  static void printKBestSequenceInfos(const Search& search, unsigned k, int v);
  // Writes the best scores on one line of a file beside that of the log, "run_bestScorebyIteration.txt" for "run.log".
  static void exportBestScores(int v);

  static void resetNbRollOuts() { _nbRollOuts = 0; }
  static void resetBestSequenceRollOutId() { _bestSequenceRollOutId = 0; }
  static void resetNbSequencesVisitedBeforeOptimalSolution() { _nbSequencesVisitedBeforeBestSequence = 0; }
  static void resetBestScores() { _bestScores.clear(); }
  static void resetMapDepthToVisitedSequences() { _mapDepthToVisitedSequences.clear(); }
  static void resetMapDepthToKBestVisitedSequences() { _mapDepthToKBestVisitedSequences.clear(); }
  static void resetDebuggerInstance(const std::string& name,
                                    bool toFile);  // all; the log goes on in "name.txt" if asked to

 private:
  static void printSequenceIds(const Node& node, int v);
  static void printCountsByDepth(const SequencesByDepth& sequences, int v);

  inline static thread_local unsigned _nbRollOuts = 0, _bestSequenceRollOutId = 0,
                                      _nbSequencesVisitedBeforeBestSequence = 0;
  inline static thread_local SequencesByDepth _mapDepthToVisitedSequences, _mapDepthToKBestVisitedSequences;
  inline static thread_local std::vector<double> _bestScores;
};
