#pragma once
#include <atomic>
#include <functional>
#include <random>

#include "QelFeatureSequenceNode.h"

// Searches the tree of all sequences for the one that explains a mesh best. Again and again it draws one of the
// promising sequences, adds the best candidate to it until nothing more is gained, and drops what can no longer win.
// Two searches on the same input make the same choices.
//
//   QelSequenceOptimizationMCTS search(precedence, {}, {}, {score, score, score, score}, 200000);
//   search.buildInitSequence(candidates, domains, {}, {}, {}, {}, partition, 1000);
//   search.findBestSequence();
//   QelFeatureSequence best = search.getBestSequence();
class QelSequenceOptimizationMCTS {
 public:
  using Node = QelFeatureSequenceNode;
  using ScoreFunction = std::function<double(const Node&)>;
  struct OptimizationProblemMCTS {
    ScoreFunction objectiveFunction;   // what a sequence is worth as a result
    ScoreFunction selectionFunction;   // how promising it is to go on from it
    ScoreFunction greedyFunction;      // by which the next candidate is chosen
    ScoreFunction upperBoundFunction;  // what no sequence below it can exceed
  };

  // A sequence with its scores at the time when it was ranked, and the orders of the two rankings, best first. Of
  // sequences with equal scores the shorter one comes first, then the one with the lower candidates.
  struct RankedSequence {
    Node* node;
    double objective, selection;
  };
  struct SequenceComparison {
    bool operator()(const RankedSequence& a, const RankedSequence& b) const;
  };
  struct SequenceSelection {
    bool operator()(const RankedSequence& a, const RankedSequence& b) const;
  };
  using Ranking = std::vector<RankedSequence>;

  // The search ends with the first step after which it has made more sequences than `rollOutBudget`.
  QelSequenceOptimizationMCTS(QelPrecedenceMap precedenceMap, QelFilletPrereqMap filletPrereqMap,
                              QelPrereqMap prereqMap, OptimizationProblemMCTS problem, unsigned rollOutBudget);
  QelSequenceOptimizationMCTS(const QelSequenceOptimizationMCTS&) = delete;
  QelSequenceOptimizationMCTS& operator=(const QelSequenceOptimizationMCTS&) = delete;

  // The lists must outlive the search. `maxCover` is the area that all candidates together can cover.
  void buildInitSequence(const QelCandidateList& features, const std::vector<QelFeatureDomains>& featuresDomains,
                         const QelCandidateList& closedProfileSplits,
                         const std::vector<QelFeatureDomains>& closedProfileSplitsDomains, const QelFilletList& fillets,
                         const std::vector<QelFeatureDomains>& filletsDomains, const QelMeshPartition& partition,
                         double maxCover);
  // At most 201 steps; called again, it goes on. Throws std::logic_error when it takes too long, and keeps what it has
  // found.
  void findBestSequence();
  static void setMaxTime(int seconds) { _maxTime = seconds; }  // default: no limit

  // Without any sequence, the best one is empty and its node null. The list holds at least one, or throws
  // std::logic_error.
  QelFeatureSequence getBestSequence() const;
  const Node* getBestSequenceNode() const;
  std::vector<QelFeatureSequence> getKBestSequences(unsigned k) const;

  const QelPrecedenceMap& getPrecedenceMap() const { return _PrecedenceMap; }
  const QelFilletPrereqMap& getFilletPrereqMap() const { return _FilletPrereqMap; }
  const QelPrereqMap& getPrereqMap() const { return _PrereqMap; }
  const OptimizationProblemMCTS& getProblem() const { return _Problem; }
  const Ranking& getExplorableSequences() const { return _ExplorableSequences; }
  const Ranking& getAdmissibleSequences() const { return _AdmissibleSequences; }

  // A node that a roll-out went through, and its siblings that are worth exploring.
  using RollOut = std::vector<std::pair<Node*, std::vector<Node*>>>;

 private:
  void MCTSStep();
  Node& sequenceSelectionStep();
  RollOut rollOutStep(Node& start);
  std::vector<Node*> expand(Node& node);
  void rollOutBackPropagationStep(const RollOut& path);
  void evaluateSequence(Node& node);
  void pruningStep();
  bool canBeatBest(const Node& node) const;
  RankedSequence rank(Node& node) const;
  double drawUniform();

  QelPrecedenceMap _PrecedenceMap;
  QelFilletPrereqMap _FilletPrereqMap;
  QelPrereqMap _PrereqMap;
  OptimizationProblemMCTS _Problem;
  unsigned _RollOutCount = 0, _RollOutBudget;
  std::unique_ptr<Node::Candidates> _Candidates;
  std::unique_ptr<Node> _Root;
  // To go on from, none of them expanded yet, and to choose the result from. The tree owns the nodes.
  Ranking _ExplorableSequences, _AdmissibleSequences;
  std::size_t _MaxSequencesKept = 0;
  std::mt19937 _Generator{0};
  inline static std::atomic<int> _maxTime = std::numeric_limits<int>::max();
};
