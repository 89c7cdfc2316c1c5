/*
 * Adds to the common follower the draft itself and two lists of persistent faces, all set at
 * construction and only read afterwards.
 */
#pragma once
#include "ZavRiloContextualFeatureFollower.h"

// Follows one draft.
class ZavRiloDraftFollower : public ZavRiloContextualFeatureFollower {
 public:
  // With the defaults both lists are empty and the body without the feature is null; that body can
  // still be set later through the base class.
  ZavRiloDraftFollower(ZavDraftManifold* draft, ZavPersistentBody* withFeature, ZavPersistentCellInfra* infra,
                       const ZavListPtrZavPersistentFace& draftedFaces = {},
                       const ZavListPtrZavPersistentFace& neutralFaces = {},
                       ZavPersistentBody* withoutFeature = nullptr)
      : ZavRiloContextualFeatureFollower(withFeature, infra, withoutFeature),
        _Draft(draft),
        _Drafted(draftedFaces),
        _Neutral(neutralFaces) {}

  ZavRiloDraftFollower* GetAsDraftFollower() override { return this; }
  ZavDraftManifold* GetDraftManifold() const { return _Draft; }
  // Empty where the draft's own faces count.
  const ZavListPtrZavPersistentFace& GetDraftedPFaces() const { return _Drafted; }
  const ZavListPtrZavPersistentFace& GetNeutralPFaces() const { return _Neutral; }

 private:
  // Not deleted here, so it must live as long as it is asked for.
  ZavDraftManifold* _Draft;
  ZavListPtrZavPersistentFace _Drafted, _Neutral;
};
