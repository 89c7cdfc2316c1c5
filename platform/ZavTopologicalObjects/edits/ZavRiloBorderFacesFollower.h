#pragma once
#include "ZavRiloContextualFeatureFollower.h"

// Follows faces that were added around a skin for the time of an edit.
class ZavRiloBorderFacesFollower : public ZavRiloContextualFeatureFollower {
 public:
  // `other` is what was cut off meanwhile and is joined again afterwards; may be null.
  ZavRiloBorderFacesFollower(ZavPersistentCellInfra* infra, ZavPersistentBody* body,
                             const ZavListPtrZavPersistentFace& borderFaces, ZavPersistentBody* other,
                             int numOperatorId)
      : ZavRiloContextualFeatureFollower(body, infra), _BorderFaces(borderFaces), _Other(other) {
    SetNumOperatorIdForFollowers(numOperatorId);
  }

  void GetBorderPersistentFaceList(ZavListPtrZavPersistentFace& faces) const { faces = _BorderFaces; }
  ZavPersistentBody* GetOtherPersistentBody() const { return _Other; }

 private:
  ZavListPtrZavPersistentFace _BorderFaces;
  ZavPersistentBody* _Other;
};
