#pragma once
#include "ZavRecognizers.h"

class ZavPersistentBody;
class ZavRiloContextualFeatureFollower;

// Followers of ribbons that an edit rebuilt, for the agent that declares them on its result. They stay the
// infrastructure's.
class ZavRibbonFollowers {
 public:
  void Append(const ZavListPtr<ZavRiloContextualFeatureFollower>& followers, int numOperatorId = 0);  // 0: all of them
  // For each follower whose rebuilt faces have no meaning yet, or on the contrary have one: the feature that it
  // followed, and those faces' manifolds.
  struct Followed {
    ZavRiloContextualFeatureFollower* follower;
    ZavListPtrZavCellManifold own, firstSupports, secondSupports;
  };
  std::vector<Followed> Find(ZavCellManifoldsManager& manager, bool declared) const;

 private:
  ZavListPtr<ZavRiloContextualFeatureFollower> _Followers;
};

// Declares the fillets of a result: those that it finds there, and with the help of their followers those that an edit
// rebuilt in a shape that tells too little.
class ZavFilletManifoldCreatorInfraContext : public ZavFilletRecognizer {
 public:
  HRESULT CreateImageManifolds() override;
  std::unique_ptr<ZavDeclarativeManifoldAgent> Clone() const override { return CloneOf(*this); }
  ZavFilletManifoldCreatorInfraContext* GetAsFilletManifoldCreatorInfraContext() override { return this; }

  void AddFilletBoneFollowers(const ZavListPtr<ZavRiloContextualFeatureFollower>& followers, int numOperatorId = 0) {
    _Followers.Append(followers, numOperatorId);
  }

 private:
  ZavRibbonFollowers _Followers;
};
