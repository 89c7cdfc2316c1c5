#pragma once
#include "ZavRiloRedoSpecificRibbons.h"

// Puts fillets back, with the radii that they had or that the edit asks for. A radius that varies is carried over to
// the places that the old ones became.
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
};
