#pragma once
#include "QelFeatureOrderRelationComputation.h"
#include "QelFeatureSequence.h"

class QelRegionMasks;

// A node in the tree of all sequences: its parent's sequence with one more candidate. Owns the nodes below it, which it
// makes when they are first asked for. Carries what the search judges a sequence by, and what the search found below
// it.
class QelFeatureSequenceNode {
 public:
  // What all nodes of a tree share. The lists must outlive the tree.
  struct Candidates {
    const QelCandidateList& features;
    const std::vector<QelFeatureDomains>& featuresDomains;
    const QelCandidateList& closedProfileSplits;  // null where a candidate has none; may be empty
    const std::vector<QelFeatureDomains>& closedProfileSplitsDomains;
    const QelFilletList& fillets;
    const std::vector<QelFeatureDomains>& filletsDomains;
    const QelMeshPartition& partition;
    const QelPrecedenceMap& precedenceMap;
    const QelFilletPrereqMap& filletPrereqMap;
    const QelPrereqMap& prereqMap;
  };
  using ChildList = std::vector<std::unique_ptr<QelFeatureSequenceNode>>;

  // The root: no candidate yet, all of them available.
  explicit QelFeatureSequenceNode(const Candidates& candidates);
  ~QelFeatureSequenceNode();
  QelFeatureSequenceNode(const QelFeatureSequenceNode&) = delete;
  QelFeatureSequenceNode& operator=(const QelFeatureSequenceNode&) = delete;

  const ChildList& getChildSequences();
  void removeChild(const QelFeatureSequenceNode& node);  // and all below it; nothing when it is no child

  QelFeatureSequence getFeatureSequence() const;
  QelCandidateList getSequenceFeatures() const;  // null where a candidate was left out
  std::vector<unsigned> getSequenceFeaturesIdx() const;
  const std::vector<unsigned>& getSortedFeaturesIdx() const;  // the same, the lowest first
  std::vector<QelFeatureDomains> getSequenceFeaturesDomains() const;
  const std::set<unsigned>& getAvailableFeaturesIdx() const { return content().basket.getAvailableFeatures(); }
  void addFilletsToSequence();  // those whose surroundings are there and that cover something new

  const QelFeatureSequenceNode* getParentSequence() const { return _ParentSequence; }  // null at the root
  QelFeatureSequenceNode* getParentSequence() { return _ParentSequence; }
  unsigned getDepth() const { return _Depth; }
  unsigned getFeatureId() const { return _FeatureId; }  // of the last candidate; means nothing at the root
  const QelFeatureDomains& getSequenceDomains() const { return content().domains; }
  const QelFeatureDomains& getLastFeatureDomain() const;
  const QelMeshPartition& getPartition() const { return _Candidates.partition; }

  double getCoverArea() const { return _CoverArea; }                        // of the body that the sequence makes
  double getTheoreticalCoverArea() const { return _TheoreticalCoverArea; }  // with all that can still come
  double getComplexity() const { return _Complexity; }
  unsigned getFreedomDegrees() const { return _FreedomDegrees; }
  void setCoverArea(double area) { _CoverArea = area; }
  void setTheoreticalCoverArea(double area) { _TheoreticalCoverArea = area; }
  void setComplexity(double complexity) { _Complexity = complexity; }

  // What roll-outs through this node reached. The largest value stays.
  double getMinReachedScore() const { return _MinReachedScore; }
  double getMinReachedCover() const { return _MinReachedCover; }
  unsigned getMaxReachedDepth() const { return _MaxReachedDepth; }
  void setMinReachedScore(double score) { _MinReachedScore = std::max(_MinReachedScore, score); }
  void setMinReachedCover(double cover) { _MinReachedCover = std::max(_MinReachedCover, cover); }
  void setMaxReachedDepth(unsigned depth) { _MaxReachedDepth = std::max(_MaxReachedDepth, depth); }
  void setMinReachedScoreAllParents(double score);  // all but the root
  void setMinReachedCoverAllParents(double cover);  // all but the root
  void setMaxReachedDepthAllParents(unsigned depth);

  unsigned getNbExplorations() const { return _NbExplorations; }
  unsigned getParentNbExplorations() const { return _ParentSequence ? _ParentSequence->_NbExplorations : 0; }
  unsigned getNbExplorationsFromBase() const { return _Base->_NbExplorations; }  // of the sequence's first candidate
  void increaseNbExplorations() { ++_NbExplorations; }
  void increaseNbExplorationsAllParents();  // all but the root

 private:
  // What callers see. The search itself works with the state, which tells the same.
  struct Content {
    QelFeatureBasket basket;
    QelFeatureDomains domains;
  };
  Content& content() const;
  // Follows from the parent's. Most nodes are never looked at again, so it is kept only where it was asked for.
  struct State;
  const State& state() const;

  QelFeatureSequenceNode(QelFeatureSequenceNode& parent, unsigned featureId, bool isClosedProfileSplit);
  std::unique_ptr<QelFeatureSequenceNode> getChildSequence(unsigned featureId);
  std::unique_ptr<QelFeatureSequenceNode> getClosedProfileSplitChildSequence(unsigned featureId);
  std::shared_ptr<QelDigitizationProfileShape> getCurrentFeature() const;
  void updateFreedomDegrees();
  void computeTheoreticalCoverArea();
  void computeComplexity();
  double area(const QelFeatureDomain& domain) const { return domain.computeArea(_Candidates.partition); }
  bool isFilletDoable(unsigned fillet, const QelFeatureDomain& cover) const;
  bool isFilletUncovered(unsigned fillet) const;
  bool canFilletEdgeBeInTree(unsigned fillet) const;
  // Tries the fillets until none is left that can be added.
  template <class CanAdd, class Add>
  void addFillets(CanAdd canAdd, Add add) const;

  const Candidates& _Candidates;
  QelFeatureSequenceNode* _ParentSequence = nullptr;
  const QelFeatureSequenceNode* const _Base = this;  // below the root
  ChildList _ChildSequences;
  unsigned _FeatureId = 0;
  bool _IsClosedProfileSplit = false;
  unsigned _Depth = 0;

  std::shared_ptr<const QelRegionMasks> _Masks;  // of all candidates
  mutable std::unique_ptr<Content> _Content;
  mutable std::vector<unsigned> _SortedFeatures;  // empty until asked for
  mutable std::unique_ptr<State> _State;
  QelFilletList _SequenceFillets;
  double _TotalSeparatedArea = 0;
  unsigned _FreedomDegrees = 0;
  double _CoverArea = 0, _TheoreticalCoverArea = 0, _Complexity = 0;

  double _MinReachedScore = 0, _MinReachedCover = 0;
  unsigned _MaxReachedDepth = 0, _NbExplorations = 0;
};
