#pragma once
#include "ChangeReport.h"
#include "EditTry.h"

class ZavLiveBody;
class ZavRiloShapeSingleModifyFaceImpl;
struct Expectation;

// Compares the rounds and bevels of a domain, which an edit was to keep, with what became of them.
class RibbonJudge {
 public:
  using Faces = ZavListPtrZavFace;
  // `meant`: the faces of the input that the edit changes on purpose.
  RibbonJudge(ZavRiloShapeSingleModifyFaceImpl& op, const Expectation& expected, const Faces& meant,
              const ChangeReport& change);

  void Compare(ZavDeclarativeManifold& ribbon, EditFaults& faults) const;
  // The radius that it had, or that the edit asks for.
  bool HasItsSize(ZavDeclarativeManifold& ribbon) const;
  // Whether rounds that a corner led into each other meet at a sharp edge now that it is gone.
  bool IsCreaseWithout(ZavFace* corner) const;
  static bool IsSharp(const ZavEdge* edge, const ZavBody* body);
  static bool IsFreeForm(const ZavFace* face);
  // Whether some of these faces meet at a sharp edge.
  static bool IsEdgeThere(const Faces& one, const Faces& other, const ZavBody* body);

 private:
  bool HasTurnedOver(ZavDeclarativeManifold& ribbon, const Faces& first, const Faces& second) const;
  bool HasLostAPiece(const Faces& own, const Faces& sides) const;
  bool OutlivesASide(ZavDeclarativeManifold& ribbon) const;
  bool OutlivesAMovedSide(const Faces& own, const Faces& sides) const;
  bool HasItsWidths(ZavDeclarativeManifold& ribbon, const Faces& now) const;
  bool HasLeftItsCorner(const Faces& own, const Faces (&sides)[2]) const;
  bool HasLeftItsSides(ZavDeclarativeManifold& fillet, const Faces& own) const;
  bool IsPartlyLost(ZavDeclarativeManifold& ribbon, const Faces& own) const;
  bool IsStretched(ZavDeclarativeManifold& ribbon) const;
  ZavListPtrZavEdge MeetOutside(const Faces& one, const Faces& other) const;

  ZavRiloShapeSingleModifyFaceImpl& _Op;
  const Expectation& _Expected;
  const Faces& _Meant;
  const ChangeReport& _Change;
  const ZavBody &_Before, &_After;
  const ZavLiveBody* _Live;
};
