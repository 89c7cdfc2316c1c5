/*
 * Generates one inline creator for each kind of group remover. Each forwards its arguments to
 * ZavCreateRiloRemoveSpecificOpe, and all return the same general front class, as these kinds add
 * no options of their own.
 */
#pragma once
#include "ZavRiloRemoveGroup.h"
#include "ZavRiloRemoveSpecificFeatureOpe.h"

// Fronts of the removers of groups. Null when something is missing.
#define ZAV_GROUP_REMOVER(Kind, traceNumber)                                                     \
  inline std::unique_ptr<ZavRiloRemoveSpecificFeatureOpe> ZavCreateRiloRemove##Kind##Ope(        \
      ZavGeoFactory* factory, const ZavTopData* data, ZavPersistentBody* body,                   \
      const ZavListPtrZavCellManifoldGroup& groups, ZavRiloInfra* infra, int numOperatorId) {    \
    return ZavCreateRiloRemoveSpecificOpe<ZavRiloRemoveSpecificFeatureOpe, ZavRiloRemove##Kind>( \
        traceNumber, factory, data, body, groups, infra, numOperatorId);                         \
  }
// The number is passed on to the trace calls around the construction.
ZAV_GROUP_REMOVER(Pattern, 14)
ZAV_GROUP_REMOVER(Extrusion, 67)
ZAV_GROUP_REMOVER(Logo, 68)
ZAV_GROUP_REMOVER(AdvancedStamp, 69)
#undef ZAV_GROUP_REMOVER
