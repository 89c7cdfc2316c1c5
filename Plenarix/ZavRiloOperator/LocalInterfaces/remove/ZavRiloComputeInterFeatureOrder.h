#pragma once
#include <vector>

#include "ZavManifoldForceTypeData.h"

// Kinds of features that come off in passes of their own.
enum class ZavRiloFeatureKind { None, Chamfer, Fillet, Draft, Hole, Logo, AdvancedStamp, Pattern, Extrusion };

using ZavManifoldForceTypes = std::vector<ZavManifoldForceTypeData>;

// What a feature or a group of features is to be taken off as.
ZavRiloFeatureKind ZavRiloGetFeatureKind(ZavManifold* feature, const ZavManifoldForceTypes& forced = {});

// Chooses what comes off next: all features of the kind that was built last of those there are. None when no feature is
// left that an edit takes off.
ZavRiloFeatureKind ZavRiloComputeInterFeatureOrder(const ZavListPtrZavManifold& features,
                                                   const ZavManifoldForceTypes& forced, ZavListPtrZavManifold& next);
