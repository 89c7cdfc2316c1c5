/*
 * Gives the removal of drafts an operator class with its own metaclass and identifier, on top of
 * the constructors and behaviour inherited from the base.
 */
#pragma once
#include "ZavRiloRemoveSpecificFeatureOpe.h"

// Front of the remover of drafts.
class ZavRiloRemoveDraftOpe : public ZavRiloRemoveSpecificFeatureOpe {
 public:
  using ZavRiloRemoveSpecificFeatureOpe::ZavRiloRemoveSpecificFeatureOpe;
  static ZavHoxVirtualMetaClass& StaticMetaClass();
  ZavHoxVirtualMetaClass& GetMetaClass() const override { return StaticMetaClass(); }
  static const ZavString* GetDefaultOperatorId();
  // Forwards to the static function, so that the identifier read through a base reference and the
  // one asked for without an instance cannot drift apart.
  const ZavString* GetKindIdentifier() const override { return GetDefaultOperatorId(); }
};

// Null when something is missing.
std::unique_ptr<ZavRiloRemoveDraftOpe> ZavCreateRiloRemoveDraftOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                   ZavPersistentBody* body,
                                                                   const ZavListPtrZavDeclarativeManifold& drafts,
                                                                   ZavRiloInfra* infra, int numOperatorId);
