#pragma once
#include <optional>

#include "ZavDynEdgeFilletRibbon.h"
#include "ZavRiloRedoSpecificRibbons.h"

// Puts fillets back, with the radii that they had or that the edit asks for. A radius that varies is carried over to
// the places that the old ones became. Fillets of different radii that find themselves on one smooth chain become one
// whose radius changes from one to the other, and a warning names its edges.
class ZavRiloRedoFillet : public ZavRiloRedoSpecificRibbons {
 public:
  using ZavRiloRedoSpecificRibbons::ZavRiloRedoSpecificRibbons;
  ZavRiloRedoFillet* GetAsRedoFillet() override { return this; }

 protected:
  // Chain by chain, each edge for one fillet alone. When the edit has made one edge out of several, the smaller fillet
  // gets it, and a warning names the edge.
  void OrderEdgesToFillet(ZavPersistentBody& body, const RibbonPlaces& places, RibbonPlaces& ordered) override;
  ZavPersistentBody* CreateSpecificRibbon(const RibbonPlaces& ordered, ZavPersistentBody& body,
                                          ZavHoxJournalList& journal) override;
  bool HaveSameTargetValues(const ZavDeclarativeManifold* one, const ZavDeclarativeManifold* other) const override;
  void GetJointsOfResultJoint(const ZavDeclarativeManifold& feature, Joints& joints) const override;
  void GetCommonJointsOfManifolds(const ZavListPtrZavDeclarativeManifold& features, Joints& joints) const override;

 private:
  double GetTargetRadius(const ZavBoneFillet* bone) const;
  void SetTypes(const ZavBoneFillet& bone, ZavDynEdgeFilletRibbon& ribbon) const;
  ZavDynEdgeFilletRibbon::Propagation GetPropagation(const ZavRiloBoneFollower& follower) const;
  ZavDynEdgeFilletRibbon CreateNewRibbon(const RibbonPlace& place, ZavPersistentBody& body) const;
  bool RunIntoEachOther(const RibbonPlace& one, const RibbonPlace& other, ZavPersistentBody& body) const;
  std::optional<ZavDynEdgeFilletRibbon> MergeFollowers(const RibbonPlaces& group, ZavPersistentBody& body) const;
  std::vector<ZavDynEdgeFilletRibbon> CreateRibbons(const RibbonPlaces& ordered, ZavPersistentBody& body) const;
};
