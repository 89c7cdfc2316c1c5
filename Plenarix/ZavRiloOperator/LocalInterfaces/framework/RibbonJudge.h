#pragma once
#include "ChangeReport.h"
#include "EditTry.h"

class ZavLiveBody;
class ZavRiloShapeSingleModifyFaceImpl;
struct Expectation;

// A round or bevel with the faces that it runs along, before an edit and after it.
struct RibbonChange {
  using Faces = ZavListPtrZavFace;
  RibbonChange(ZavDeclarativeManifold& feature, const ChangeReport& change);
  // Whether it has gone with the ground around a hole or stud, which has a mouth or foot on other ground now.
  bool HasLostItsGround(const ChangeReport& change) const;
  // Whether it ran along the floor of a low step that is erased: what was above that has come down to its other side,
  // and the rim goes on there.
  bool IsRimOfAStep(const Faces& erased, const ChangeReport& change) const;
  ZavDeclarativeManifold& feature;
  Faces own, now, sides[2], sidesNow[2], along;  // `along` are both sides
};

// What a hole or stud stands on now in place of flat ground: a step has passed it, or gone back from it. `foot`: what
// is between its walls and the ground, if anything.
ZavListPtrZavFace ZavFindOtherGround(const ZavListPtrZavFace& standing, const ZavListPtrZavFace& ground,
                                     const ChangeReport& change, const ZavListPtrZavFace& foot = {});

// Compares the rounds and bevels of a domain, which an edit was to keep, with what became of them.
class RibbonJudge {
 public:
  using Faces = ZavListPtrZavFace;
  using Ribbon = RibbonChange;
  // `meant`: the faces of the input that the edit changes on purpose.
  RibbonJudge(ZavRiloShapeSingleModifyFaceImpl& op, const Expectation& expected, const Faces& meant,
              const ChangeReport& change);

  void Compare(const Ribbon& ribbon, EditFaults& faults) const;
  void CompareResized(const Ribbon& ribbon, EditFaults& faults) const;  // one that gets another size on purpose
  // Flat sides of which a bevel has left nothing. It is but a slope then, and nothing tells of them any more.
  Faces GetSidesUsedUp(const Ribbon& bevel) const;
  bool HangsOver(const Ribbon& ribbon) const;
  bool FillsACorner(const Ribbon& ribbon) const { return ConvexityOf(ribbon) == -1; }
  // The radius that it had, or that the edit asks for.
  bool HasItsSize(const Ribbon& ribbon) const;
  // Whether rounds that a corner led into each other meet at a sharp edge now that it is gone.
  bool IsCreaseWithout(ZavFace* corner) const;
  // Whether a patch stays behind while a round that it led on moves: they meet at a sharp edge now.
  bool HasLostTouch(ZavFace* patch) const;
  static bool IsSharp(const ZavEdge* edge, const ZavBody* body);
  static bool IsFreeForm(const ZavFace* face);
  static bool AreConical(const Faces& faces);
  // Whether some of these faces meet at a sharp edge.
  static bool IsEdgeThere(const Faces& one, const Faces& other, const ZavBody* body);
  // Whether the material lies on the other side of a face now.
  static bool IsTurnedOver(const ZavFace& face, const ZavBody& before, const ZavFace& now, const ZavBody& after);

 private:
  short ConvexityOf(const Ribbon& ribbon) const;  // of its edge
  bool HasTurnedOver(const Ribbon& ribbon) const;
  bool HasLostAPiece(const Ribbon& ribbon) const;
  bool IsCarriedAlong(const Ribbon& ribbon) const;
  bool HasLeftAPieceBehind(const Ribbon& ribbon) const;
  bool RanIntoAnErasedOne(const Ribbon& ribbon) const;
  bool HasPassedAll(const Faces& tops, const Faces& walls) const;
  bool IsCutByTheNextWall(const Ribbon& ribbon) const;
  bool HasGivenWayToAnother(const Ribbon& ribbon) const;
  Faces GetCutShort(const Ribbon& ribbon) const;
  Faces GetBacksBeside(const Ribbon& ribbon, const Faces& faces, const ZavBody& body) const;
  Faces GetUndercutWalls(const Ribbon& ribbon) const;
  bool HasGoneElsewhere(const Ribbon& round) const;
  bool OutlivesASide(const Ribbon& ribbon) const;
  bool OutlivesAMovedSide(const Ribbon& ribbon) const;
  double ScaleOf(const Ribbon& ribbon) const;
  bool HasItsWidths(const Ribbon& ribbon) const;
  bool HasLeftItsCorner(const Ribbon& bevel) const;
  bool HasOtherWidths(const Ribbon& bevel) const;
  bool HasLeftItsSides(const Ribbon& fillet) const;
  bool RunsAroundItsEnd(const Ribbon& fillet) const;
  bool ReachesNow(const Ribbon& ribbon, ZavFace* side, const ZavEdge* edge) const;
  bool MeetsFloorWithin(const Ribbon& ribbon, ZavFace* side, ZavFace* end) const;
  bool IsPartlyLost(const Ribbon& ribbon) const;
  bool IsStretched(const Faces& own) const;
  ZavListPtrZavEdge MeetOutside(const Faces& one, const Faces& other) const;

  ZavRiloShapeSingleModifyFaceImpl& _Op;
  const Expectation& _Expected;
  const Faces& _Meant;
  const ChangeReport& _Change;
  const ZavBody &_Before, &_After;
  const ZavLiveBody* _Live;
};
