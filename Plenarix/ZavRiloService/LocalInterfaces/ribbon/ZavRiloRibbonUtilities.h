#pragma once
#include "ZavDynChamferRibbon.h"
#include "ZavDynEdgeFilletRibbon.h"

// Compares and updates the fillets and chamfers that an edit wishes for. Missing ribbons are like nothing; only
// UpdateRibbon throws.
class ZavRiloRibbonUtilities {
 public:
  // The same fillet on some of its edges, with the radii that are given there; null when the radius varies and none is.
  static std::unique_ptr<ZavDynEdgeFilletRibbon> GetPiece(const ZavDynEdgeFilletRibbon& ribbon,
                                                          const ZavListPtrZavEdge& edges);
  static bool AllRadiiNull(const ZavDynEdgeFilletRibbon* ribbon, const ZavGeoFactory& factory);

  // Whether a fillet covers all the edges, or a chamfer has just these.
  static bool AreRibbonsInputs(const ZavDynFilletRibbon* ribbon, const ZavListPtrZavEdge& edges);
  // Whether two ribbons of one kind have the same edges, in whatever order.
  static bool AreRibbonsOnSameInputs(const ZavDynFilletRibbon* a, const ZavDynFilletRibbon* b);
  static bool EquivalentChamferRibbonInList(const ZavDynFilletRibbon* ribbon,
                                            const ZavListPtrZavDynChamferRibbon& ribbons);
  static ZavDynEdgeFilletRibbon* EquivalentEdgeFilletRibbonInList(const ZavDynFilletRibbon* ribbon,
                                                                  const ZavListPtrZavDynEdgeFilletRibbon& ribbons);

  static ZavLiveTypeChamfer ConvertZavDynChamferRibbonTypeByBoneChamferType(ZavDynTypeChamfer type);

  // A fillet takes over the radii and the section of another one and keeps its edges; a chamfer stays as it is. An
  // internal-data error, and nothing changed, when the two do not fit together.
  static void UpdateRibbon(ZavDynFilletRibbon* target, const ZavDynFilletRibbon* source);
};
