#pragma once
#include "ZavCellManifoldGroup.h"
#include "ZavRiloRemoveSpecificFeature.h"

// Takes groups of faces off a body, with what only these hold: the floor of a pocket, the top of a boss. Derived
// classes say what has to be remembered so that the groups can return; where nothing is, they go for good.
class ZavRiloRemoveGroup : public ZavRiloRemoveSpecificFeature {
 public:
  using Groups = ZavListPtrZavCellManifoldGroup;
  ZavRiloRemoveGroup(const ZavTopData& data, ZavPersistentBody* body, const Groups& groups, ZavRiloInfra& infra,
                     int numOperatorId)
      : ZavRiloRemoveSpecificFeature(data, body, infra, numOperatorId), _Groups(groups) {}
  ZavRiloRemoveGroup* CastToZavRiloRemoveGroup() override { return this; }
  int RunPersistentOperator() override;

  static ZavListPtrZavFace GetFacesOfGroups(const ZavLiveBody& live, const Groups& groups);

 protected:
  const Groups& GetGroups() const { return _Groups; }
  virtual void CreateFeatureFollowers() {}
  // Further manifolds that go with the groups.
  virtual void ComputeAdditionalCellsToRemove(ZavListPtrZavCellManifold&) const {}

 private:
  ZavPersistentBody* CreateEmptyBody();

  Groups _Groups;
};

// Logos: lettering and the like.
class ZavRiloRemoveLogo : public ZavRiloRemoveGroup {
 public:
  using ZavRiloRemoveGroup::ZavRiloRemoveGroup;
};

// Holes, pockets, pads and slots. What one of them shares with an extrusion that stays, stays too.
class ZavRiloRemoveExtrusion : public ZavRiloRemoveGroup {
 public:
  using ZavRiloRemoveGroup::ZavRiloRemoveGroup;

 protected:
  void ComputeAdditionalCellsToRemove(ZavListPtrZavCellManifold& manifolds) const override;
};

// Patterns return instance by instance.
class ZavRiloRemovePattern : public ZavRiloRemoveGroup {
 public:
  using ZavRiloRemoveGroup::ZavRiloRemoveGroup;
  ZavRiloRemovePattern* CastToZavRiloRemovePattern() override { return this; }

 protected:
  void CreateFeatureFollowers() override;
};

// Stamps: a top with its leaning walls and the rounds between.
class ZavRiloRemoveAdvancedStamp : public ZavRiloRemoveGroup {
 public:
  using ZavRiloRemoveGroup::ZavRiloRemoveGroup;

 protected:
  void CreateFeatureFollowers() override;
};
