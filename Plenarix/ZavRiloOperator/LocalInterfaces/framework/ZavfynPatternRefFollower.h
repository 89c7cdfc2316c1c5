#pragma once
#include <memory>
#include <vector>

#include "ZavCellManifoldPatternNavigator.h"
#include "ZavHoxJournalList.h"
#include "ZavPersistentCell.h"
#include "ZavRiloShapeOperator.h"
#include "ZavfynSingleModifyFaceContext.h"

class ZavRiloInfra;
class ZavRiloPatternFollower;
class ZavRiloShapeSingleModifyFaceImpl;

// Carries the edit of one instance of a pattern to the pattern's reference, from which all instances are built again:
// takes the best instance with what lies around it, puts it in the place of the touched one, runs the same edit there,
// leaves what lay around, takes the result back, and hands it to the followers of the instances.
//
//   follower->CreateRefOnTouchedArea(false);
//   follower->RunOnNewReference();
//   ZavPersistentBody* reference = follower->GetNewReference();
//   follower->UpdatePatternFollowers();
class ZavfynPatternRefFollower : public ZavfynSingleModifyFaceAlgoElt {
 public:
  // An instance of -1 marks a pattern that follows the edit in another way; nothing happens for it here.
  ZavfynPatternRefFollower(const ZavCellManifoldPatternNavigator& navigator, int touchedInstance,
                           ZavPersistentBody* input, ZavRiloShapeSingleModifyFaceImpl* op,
                           ZavfynSingleModifyFaceContext* context);

  ZavCellManifoldPatternNavigator& GetPatternNavigator() { return _Navigator; }
  ZavCellManifoldGroup* GetPatternKey() const { return _Navigator.GetNetworkGroup(); }
  int GetTouchedInstance() const { return _TouchedInstance; }
  ZavPersistentBody* GetInputPersistentBody() const { return _Input; }

  // With `keep` a moved reference that is there already stays.
  void CreateRefOnTouchedArea(bool keep);
  void CreateRefOnTouchedAreaIfMissing() { CreateRefOnTouchedArea(true); }
  // Nothing when the operator has no such edit; an edit that fails throws.
  void RunOnNewReference();
  // After the redo: what must build the instances again learns of the new reference. False when there is nobody.
  bool UpdatePatternFollowers();
  // For a pattern that nobody builds again: all other instances become copies of the edited one, as it is now in the
  // result. Null when that is not possible.
  ZavPersistentBody* RepeatOnOtherInstances(ZavPersistentBody* result) const;
  bool IsFollowerOfPattern(const ZavRiloPatternFollower& follower) const;

  ZavPersistentBody* GetRefOnTouchedArea() const { return _OnTouchedArea; }            // with what lies around it
  ZavPersistentBody* GetNewReference() const { return _NewReference; }                 // null before the run
  ZavPersistentBody* GetReferenceWithoutFeatures() const { return _WithoutFeatures; }  // null when the edit added none
  ZavPersistentBody* GetResultOnReference(const ZavHoxJournalList*& journal) const;    // the best one, when interrupted
  int GetInterruptLevel() const;
  // Those that the last update made for further domains of the reference.
  const ZavListPtr<ZavRiloPatternFollower>& GetPatternFollowers() const { return _Created; }
  void GetPersistentBodiesNecessaryForNextRun(ZavListPtrZavPersistentBody& bodies) const;
  void DumpObj(ZavHoxOutput& output) const;

 protected:
  // The instance that stands best for all: with the most features, the fewest vertices and borders, and the smallest.
  // -1 when none is left.
  short ChooseModelInstance() const;
  // Turns a skin that lies on the touched instance the way it was there before the edit.
  ZavPersistentBody* CheckResultOrientation(ZavPersistentBody* skin) const;
  ZavPersistentBody* CreateInvertedCopy(ZavPersistentBody* skin) const;

 private:
  enum class MoveMode { WholeBody = 1, Neighbourhood = 2 };  // what is taken along with the model
  MoveMode ComputeMoveMode() const;
  ZavRiloInfra& GetInfra() const;
  ZavListPtrZavFace GetInstanceFaces(short instance) const;
  ZavPersistentBody* BuildReferenceBody();
  ZavPersistentBody* ExtractNeighbourhood(const ZavListPtrZavFace& model) const;
  ZavPersistentBody* ExtractLiveBody(ZavPersistentBody* from, const ZavListPtrZavFace& faces) const;
  ZavPersistentBody* Moved(ZavPersistentBody* body, int instance, bool back) const;
  ZavPersistentBody* MoveReferenceToTouchedInstance(ZavPersistentBody* reference) const {
    return Moved(reference, _TouchedInstance, false);
  }
  ZavPersistentBody* MoveBackToReference(ZavPersistentBody* body) const { return Moved(body, _TouchedInstance, true); }
  ZavPersistentBody* RunOperatorOnReference();
  void ReportInvalidPatternError() const;
  ZavPersistentBody* EraseAddedFaces(ZavPersistentBody* edited) const;
  ZavPersistentBody* ComputeReferenceWithoutFeatures(ZavPersistentBody* edited) const;

  // From the elements of the pattern's reference, and from those of the input around the model, to what stands for them
  // in a body that was made from the model.
  void ComputeReferenceJournal(ZavPersistentBody* body, ZavHoxJournalList& journal) const;
  std::vector<ZavPersistentBody*> ComputeDomainBodies(ZavPersistentBody* body) const;
  ZavListPtrZavCell FollowReferenceEdge(const ZavEdge& edge, ZavPersistentBody* body) const;
  ZavCellManifold* GetOwnReference(ZavCellManifold* reference, const ZavRiloPatternFollower& follower) const;
  void MapJournalToPatternFollower(const ZavHoxJournalList& journal, const ZavRiloPatternFollower& follower,
                                   ZavHoxJournalList& own) const;

  ZavCellManifoldPatternNavigator _Navigator;
  int _TouchedInstance;
  ZavPersistentBody* _Input;
  ZavRiloShapeSingleModifyFaceImpl* _Operator;

  short _ModelInstance = -1;
  int _SelectionMode = 0;  // how the model stands on the body, as ZavRiloPatternFollower::mode
  // The reference on the touched instance, before and after the edit; and the new one in its own place.
  ZavPersistentBody *_OnTouchedArea = nullptr, *_Edited = nullptr, *_NewReference = nullptr;
  ZavPersistentBody* _WithoutFeatures = nullptr;
  ZavHoxJournalList _EditJournal;
  std::unique_ptr<ZavRiloShapeOperator> _EditOnReference;
  ZavListPtr<ZavRiloPatternFollower> _Created;  // the infrastructure's
};
