#pragma once
#include <memory>
#include <vector>

#include "ZavSweepJudge.h"
#include "ZavfynAPSweepableBody.h"
#include "ZavfynAutoPartition_Configuration.h"
#include "ZavfynBodyPartitionSignature.h"

class ZavfynAnalysisImpl;
class ZavfynDebugGraph;

// A body that is being cut into volumes that can be swept. Every volume that was cut has its pieces below it; the
// leaves make up the partition. Each cut is a step with a body of its own: the whole partition as it was after it.
class ZavfynBodyPartitionAdvancedTree {
 public:
  using Configuration = ZavfynAutoPartition_Configuration;
  static constexpr int AnyDepth = -1;

  struct Node {
    Node(ZavPersistentBody* alone, ZavCell* inPartition) : body(alone), volume(inPartition) {}
    bool IsSweepable() const { return sweepable && sweepable->HasSweepDirection(); }
    bool IsSwept() const { return agreed && agreed->HasSweepDirection(); }  // together with its neighbours

    ZavPersistentBody* body;  // one volume
    ZavCell* volume;          // the same in the partition; null for a root of several
    std::vector<std::shared_ptr<Node>> pieces;
    bool isFrozen = false;                                                    // not to be cut
    bool isComputed = false;                                                  // looked at, and cut if need be
    int step = 0;                                                             // that made it
    double plannedWith = 0;                                                   // effort that a plan had, in vain
    bool hadRules = false;                                                    // for itself, as far as they go
    size_t nbJoined = 0;                                                      // neighbours that it was planned with
    int nbBegun = 0;                                                          // plans with a beginning of their own
    std::unique_ptr<ZavfynSweepableElementContext> elements, filletElements;  // the second ones run out into fillets
    ZavfynBodyPartitionSignature cut;  // without element where none, or no single one, led to the pieces
    std::vector<ZavfynBodyPartitionSignature> forbidden;
    std::unique_ptr<ZavfynAPSweepableBody> sweepable;  // with all its directions; null before it was judged
    std::unique_ptr<ZavfynAPSweepableBody> agreed;     // with those that fit to its neighbours
    std::unique_ptr<ZavfynAPSweepableBody> graded;
    std::string attempts;  // to cut it, as rows for the debug graph; empty unless there is one
  };

  // The volumes that are not to be cut stay as they are, but for borders that cuts beside them print on them.
  ZavfynBodyPartitionAdvancedTree(ZavfynAnalysisImpl& run, ZavPersistentBody& body, const ZavListPtrZavCell& toCut);

  // --- Cutting --------------------------------------------------------------------------------------------------
  // Cuts every volume that needs it, and then its pieces, so many levels deep. A volume that no rule cuts stays; with
  // backtracking, the cut that made it is taken back and another one tried. False when nothing was cut.
  bool Compute(Configuration configuration, int depth, bool backtracks);
  // The first volume that needs it and has a plan that had no such effort before. Null when none is left.
  Node* CutOneAsPlanned();
  // The same, with another plan for a beginning, or just one surface. What it parts goes on as planned.
  Node* BeginWith(const ZavSweepPlanScope& beginning);
  // The same for the largest volume that cannot be swept, each time with its next surface. Null when none is left.
  Node* BeginLargest();
  // The first volume that needs it and that the rules cut, with all of its pieces; each is looked at once.
  Node* CutOneByRules();
  // The first volume that can only not be swept beside its neighbours, or that no cut helps: as one with each of those
  // that it shares most with, then with several at once, until there is a plan for them.
  Node* CutOneWithNeighbour();
  // All volumes at once, so that those agree on their ways that could be swept but for their neighbours. False where no
  // plan does that, or some are not to be cut.
  bool LetAllAgree();
  int GetStep() const { return static_cast<int>(_Steps.size()) - 1; }
  ZavPersistentBody* GetGlobalBody(int step) const {
    return _Steps[step];
  }  // the first one is as it was before any cut
  ZavPersistentBody* GetLatestGlobalBody() const { return _Steps.back(); }
  void RollBack(int step);
  bool IsTooComplex() const { return _IsTooComplex; }  // a volume was given up before all ways to cut it were tried
  // Joins volumes again that can be swept as one. False when there was nothing to join.
  bool AutoMerge();

  // --- The partition --------------------------------------------------------------------------------------------
  // The input, or its volume when it has only one.
  const Node& GetRoot() const { return _Root.pieces.size() == 1 ? *_Root.pieces.front() : _Root; }
  std::vector<Node*> GetLeaves() const;
  ZavListPtrZavPersistentBody GetLeafBodies(bool onlySwept) const;
  // Of the material that is to be cut, or of all.
  double GetSweptShare(bool ofAll = false) const;
  bool AreAllLeavesSweepable();  // but for those that are not to be cut
  // Faces that a volume would end on while its neighbour sweeps along them, so that it has no direction left.
  ZavListPtrZavFace ComputeInconsistentInterfaces();

  void GradeSweepableBodies();
  double GetGrade() const;             // the worst of the best directions; 0 when none is graded
  const char* GetGradeLetter() const;  // from A to D
  bool HasZeroLength() const;          // a border that a mesh would have to follow shrinks to nothing
  // Joins the volumes beside the wall that left such a border, as it just missed a corner. False when there is none.
  bool JoinAtZeroLength();

  // --- For developers -------------------------------------------------------------------------------------------
  void NameBodies();                      // "R.2.1" is the first piece of the second piece of the input
  std::string DescribeRollBacks() const;  // empty without any
  void AddToDebugGraph(ZavfynDebugGraph& graph, bool isMerged) const;
  void WriteTraces() const;            // files about the elements of all volumes
  void ColorizeLeaves() const;         // marks the faces by how well their volumes can be swept
  int GetDepth() const;                // of the pieces below the input
  int GetNbSweepableElements() const;  // of the input; 0 when it has several volumes

 private:
  bool Compute(Node& node, int depth);  // false when the volume needs a cut and no rule makes one
  bool NeedsCut(Node& node);
  bool IsTurnedPart(Node& node);
  bool Saw(Node& node);
  void ReportProgress();
  void AddStep(ZavPersistentBody* partition);
  std::shared_ptr<Node> MakeNode(ZavCell* volume);  // of the latest body
  ZavFaceHashTable FindGivenWalls() const;
  bool Join(const ZavFaceHashTable& toKeep);
  bool JoinSome(const std::vector<const Node*>& parts);
  bool AddJoined(ZavPersistentBody* merged);
  void TakeBack(int step);  // where nothing was judged since
  ZavListPtrZavFace FindNeededWalls(const std::vector<Node*>& parts);
  void CompleteLeaves();
  void CheckSweepability(Node& node);
  ZavEdgeHashTable GetGivenEdges() const;
  std::vector<const ZavfynAPSweepableBody*> GetGradedBodies() const;
  static ZavListPtrZavEdge FindZeroLength(const ZavfynAPSweepableBody& graded);

  ZavfynAnalysisImpl& _Run;
  Node _Root;
  std::vector<ZavPersistentBody*> _Steps;
  Configuration _Configuration = Configuration::Normal;
  ZavSweepPlanScope _PlanScope;
  bool _Backtracks = false, _IsTooComplex = false;
};
