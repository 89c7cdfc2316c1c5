/*
 * Ties the draft remover into the shared removal machinery. It gives the operator a metaclass
 * whose parent is that of ZavRiloShapeOperator and a default identifier, and builds instances
 * through a template that takes both the operator type and ZavRiloRemoveDraft.
 */
#include "ZavRiloRemoveDraftOpe.h"

#include "OperatorIdentifiers.h"
#include "TraceNumbers.h"
#include "ZavRiloRemoveDraft.h"

ZavHoxVirtualMetaClass& ZavRiloRemoveDraftOpe::StaticMetaClass() {
  // Built on the first call, so it does not depend on the order of static initialisation.
  static ZavHoxVirtualMetaClass metaClass("ZavRiloRemoveDraftOpe", &ZavRiloShapeOperator::StaticMetaClass());
  return metaClass;
}

const ZavString* ZavRiloRemoveDraftOpe::GetDefaultOperatorId() {
  return &OperatorIdentifiers::ZavRiloRemoveDraft;
}

// CreateSpecificRemover calls this through a generic creator, so the parameter order has to match
// its siblings.
std::unique_ptr<ZavRiloRemoveDraftOpe> ZavCreateRiloRemoveDraftOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                   ZavPersistentBody* body,
                                                                   const ZavListPtrZavDeclarativeManifold& drafts,
                                                                   ZavRiloInfra* infra, int numOperatorId) {
  constexpr int TraceNumber = TraceNumbers::RemoveDraft;
  return ZavCreateRiloRemoveSpecificOpe<ZavRiloRemoveDraftOpe, ZavRiloRemoveDraft>(TraceNumber, factory, data, body,
                                                                                   drafts, infra, numOperatorId);
}
