#pragma once
#include <memory>

#include "ZavCellManifoldPatternNavigator.h"
#include "ZavHoxJournalList.h"
#include "ZavPersistentCell.h"
#include "ZavfynSingleModifyFaceContext.h"

class ZavRiloShapeSingleModifyFaceImpl;

// Carries the edit of one instance of a pattern to the pattern's reference, from which all instances are built again:
// moves the reference onto the touched instance, runs the edit there and takes the result back. Not possible yet:
// whatever would have to run the edit refuses.
class ZavfynPatternRefFollower : public ZavfynSingleModifyFaceAlgoElt {
 public:
  // An instance of -1 marks a pattern that follows the edit in another way.
  ZavfynPatternRefFollower(const ZavCellManifoldPatternNavigator& navigator, int touchedInstance,
                           ZavPersistentBody* input, ZavRiloShapeSingleModifyFaceImpl* op,
                           ZavfynSingleModifyFaceContext* context);

  ZavCellManifoldPatternNavigator& GetPatternNavigator() { return _Navigator; }
  ZavCellManifoldGroup* GetPatternKey() const { return _Navigator.GetNetworkGroup(); }
  int GetTouchedInstance() const { return _TouchedInstance; }
  ZavPersistentBody* GetInputPersistentBody() const { return _Input; }

  // With `keep` a moved reference that is there already stays.
  void CreateRefOnTouchedArea(bool keep);
  void RunOnNewReference();
  int GetInterruptLevel() const;
  ZavPersistentBody* GetResultOnReference(const ZavHoxJournalList*& journal) const;  // null before the run
  // After the redo: what must build the instances again learns of the new reference.
  void UpdatePatternFollowers(ZavPersistentBody* resultBeforeRedo);
  void GetPersistentBodiesNecessaryForNextRun(ZavListPtrZavPersistentBody& bodies) const;

 private:
  ZavCellManifoldPatternNavigator _Navigator;
  int _TouchedInstance;
  ZavPersistentBody* _Input;
  ZavRiloShapeSingleModifyFaceImpl* _Operator;
};
