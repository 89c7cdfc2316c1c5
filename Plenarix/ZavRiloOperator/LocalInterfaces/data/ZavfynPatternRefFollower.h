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
// moves a copy of the reference onto the touched instance, runs the same edit there, takes the result back, and hands
// it to the followers of the instances. The pattern keeps its reference as a body of its own, so that nothing has to be
// cut out of the edited body, and nothing foreign has to be erased afterwards.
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
  bool UpdatePatternFollowers(ZavPersistentBody* resultBeforeRedo);
  // For a pattern that nobody builds again: all other instances become copies of the edited one, as it is now in the
  // result. Null when that is not possible.
  ZavPersistentBody* RepeatOnOtherInstances(ZavPersistentBody* result) const;
  bool IsFollowerOfPattern(const ZavRiloPatternFollower& follower) const;

  // Null before the run.
  ZavPersistentBody* GetNewReference() const { return _NewReference; }
  ZavPersistentBody* GetReferenceWithoutFeatures() const { return _WithoutFeatures; }  // null when the edit added none
  ZavPersistentBody* GetResultOnReference(const ZavHoxJournalList*& journal) const;    // the best one, when interrupted
  int GetInterruptLevel() const;
  // Those that the last update made for further domains of the reference.
  const ZavListPtr<ZavRiloPatternFollower>& GetPatternFollowers() const { return _Created; }
  void GetPersistentBodiesNecessaryForNextRun(ZavListPtrZavPersistentBody& bodies) const;
  void DumpObj(ZavHoxOutput& output) const;

 private:
  ZavRiloInfra& GetInfra() const;
  ZavMathTransformation GetPlaceOfTouchedInstance() const;
  ZavPersistentBody* MoveBackToReference(ZavPersistentBody* body) const;
  ZavPersistentBody* RunOperatorOnReference();
  ZavPersistentBody* ComputeReferenceWithoutFeatures(ZavPersistentBody* edited) const;
  std::vector<ZavPersistentBody*> GetDomainBodies(ZavPersistentBody* body) const;
  void ComputeOldToNewReferenceJournal(ZavPersistentBody* now, const ZavRiloPatternFollower& follower,
                                       ZavHoxJournalList& journal) const;
  ZavListPtrZavFace GetInstanceFaces(short instance) const;
  void RematchCopies(const ZavListPtrZavFace& edited, const std::vector<short>& others,
                     const ZavHoxJournalList& repetition, ZavPersistentBody* alone, ZavPersistentBody* repeated) const;
  ZavCellManifold* GetOwnReference(ZavCellManifold* reference, const ZavRiloPatternFollower& follower) const;

  ZavCellManifoldPatternNavigator _Navigator;
  int _TouchedInstance;
  ZavPersistentBody* _Input;
  ZavRiloShapeSingleModifyFaceImpl* _Operator;

  // The copy of the reference, where it lies; the same on the touched instance; its edited form there, and back.
  ZavPersistentBody *_Reference = nullptr, *_OnTouchedArea = nullptr, *_Edited = nullptr, *_NewReference = nullptr;
  ZavPersistentBody* _WithoutFeatures = nullptr;
  ZavHoxJournalList _CopyJournal, _TouchedJournal;  // from the pattern's reference to the copy, and to the moved copy
  ZavHoxJournalList _EditJournal;
  std::unique_ptr<ZavRiloShapeOperator> _EditOnReference;
  ZavListPtr<ZavRiloPatternFollower> _Created;  // the infrastructure's
};
