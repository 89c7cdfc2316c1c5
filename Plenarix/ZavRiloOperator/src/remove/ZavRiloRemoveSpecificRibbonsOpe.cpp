/*
 * Defines the operators that remove fillets and chamfers: their default identifiers and the
 * functions that create them. Both creation functions hand their arguments to one template,
 * ZavCreateRiloRemoveSpecificOpe, and differ in the operator class, the implementation class and
 * the trace number they give it. The operator later reaches its implementation through GetRemover,
 * for instance to list the propagated faces.
 */
#include "ZavRiloRemoveSpecificRibbonsOpe.h"

#include "OperatorIdentifiers.h"
#include "TraceNumbers.h"
#include "ZavRiloRemoveChamfer.h"
#include "ZavRiloRemoveFillet.h"

// The unique_ptr is moved on to the base class, so the caller gives up the implementation here.
ZavRiloRemoveSpecificRibbonsOpe::ZavRiloRemoveSpecificRibbonsOpe(
    ZavGeoFactory* factory, const ZavTopData& data, std::unique_ptr<ZavRiloRemoveSpecificRibbons> implementation)
    : ZavRiloRemoveSpecificFeatureOpe(factory, data, std::move(implementation)) {}

// With a remover the caller's list is replaced, not extended; without one it keeps what it held.
void ZavRiloRemoveSpecificRibbonsOpe::OLDMETHODGetListOfPropagatedFacesToRemove(ZavListPtrZavFace& faces) const {
  if (ZavRiloRemoveSpecificFeature* remover = GetRemover())
    faces = remover->CastToZavRiloRemoveSpecificRibbons()->GetPropagatedFacesToRemove();
}

// The address is that of an object in OperatorIdentifiers, so the caller must not delete it.
const ZavString* ZavRiloRemoveFilletOpe::GetDefaultOperatorId() {
  return &OperatorIdentifiers::ZavRiloRemoveFillet;
}
const ZavString* ZavRiloRemoveChamferOpe::GetDefaultOperatorId() {
  return &OperatorIdentifiers::ZavRiloRemoveChamfer;
}

std::unique_ptr<ZavRiloRemoveFilletOpe> ZavCreateRiloRemoveFilletOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                     ZavPersistentBody* body,
                                                                     const ZavListPtrZavDeclarativeManifold& fillets,
                                                                     ZavRiloInfra* infra, int numOperatorId) {
  constexpr int TraceNumber = TraceNumbers::RemoveFillet;
  // The first template argument is also the returned type, so it has to change together with the
  // signature.
  return ZavCreateRiloRemoveSpecificOpe<ZavRiloRemoveFilletOpe, ZavRiloRemoveFillet>(TraceNumber, factory, data, body,
                                                                                     fillets, infra, numOperatorId);
}

std::unique_ptr<ZavRiloRemoveChamferOpe> ZavCreateRiloRemoveChamferOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                                       ZavPersistentBody* body,
                                                                       const ZavListPtrZavDeclarativeManifold& chamfers,
                                                                       ZavRiloInfra* infra, int numOperatorId) {
  constexpr int TraceNumber = TraceNumbers::RemoveChamfer;
  return ZavCreateRiloRemoveSpecificOpe<ZavRiloRemoveChamferOpe, ZavRiloRemoveChamfer>(TraceNumber, factory, data, body,
                                                                                       chamfers, infra, numOperatorId);
}
