#pragma once
#include "EditTry.h"
#include "JudgedEdit.h"

// What has gone in an edit: whether the edited faces have swept over it, have left it no room, or could not have
// reached it at all. `gone` are faces of the body before without an image.
class VanishedForms {
 public:
  using Faces = ZavListPtrZavFace;
  explicit VanishedForms(const JudgedEdit& edit) : _Edit(edit) {}

  // The faces behind the outline of one, also where a round or bevel lies between.
  static Faces GetSidesAround(const ZavFace* face, const ZavBody& body);
  // Whether a flat face is the side of a notch or groove that only a piece of the wall behind it parts from the open:
  // it may get past that. A pad or rib beside another one would vanish as a whole.
  static bool MayOpenGroove(ZavFace* face, const ZavBody& body);

  // --- What is wrong in any case ----------------------------------------------------------------------------------
  bool HaveWallsVanished(const Faces& gone) const;
  bool HaveRoundsOutlivedAWall() const;
  bool HaveRoundsMetOverAWall(const Faces& gone) const;
  bool HaveBevelsTakenOthers(const Faces& gone) const;
  bool AreFarOff(const Faces& gone) const;
  bool HaveRoundsFilled(const ZavFace* wall) const;
  bool AreBuriedBeside(const Faces& gone) const;
  bool IsBeyondReach(const Faces& gone) const;
  bool AreOutOfReach(const Faces& ribbons) const;

  // --- What had to go ---------------------------------------------------------------------------------------------
  Faces GetSwept(const Faces& gone) const;
  Faces GetPassedByRounds(const Faces& gone) const;
  struct AroundRounds;
  bool IsPassedStrip(ZavFace* strip, const ZavFace* moved, const JudgedEdit::FlatMove& move,
                     const AroundRounds& around) const;
  Faces GetUsedUpByRounds(const Faces& gone) const;
  Faces GetUsedUpByBevels(const Faces& gone) const;
  Faces GetSliversBesideRounds() const;
  Faces GetFeaturesWithoutRoom(const Faces& gone) const;
  void AppendRibbonsWithoutSide(EditFaults& faults) const;

 private:
  Faces GetBevelsBeside(const Faces& faces) const;
  bool LeadsOnAtCorner(ZavFace* face) const;
  bool IsBeyondPassedWall(const ZavFace* along, const EditFaults& faults) const;
  bool IsWholeFeature(const Faces& form) const;

  const JudgedEdit& _Edit;
};
