#pragma once
#include "ZavRiloRemoveGroup.h"
#include "ZavRiloRemoveSpecificFeatureOpe.h"

// Front of the removers of groups. Null when something is missing.
inline std::unique_ptr<ZavRiloRemoveSpecificFeatureOpe> ZavCreateRiloRemovePatternOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavPersistentBody* body,
    const ZavListPtrZavCellManifoldGroup& patterns, ZavRiloInfra* infra, int numOperatorId) {
  constexpr int TraceNumber = 14;
  return ZavCreateRiloRemoveSpecificOpe<ZavRiloRemoveSpecificFeatureOpe, ZavRiloRemoveGroup>(
      TraceNumber, factory, data, body, patterns, infra, numOperatorId);
}
inline std::unique_ptr<ZavRiloRemoveSpecificFeatureOpe> ZavCreateRiloRemoveLogoOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavPersistentBody* body,
    const ZavListPtrZavCellManifoldGroup& logos, ZavRiloInfra* infra, int numOperatorId) {
  constexpr int TraceNumber = 68;
  return ZavCreateRiloRemoveSpecificOpe<ZavRiloRemoveSpecificFeatureOpe, ZavRiloRemoveGroup>(
      TraceNumber, factory, data, body, logos, infra, numOperatorId);
}
