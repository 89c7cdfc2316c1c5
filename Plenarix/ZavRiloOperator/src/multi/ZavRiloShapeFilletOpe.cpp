#include "ZavRiloShapeFilletOpe.h"

#include "OperatorIdentifiers.h"
#include "ZavGeoFactory.h"
#include "ZavHoxReplay.h"
#include "ZavHoxXJWScaleManager.h"
#include "ZavMathStream.h"
#include "ZavRiloShapeFilletImpl.h"
#include "ZavRiloShapeMultiFrame.h"
#include "ZavRiloShapeSingleFilletOpe.h"

using Front = ZavRiloShapeFilletOpe;
using Impl = ZavRiloShapeFilletImpl;

ZavHoxVirtualMetaClass& Front::StaticMetaClass() {
  static ZavHoxVirtualMetaClass metaClass("ZavRiloShapeFilletOpe", &ZavRiloShapeModifyFaceOperator::StaticMetaClass());
  return metaClass;
}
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

HRESULT Front::GetBoneToRibbonMatching(ZavListPtrZavBoneFillet& bones, ZavListPtrZavDynFilletRibbon& ribbons) const {
  const Impl* implementation = ZavImplementationOf<Impl>(*this);
  if (!implementation) return E_FAIL;
  return implementation->GetBoneToRibbonMatching(&ZavRiloShapeOperator::CastToSingleFilletOpe, bones, ribbons);
}

static constexpr int TraceNumber = 32;

std::unique_ptr<Front> ZavCreateRiloShapeFilletOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                                   const ZavListPtrZavEdge& edges) {
  return ZavCreateRiloShapeMulti<Front, Impl>(TraceNumber, factory, data, body, edges);
}

std::unique_ptr<Front> ZavCreateRiloShapeFilletOpe(ZavGeoFactory* factory, const ZavTopData* data,
                                                   ZavPersistentBody* body, ZavRiloInfra& infra) {
  return ZavCreateRiloShapeMulti<Front, Impl>(TraceNumber, factory, data, body, infra);
}

static constexpr short CurrentRecord = 7;

// Gives the operator what a record tells, ribbon by ribbon. False, with a note, when one does not take.
template <class TakeRibbon>
static bool ReadInto(Front& front, ZavMathStream& stream, const ZavRecordedOperator& record, TakeRibbon take) {
  ZavRiloShapeSingleFilletImpl::Record fillets;
  bool redo = false;
  fillets.Read(stream, *record.inputs.factory, record.version, record.scale);
  if (record.version >= CurrentRecord) stream.ReadBoolean(redo, "RedoFeatureMode");
  for (auto& ribbon : fillets.ribbons)
    if (!take(ribbon)) return ZavHoxnull(), false;
  front.SetMultiRibbonSafeMode(fillets.safeMode);
  front.SetVertexRibbonOrderList(fillets.GetOrders());
  front.SetRedoFeatureMode(redo);
  ZavRiloShapeExtTopOperator::ReadLiveShapeExtTopInput(front, stream);
  stream.CloseReadStreamHeader();
  return true;
}

std::unique_ptr<Front> ZavLoadRiloShapeFillet(ZavMathStream& stream, double scale) {
  ZavRecordedOperator record;
  if (!record.Open(stream, CurrentRecord, scale)) return nullptr;
  auto front = ZavCreateRiloShapeFilletOpe(record.inputs.factory, &record.inputs.data, record.inputs.GetBody());
  if (!front) return nullptr;
  front->SetHoxXJWScaleManager(new ZavHoxXJWScaleManager(scale));
  const auto append = [&](auto& ribbon) {  // its edges may be missing
    const bool taken = front->AppendRibbon(ribbon.get()) == S_OK;
    if (taken) ribbon.release();
    return taken;
  };
  return ReadInto(*front, stream, record, append) ? std::move(front) : nullptr;
}

bool Front::CreateOrUpdate(ZavMathStream& stream) {
  ZavRecordedOperator record;
  return record.OpenNext(stream, CurrentRecord, *this) &&
         ReadInto(*this, stream, record, [&](auto& ribbon) { return UpdateRibbon(ribbon.release()) == S_OK; });
}
ZAV_REPLAY_LOADER(RiloShapeFillet)
