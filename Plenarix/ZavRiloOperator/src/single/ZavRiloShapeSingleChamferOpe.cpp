/*
 * Passes calls on to the chamfer implementation behind it and creates the pair for a persistent
 * body and its edges. Without an implementation AppendRibbon gives E_FAIL and the other calls do
 * nothing.
 */
#include "ZavRiloShapeSingleChamferOpe.h"

#include "OperatorIdentifiers.h"

using Front = ZavRiloShapeSingleChamferOpe;
using Impl = ZavRiloShapeSingleChamferImpl;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeSingleChamfer;
}

HRESULT Front::AppendRibbon(ZavDynChamferRibbon* ribbon, ZavRiloShapeExtTopOperator* owner) {
  Impl* implementation = GetImpl();
  return implementation ? implementation->AppendRibbon(ribbon, owner) : E_FAIL;
}

// This can only switch the mode on; there is no argument to turn it off again.
void Front::SetApproxChamferMode() {
  if (Impl* implementation = GetImpl()) implementation->SetApproxChamferMode(true);
}

void Front::SetRedoFeatureMode() {
  if (Impl* implementation = GetImpl()) implementation->SetRedoFeatureMode(true);
}

void Front::GetBoneToRibbonMatching(ZavListPtrZavBoneChamfer& bones, ZavListPtrZavDynChamferRibbon& ribbons) const {
  // Without an implementation both lists stay as the caller passed them.
  if (const Impl* implementation = GetImpl()) implementation->GetBoneToRibbonMatching(bones, ribbons);
}

std::unique_ptr<Front> ZavCreateRiloShapeSingleChamferOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                          ZavPersistentBody* body, const ZavListPtrZavEdge& edges,
                                                          ZavRiloInfra* infra) {
  return ZavCreateRiloShape<Front, Impl>(33, factory, data, body, infra, edges);
}
