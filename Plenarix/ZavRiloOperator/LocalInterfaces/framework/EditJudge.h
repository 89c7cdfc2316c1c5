#pragma once
#include <unordered_set>

#include "EditTry.h"
#include "Expectation.h"

class ZavLiveBody;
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

  // The faces behind the outline of one, also where a round or bevel lies between.
  static ZavListPtrZavFace GetSidesAround(const ZavFace* face, const ZavBody& body);

 private:
  using Faces = ZavListPtrZavFace;
  struct FlatMove {  // of a flat face that does not turn
    ZavMathVector normal, shift;
    double way;  // outwards
  };
  std::optional<FlatMove> FlatMoveOf(const ZavFace* face) const;
  Faces GetAstray(const Faces& displaced, const Faces& following) const;
  bool WasSwept(ZavCell* lost, const Faces& swept) const;
  bool IsIncomplete(const Faces& swept) const;
  bool IsRibbonMeant() const;
  ZavReason FindWhatIsWrong() const;
  bool LooksBack() const;
  void CompareFaces(EditFaults& faults) const;
  bool TurnsBack(ZavFace* face, const Faces& now) const;
  Faces GetFollowing(const Faces& displaced) const;
  Faces GetBesideCarried(const Faces& ribbons, const Faces& edited) const;
  Faces FindAltered(const Faces& ribbons, const Faces& edited) const;
  void FindRoundedEdges(EditFaults& faults) const;
  Faces GetFacesWithRibbons() const;
  bool HaveWallsVanished(const Faces& gone) const;
  bool HaveRoundsOutlivedAWall() const;
  bool HaveRoundsMetOverAWall(const Faces& gone) const;
  bool HasTurnedHollowsOver() const;
  Faces GetBevelsBeside(const Faces& faces) const;
  bool AreFarOff(const Faces& gone) const;
  bool IsBeyondReach(const Faces& gone) const;
  bool LeadsOnAtCorner(ZavFace* face) const;
  bool HaveBevelsTakenOthers(const Faces& gone) const;
  Faces GetSwept(const Faces& gone) const;
  Faces GetPassedByRounds(const Faces& gone) const;
  Faces GetUsedUpByBevels(const Faces& gone) const;
  bool IsBeyondPassedWall(const ZavFace* along, const EditFaults& faults) const;
  void AppendRibbonsWithoutSide(EditFaults& faults) const;
  Faces GetLeftBehind() const;
  bool HasTurned(const ZavFace* face) const;
  bool IsWholeFeature(const Faces& form) const;
  Faces GetFeaturesWithoutRoom(const Faces& gone) const;

  ZavRiloShapeSingleModifyFaceImpl& _Op;
  ZavPersistentBody& _Result;
  const ChangeReport _Change;
  const ZavBody &_Before, &_After;
  const ZavLiveBody* _Live;  // of the body before; null for one without features
  Expectation _Expected;
  Faces _Meant;  // what the edit changes on purpose
};
