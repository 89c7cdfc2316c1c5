/*
 * Passes calls for ribbons and options from the fillet operator to the implementation behind it;
 * where there is none, they answer E_FAIL or do nothing. The matching of bones to ribbons is read
 * from the last run instead. Two creation functions serve a plain and a persistent body. Loading
 * creates the operator, appends the recorded ribbons and sets the options last, and an update of
 * an existing operator keeps that order.
 */
#include "ZavRiloShapeFilletOpe.h"

#include "TraceNumbers.h"
#include "ZavGeoFactory.h"
#include "ZavHoxReplay.h"
#include "ZavHoxXJWScaleManager.h"
#include "ZavMathStream.h"
#include "ZavRiloShapeFilletImpl.h"
#include "ZavRiloShapeMultiFrame.h"
#include "ZavRiloShapeSingleFilletOpe.h"

using Front = ZavRiloShapeFilletOpe;
using Impl = ZavRiloShapeFilletImpl;

const ZavString& Front::GetDefaultOperatorId() {
  return OperatorIdentifiers::RiloShapeFillet;
}

HRESULT Front::AppendRibbon(ZavDynFilletRibbon* ribbon, ZavRiloShapeExtTopOperator* owner) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  return implementation ? implementation->AppendRibbon(ribbon, owner) : E_FAIL;
}

HRESULT Front::UpdateRibbon(ZavDynFilletRibbon* ribbon) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  return implementation ? implementation->UpdateRibbon(ribbon) : E_FAIL;
}

HRESULT Front::SetMultiRibbonSafeMode(bool safe) {
  Impl* implementation = ZavImplementationOf<Impl>(*this);
  if (!implementation) return E_FAIL;
  implementation->SetMultiRibbonSafeMode(safe);
  return S_OK;
}

void Front::SetVertexRibbonOrderList(const ZavListPtrZavDynFilletVertexRibbonOrder& orders) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->SetVertexRibbonOrderList(orders);
}

void Front::SetRedoFeatureMode(bool redo) {
  if (Impl* implementation = ZavImplementationOf<Impl>(*this)) implementation->SetRedoFeatureMode(redo);
}

// Fails with E_FAIL as long as there is no last run to read from; both lists then stay as the
// caller passed them.
HRESULT Front::GetBoneToRibbonMatching(ZavListPtrZavBoneFillet& bones, ZavListPtrZavDynFilletRibbon& ribbons) const {
  const Impl* run = ZavLastRunOf<Impl>(*this);
  if (!run) return E_FAIL;
  const HRESULT status = run->GetBoneToRibbonMatching(&ZavRiloShapeOperator::CastToSingleFilletOpe, bones, ribbons);
  // Works on the list that the run has just filled, so it has to come second. The status returned
  // is still that of the matching.
  ZavImplementationOf<Impl>(*this)->NameGivenOnes(*run, &ZavfynRibbonContext::GetFilletRibbons, ribbons);
  return status;
}

static constexpr int TraceNumber = TraceNumbers::Fillet;

std::unique_ptr<Front> ZavCreateRiloShapeFilletOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                   const ZavListPtrZavEdge& edges) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body, edges);
}

std::unique_ptr<Front> ZavCreateRiloShapeFilletOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                   ZavPersistentBody* body, ZavRiloInfra& infra) {
  return ZavCreateRiloShape<Front, Impl>(TraceNumber, factory, data, body, &infra);
}

// Gives the operator what a record tells, ribbon by ribbon.
static void Set(Front& front, Impl::Inputs& inputs) {
  // Both callers have handed over the ribbons by now; what is set here holds for the operator as a
  // whole.
  front.SetMultiRibbonSafeMode(inputs.safeMode);
  front.SetVertexRibbonOrderList(inputs.GetOrders());
  front.SetRedoFeatureMode(inputs.redoFeatureMode);
  inputs.others.GiveTo(front);
}

std::unique_ptr<Front> ZavLoadRiloShapeFillet(ZavMathStream& stream, double scale) {
  // The return type is spelled out because nullptr and front differ in type, so that none could be
  // deduced.
  return ZavLoadOperator<Front, Impl::Inputs>(stream, scale, [](auto& recorded, auto& in) -> std::unique_ptr<Front> {
    auto front = ZavCreateRiloShapeFilletOpe(recorded.factory, &recorded.data, recorded.GetBody());
    if (!front) return nullptr;
    // The comma runs ZavHoxnull for its effect only: the result is null, and the operator begun
    // here is destroyed with front.
    if (!in.ribbons.AppendTo(*front)) return ZavHoxnull(), nullptr;  // their edges are missing
    Set(*front, in);
    return front;
  });
}

bool Front::CreateOrUpdate(ZavMathStream& stream) {
  return ZavUpdateOperator<Impl::Inputs>(stream, *this, [&](Impl::Inputs& inputs) {
    // Ribbons are handed over by move, so the list must not be read again after this loop. The
    // first answer other than S_OK ends the update with false, before the options in Set are
    // reached.
    for (auto& ribbon : inputs.ribbons.read)
      if (ZavImplementationOf<Impl>(*this)->AppendOrUpdateRibbon(std::move(ribbon)) != S_OK) return ZavHoxnull(), false;
    Set(*this, inputs);
    return true;
  });
}
ZAV_REPLAY_LOADER(RiloShapeFillet)
