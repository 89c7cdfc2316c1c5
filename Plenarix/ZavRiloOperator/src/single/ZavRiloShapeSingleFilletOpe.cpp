/*
 * Offers the fillet operator to callers and hands their calls to the implementation. Without one,
 * the methods that return an HRESULT give E_FAIL and the others do nothing. The edges to modify
 * are given at creation, while ribbons, orders and modes follow through the setters, and the
 * loader takes that same way to rebuild an operator from a record.
 */
#include "ZavRiloShapeSingleFilletOpe.h"

#include "OperatorIdentifiers.h"
#include "TraceNumbers.h"
#include "ZavGeoFactory.h"
#include "ZavOperatorInputs.h"

using Front = ZavRiloShapeSingleFilletOpe;
using Impl = ZavRiloShapeSingleFilletImpl;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeSingleFillet;
}

HRESULT Front::AppendRibbon(ZavDynFilletRibbon* ribbon, ZavRiloShapeExtTopOperator* owner) {
  Impl* implementation = GetImpl();
  return implementation ? implementation->AppendRibbon(ribbon, owner) : E_FAIL;
}

HRESULT Front::SetMultiRibbonSafeMode(bool safe) {
  Impl* implementation = GetImpl();
  if (!implementation) return E_FAIL;
  implementation->SetMultiRibbonSafeMode(safe);
  return S_OK;
}

// Has to be set before ribbons are appended: AppendRibbon reads the mode to decide whether to
// propagate the edges, and a later change does not redo that.
void Front::SetRedoFeatureMode(bool redo) {
  if (Impl* implementation = GetImpl()) implementation->SetRedoFeatureMode(redo);
}

void Front::SetVertexRibbonOrderList(const ZavListPtrZavDynFilletVertexRibbonOrder& orders) {
  if (Impl* implementation = GetImpl()) implementation->SetVertexRibbonOrderList(orders);
}

// Without an implementation both lists stay as the caller passed them.
void Front::GetBoneToRibbonMatching(ZavListPtrZavBoneFillet& bones, ZavListPtrZavDynFilletRibbon& ribbons) const {
  if (const Impl* implementation = GetImpl()) implementation->GetBoneToRibbonMatching(bones, ribbons);
}

static constexpr int TraceNumber = TraceNumbers::Fillet;

std::unique_ptr<Front> ZavCreateRiloShapeSingleFilletOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                         ZavPersistentBody* body, const ZavListPtrZavEdge& edges,
                                                         ZavRiloInfra* infra) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body, infra, edges);
}

std::unique_ptr<Front> ZavCreateRiloShapeSingleFilletOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                         const ZavListPtrZavEdge& edges) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body, edges);
}

std::unique_ptr<Front> ZavLoadRiloShapeSingleFillet(ZavMathStream& stream, double scale) {
  return ZavLoadOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, auto& in) -> std::unique_ptr<Front> {
    // A null among the recorded edges ends the load before an operator is created.
    if (in.edges.Contains(nullptr)) return ZavHoxnull(), nullptr;
    auto front = ZavCreateRiloShapeSingleFilletOpe(recorded.factory, &recorded.data, recorded.GetBody(), in.edges);
    if (!front) return nullptr;
    // The orders are lent by in, which owns them and outlives this call.
    front->SetVertexRibbonOrderList(in.GetOrders());
    front->SetMultiRibbonSafeMode(in.safeMode);
    if (!in.ribbons.AppendTo(*front)) return ZavHoxnull(), nullptr;  // their edges are missing
    in.others.GiveTo(*front);
    return front;
  });
}
