#pragma once
#include "EditTry.h"
#include "JudgedEdit.h"

class ZavRiloShapeSingleModifyFaceImpl;

// Compares the features of a domain before and after an edit: each round and bevel that should be there is there, with
// its size; sharp edges are sharp; faces that nobody touched lie where they lay. Looks at what changed, not at the
// whole body. What the edit itself takes away or changes is no fault.
class EditJudge {
 public:
  EditJudge(ZavRiloShapeSingleModifyFaceImpl& op, ZavPersistentBody& result);

  // Comparing takes a little time, and is of use where there are other ways.
  EditFaults FindFaults(bool compares) const;
  // Whether the moved faces are where they should be. The result may still lack its rounds and bevels.
  bool HaveFacesArrived() const;
  // Rounds and bevels that reach beyond what they stand on now, where nothing is below them.
  ZavListPtrZavDeclarativeManifold GetHangingRibbons() const;
  // Those that have gone with their ground, where they have another one now.
  ZavListPtrZavDeclarativeManifold GetRibbonsWithoutGround() const;
  // Those that stay where others, which are off meanwhile, would run into them, as at the feet of two pads that touch
  // now: built together, they get a corner.
  ZavListPtrZavDeclarativeManifold GetRibbonsInTheWay() const;

 private:
  using Faces = ZavListPtrZavFace;
  struct Ribbons {
    ZavListPtrZavDeclarativeManifold kept, meant;  // those that the edit was to keep, and to change
    Faces changed, corners;                        // faces of the former; corners go where their ribbons go
    Faces patches;                                 // free forms that have stayed and may lead rounds on
  };
  bool WasSwept(ZavCell* lost, const Faces& swept) const;
  bool IsIncomplete(const Faces& swept) const;
  bool IsRibbonMeant() const;
  ZavReason FindWhatIsWrong() const;
  bool LooksBack() const;
  bool IsCutOffInTheOpen() const;
  bool HasTurnedHollowsOver() const;
  void CompareFaces(EditFaults& faults) const;
  Ribbons SortFaces(EditFaults& faults) const;
  void JudgeDisplaced(const Faces& following, EditFaults& faults) const;
  Faces JudgeGone(const Faces& ribbons, EditFaults& faults) const;
  bool Leans(ZavFace* face) const;

  ZavRiloShapeSingleModifyFaceImpl& _Op;
  ZavPersistentBody& _Result;
  JudgedEdit _Edit;
};
