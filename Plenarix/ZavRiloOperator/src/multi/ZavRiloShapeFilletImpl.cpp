#include "ZavRiloShapeFilletImpl.h"

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "ZavHoxOutput.h"
#include "ZavOperatorInputs.h"
#include "ZavRiloInfra.h"
#include "ZavRiloRibbonUtilities.h"
#include "ZavRiloShapeHyperNavigator.h"
#include "ZavRiloShapeSingleFilletOpe.h"
#include "ZavRiloShapeUtilities.h"

using Impl = ZavRiloShapeFilletImpl;
using Ribbons = ZavListPtrZavDynFilletRibbon;
using Orders = ZavListPtrZavDynFilletVertexRibbonOrder;

Impl::ZavRiloShapeFilletImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                             ZavSoftwareConfiguration* configuration, const ZavListPtrZavEdge& edges)
    : ZavRiloShapeRibbonsImpl(factory, bodies, configuration) {
  SetInputEdgesToModify(edges);
}

Impl::ZavRiloShapeFilletImpl(ZavGeoFactory* factory, const Bodies& bodies, ZavSoftwareConfiguration* configuration,
                             ZavRiloInfra& infra)
    : ZavRiloShapeRibbonsImpl(factory, bodies, configuration, infra) {}

static bool IsOn(const ZavPersistentBody* part, const ZavListPtrZavCell& cells) {
  return ZavRiloShapeUtilities::IsInside(cells, part->GetBody());
}

Ribbons Impl::GetRibbons() const {
  Ribbons ribbons;
  if (GetRibbonContext()) GetRibbonContext()->GetFilletRibbons(ribbons);
  return ribbons;
}

// --- Ribbons and options ----------------------------------------------------------------------------------------

HRESULT Impl::AppendRibbon(ZavDynFilletRibbon* ribbon, ZavRiloShapeExtTopOperator* owner) {
  if (!ribbon || ribbon->GetType() != ZavDynFilletRibbon::EdgeFillet) return E_FAIL;
  const ZavListPtrZavEdge& edges = ribbon->GetInputEdges();
  if (edges.IsEmpty() || edges.Contains(nullptr)) return E_FAIL;
  ribbon->SetReconfigFillFunction(ZavDynC1SingleFaceFilling);
  if (!owner) owner = this;
  if (!RequireRibbonContext().AppendRibbon(ribbon, owner)) return E_FAIL;
  AddInputEdgesToModify(edges.Difference(GetInputEdgesToModify()));
  _Rounds.Give({{std::shared_ptr<void>(), static_cast<ZavDynEdgeFilletRibbon*>(ribbon)}});
  return S_OK;
}

HRESULT Impl::AppendOrUpdateRibbon(std::unique_ptr<ZavDynFilletRibbon> ribbon) {
  const auto isMeant = [&](const ZavDynFilletRibbon* held) {
    return ZavRiloRibbonUtilities::AreRibbonsInputs(held, ribbon->GetInputEdges());
  };
  const auto& ribbons = GetRibbons();
  if (std::any_of(ribbons.begin(), ribbons.end(), isMeant)) return UpdateRibbon(ribbon.release());
  const HRESULT status = AppendRibbon(ribbon.get(), this);
  if (status == S_OK) ribbon.release();  // the context owns it
  return status;
}

HRESULT Impl::UpdateRibbon(ZavDynFilletRibbon* ribbon) {
  if (!ribbon) return E_FAIL;
  // The one that is meant may have run on over further edges since.
  for (const ZavDynFilletRibbon* held : GetRibbons())
    if (ribbon->GetType() == held->GetType() && ZavRiloRibbonUtilities::AreRibbonsInputs(held, ribbon->GetInputEdges()))
      static_cast<ZavDynEdgeFilletRibbon*>(ribbon)->SetSupport(held->GetInputEdges());
  return RequireRibbonContext().UpdateRibbon(ribbon);
}

// Where the radius varies, nobody could tell how large it is on some of the edges.
std::unique_ptr<ZavDynEdgeFilletRibbon> ZavRibbonOn(const ZavDynEdgeFilletRibbon& ribbon,
                                                    const ZavListPtrZavEdge& edges, const ZavListPtrZavFace&) {
  if (ribbon.IsVariable() || ribbon.GetRadii().Size() != 1) ZAV_THROW(InvalidInputData);
  auto copy = std::make_unique<ZavDynEdgeFilletRibbon>(ribbon);
  copy->SetSupport(edges);
  return copy;
}

std::unique_ptr<ZavDynEdgeFilletRibbon> ZavRibbonAt(const ZavRiloShapeHyperNavigator& there,
                                                    const ZavDynEdgeFilletRibbon& ribbon) {
  return there.ReplicateEdgeFilletRibbon(ribbon);
}

Orders Impl::GetLocalOrders(int i) const {
  const ZavPersistentBody* part = GetSingleInputPBodyWithoutLiveCheck(i);
  Orders local;
  for (ZavVertexRibbonOrder* order : _Inputs.GetOrders()) {
    const bool isCorner =
        order->GetVertex() && IsOn(part, {order->GetVertex()}) &&
        (!order->GetListsOfEdges().empty() || (order->GetLastEdge() && IsOn(part, {order->GetLastEdge()})));
    const bool stops = order->GetEdgeForStopFaces() && IsOn(part, {order->GetEdgeForStopFaces()});
    if (isCorner || stops) local.Append(order);
  }
  return local;
}

// --- One son for each part that is concerned --------------------------------------------------------------------

std::unique_ptr<ZavRiloShapeOperator> Impl::CreateSon(int i, const ZavListPtrZavEdge& edges) {
  const ZavTopData data = CreateTopDataForSon();
  auto son = ZavCreateRiloShapeSingleFilletOpe(GetFactory(), &data, GetSingleInputPBodyWithLiveCheck(i), edges,
                                               &GetLiveInfra());
  son->SetRedoFeatureMode(_RedoFeatureMode);
  if (GetDirectEditingMode()) son->SetDirectEditingMode();
  return son;
}

void Impl::HandOver(int i, ZavRiloShapeOperator& op) {
  ZavRiloShapeSingleFilletOpe& son = *op.CastToSingleFilletOpe();
  son.SetMultiRibbonSafeMode(_Inputs.safeMode);
  son.SetVertexRibbonOrderList(GetLocalOrders(i));
  HandOverRibbons(_Rounds, i, son);
}

// --- Records ----------------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeFillet;
}

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), 33);
  for (const ZavDynFilletRibbon* ribbon : GetRibbons())
    for (ZavDynFilletRadius* radius : static_cast<const ZavDynEdgeFilletRibbon*>(ribbon)->GetRadii())
      if (ZavDynLiveFilletRadius* live = radius ? radius->GetAsZavDynLiveFilletRadius() : nullptr)
        if (live->GetHVertex()) AddInputObject(live->GetHVertex());
  ZavRiloShapeRibbonsImpl::RequireDefinitionOfInputAndOutputObjects();
}

void Impl::Inputs::Exchange(ZavOperatorRecord& record) {
  ExchangeFillets(record);
  if (record.Since(7)) record.Flag(redoFeatureMode, "RedoFeatureMode");
  others.Exchange(record);
}

void Impl::WriteInput(ZavMathStream& stream) {
  const bool isFirst = FirstWriteInput(stream);
  if (isFirst) ZavRiloShapeRibbonsImpl::WriteInput(stream);
  Inputs inputs;
  inputs.safeMode = _Inputs.safeMode, inputs.edges = _InputEdgesForReplay, inputs.redoFeatureMode = _RedoFeatureMode;
  inputs.SetOrders(_Inputs.GetOrders());
  if (GetRibbonContext()) inputs.ribbons.given = GetRibbonContext()->GetRibbonsToRecord(ZavDynFilletRibbon::EdgeFillet);
  inputs.others = ZavRiloShapeInputs(*this);
  ZavWriteInputs(stream, std::move(inputs), isFirst);
}

void Impl::Dump(ZavHoxOutput& output) {
  DumpOperatorName(output, "LiveShapeFillet");
  _Inputs.Dump(output, GetInputBody(), GetInputEdgesToModify(), GetRibbons());
  ZavRiloShapeRibbonsImpl::Dump(output);
}
