#pragma once
#include <functional>
#include <vector>

#include "EditTry.h"
#include "ZavMathVector.h"

class EditWays;
class ZavDeclarativeManifold;
class ZavRiloShapeSingleModifyFaceImpl;
class ZavfynRemoveFeatureSettings;

// A way to carry an edit of one domain out: runs the operator's current try from where it stands to a complete result.
// 0 on success.
using EditWay = int (EditWays::*)();

// The ways that there are, and the steps that they share. To add one, write its function here and list it where an
// operator names its ways (`ZavRiloShapeSingleModifyFaceImpl::GetWays`).
class EditWays {
 public:
  explicit EditWays(ZavRiloShapeSingleModifyFaceImpl& op) : _Op(op) {}

  // --- Ways -----------------------------------------------------------------------------------------------------
  // All features stay on the body and follow the edited faces.
  int FollowInPlace();
  // They stay, too, but nothing follows: faces that run into others are cut off by these, whatever they belong to.
  int StayInPlace();
  // What stands in the way comes off, one set of features after the other, and returns.
  int TakeFeaturesOff();
  // Those on the other side of a thin wall stay on: the sharp corners below them would lie in the way of a leaning
  // side.
  int TakeNearSideOff();
  // The same in a zone around the edited faces, which then becomes a part of the whole again.
  int EditInZone();
  // So do fillets and chamfers that only end at the edited faces, as these may pass them: all in one go, so that each
  // leaves an edge of its own to return on.
  int TakeNeighboursOff();
  // And those on the next sides behind them, while edited ones stay on: a pad with rounded uprights may grow past them.
  int TakeAllAroundOff();
  // What came off for new fillets is built together with them: one after the other, each would run over the next one.
  int BuildTogether();

  // --- The current try ------------------------------------------------------------------------------------------
  EditTry& Now() { return _Now; }
  const EditTry& Now() const { return _Now; }
  bool IsOn(EditWay way) const { return _Way == way; }
  static bool LeavesFeatures(EditWay way) { return way == &EditWays::FollowInPlace || way == &EditWays::StayInPlace; }
  bool LeavesFeatures() const { return LeavesFeatures(_Way); }
  // Runs a way; what it came to is in the current try. Interruptions pass.
  void Run(EditWay way);
  void StartOver();  // forgets the current try
  // Before the ways of a run are tried. What a former run has prepared is taken up again when its way has its turn.
  void BeginRun();
  EditTry Take();                                                   // out of the operator and its infrastructure
  void PutBack(EditTry&& from, EditWay way);                        // in place of the current one
  void RemoveAgain() { _Now.hasInputs = _Now.isPrepared = false; }  // the selection or the features have changed

  // --- Steps, for operators -------------------------------------------------------------------------------------
  int PrepareEdit();  // the first pass
  int RemoveFeatures();
  void AskForFurtherRemoval(const ZavListPtrZavPersistentFace& faces);
  void SetBaredBody(ZavPersistentBody* body, const ZavHoxJournalList* journal);

 private:
  // What a way wants to come off beyond what the operator does, and how.
  using RemovalPlan = std::function<void(EditTry::Faces&, ZavfynRemoveFeatureSettings&)>;
  int RunAllIterations(RemovalPlan plan = {});
  int RunOneIteration();
  bool HasFeaturesToReturn() const;
  int PrepareInputs();
  bool IsHopelessFromTheStart();
  void FollowOffsets();
  bool RemoveFurtherFeatures();
  bool IsBaredAgain(const ZavPersistentBody& bared);
  bool GoOnFromPrepared();
  void CreateBorderFaces();
  int Modify();
  bool HaveFacesArrived() const;
  int ReturnFeatures();
  bool DescribeEdited();
  bool Describe(ZavPersistentBody*& body, const ZavListPtrZavPersistentBody& origins);
  void AskForDeformedFeatures(const ZavListPtrZavDeclarativeManifold& deformed,
                              const ZavListPtrZavPersistentBody& bodies);
  int KeepComplete();
  int KeepEdited();
  void SetResult(ZavPersistentBody* result);
  bool Attempt(const std::function<bool()>& step);

  ZavRiloShapeSingleModifyFaceImpl& _Op;
  EditWay _Way = nullptr;
  RemovalPlan _RemovalPlan;
  EditTry _Now, _Prepared;  // the way whose result was there, before it got its values
  EditWay _PreparedWay = nullptr;
  struct Bared {
    int faces, followers;
    ZavMathVector corners;  // the sum of their places
  };
  std::vector<Bared> _BaredBefore;
  bool _HasLookedAhead = false;  // what is known beforehand holds for all ways
};
