#pragma once
#include "JudgedEdit.h"

// What went along with the faces that an edit changes, or should have: which of it had to follow, and which was carried
// away for no reason.
class CarriedFaces {
 public:
  using Faces = ZavListPtrZavFace;
  explicit CarriedFaces(const JudgedEdit& edit) : _Edit(edit) {}

  Faces GetFacesWithRibbons() const;
  Faces GetFollowing(const Faces& displaced) const;
  Faces GetLostFacets(const Faces& gone) const;
  Faces GetEnclosed(const Faces& displaced) const;
  Faces GetAstray(const Faces& displaced, const Faces& following) const;
  Faces GetLeftBehind() const;
  Faces FindAltered(const Faces& ribbons, const Faces& edited) const;
  bool TurnsBack(ZavFace* face, const Faces& now) const;

 private:
  Faces GetBesideCarried(const Faces& ribbons, const Faces& edited) const;
  Faces GetNearAfterwards(const Faces& nearBefore) const;

  const JudgedEdit& _Edit;
};
