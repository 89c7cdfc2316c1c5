#pragma once
#include <vector>

#include "ZavManifoldForceTypeData.h"
#include "ZavTopOperator.h"

// Kinds of features that come off in passes of their own.
enum class ZavRiloFeatureKind { None, Chamfer, Fillet, Draft, Hole, Logo, AdvancedStamp, Pattern, Extrusion };

using ZavManifoldForceTypes = std::vector<ZavManifoldForceTypeData>;

// What a feature or a group of features is to be taken off as.
ZavRiloFeatureKind ZavRiloGetFeatureKind(ZavManifold* feature, const ZavManifoldForceTypes& forced = {});

// Chooses what comes off next: all features of the kind that was built last of those there are. Logos count as built
// last of all, but in models from before that was so they come after the holes. Gives no body.
class ZavRiloInterFeatureOrderOpe : public ZavTopOperator {
 public:
  ZavRiloInterFeatureOrderOpe(ZavGeoFactory* factory, const ZavTopData& data, const ZavListPtrZavManifold& features,
                              const ZavManifoldForceTypes& forced);
  const ZavListPtrZavManifold& GetNextFeatures() const;  // empty when none is left that an edit takes off
  bool GivesBodyAsResult() const override { return false; }
};

// The same in one call. E_FAIL, and nothing chosen, without configuration, factory or body, and for a null feature.
HRESULT ZavRiloComputeInterFeatureOrder(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration, ZavBody* body,
                                        const ZavListPtrZavManifold& features, ZavListPtrZavManifold& next,
                                        const ZavManifoldForceTypes& forced = {});
