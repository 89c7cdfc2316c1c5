#pragma once
#include "ZavDynChamferRibbon.h"
#include "ZavRiloRedoSpecificRibbons.h"

// Puts chamfers back, with the values that they had or that the edit asks for, each measured on its old side.
class ZavRiloRedoChamfer : public ZavRiloRedoSpecificRibbons {
 public:
  using ZavRiloRedoSpecificRibbons::ZavRiloRedoSpecificRibbons;
  ZavRiloRedoChamfer* GetAsRedoChamfer() override { return this; }

 protected:
  // Edge by edge: one that has lost its sides leaves the others alone.
  void OrderEdgesToFillet(ZavPersistentBody& body, const RibbonPlaces& places, RibbonPlaces& ordered) override;
  ZavPersistentBody* CreateSpecificRibbon(const RibbonPlaces& ordered, ZavPersistentBody& body,
                                          ZavHoxJournalList& journal) override;
  bool HaveSameTargetValues(const ZavDeclarativeManifold* one, const ZavDeclarativeManifold* other) const override;

 private:
  struct Target {
    double first = 0, second = 0;
    int type = 0;
    bool swapped = false;
  };
  Target GetTarget(const ZavBoneChamfer* bone) const;
  std::vector<ZavDynChamferRibbon> CreateRibbons(const RibbonPlaces& ordered, ZavPersistentBody& body,
                                                 bool& approximate) const;
};
