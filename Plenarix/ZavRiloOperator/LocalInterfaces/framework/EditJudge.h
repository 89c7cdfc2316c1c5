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
  explicit EditJudge(ZavRiloShapeSingleModifyFaceImpl& op);

  // Comparing takes a little time, and is of use where there are other ways.
  EditFaults FindFaults(ZavPersistentBody& result, bool compares) const;
  // Whether the moved faces are where they should be, on a body to which rounds and bevels have yet to return.
  bool HaveFacesArrived(ZavPersistentBody& bared) const;

  // The faces behind the outline of one, also where a round or bevel lies between.
  ZavListPtrZavFace GetSidesAround(const ZavFace* face) const;

 private:
  using Faces = ZavListPtrZavFace;
  bool WasSwept(ZavCell* lost, const Faces& swept, ZavPersistentBody& result) const;
  bool IsIncomplete(const Faces& swept, ZavPersistentBody& result) const;
  bool IsRibbonMeant() const;
  ChangeReport Report(ZavPersistentBody& result) const;
  std::string FindWhatIsWrong(const ChangeReport& change) const;
  std::string FindInexactness(const ChangeReport& change) const;
  void CompareFaces(ZavPersistentBody& result, EditFaults& faults) const;
  bool TurnsBack(ZavFace* face, const Faces& now, ZavPersistentBody& result) const;
  Faces GetFollowing(const Faces& displaced) const;
  Faces GetBesideCarried(const Faces& ribbons, const Faces& edited, ZavPersistentBody& result) const;
  Faces FindAltered(const Faces& ribbons, const Faces& edited, ZavPersistentBody& result) const;
  void FindRoundedEdges(ZavPersistentBody& result, EditFaults& faults) const;
  Faces GetFacesWithRibbons() const;
  bool HaveWallsVanished(const Faces& gone, ZavPersistentBody& result) const;
  bool HaveRoundsOutlivedAWall(ZavPersistentBody& result) const;
  bool AreFarOff(const Faces& gone, ZavPersistentBody& result) const;
  bool IsBeyondReach(const Faces& gone) const;
  Faces GetSwept(const Faces& gone, ZavPersistentBody& result) const;
  Faces GetPassedByRounds(const Faces& gone, ZavPersistentBody& result) const;
  bool IsBeyondPassedWall(const ZavFace* along, const EditFaults& faults) const;
  void AppendRibbonsWithoutSide(EditFaults& faults) const;
  Faces ImagesIn(ZavPersistentBody& body, const Faces& faces, ZavPersistentBody& from) const;

  ZavRiloShapeSingleModifyFaceImpl& _Op;
  ZavPersistentBody& _Input;
  const ZavLiveBody* _Live;  // null for a body without features
  Expectation _Expected;
  Faces _Meant;  // what the edit changes on purpose
};
