#include "ZavRiloShapeFilletImpl.h"

#include <algorithm>

#include "OperatorIdentifiers.h"
#include "ZavHoxOutput.h"
#include "ZavMathStream.h"
#include "ZavRiloInfra.h"
#include "ZavRiloRibbonUtilities.h"
#include "ZavRiloShapeSingleFilletOpe.h"
#include "ZavRiloShapeUtilities.h"

using Impl = ZavRiloShapeFilletImpl;
using Ribbons = ZavListPtrZavDynFilletRibbon;
using Orders = ZavListPtrZavDynFilletVertexRibbonOrder;

static constexpr auto AsSon = &ZavRiloShapeOperator::CastToSingleFilletOpe;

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

// --- Ribbons and options -------------------------------------------------------------------------------------------

HRESULT Impl::AppendRibbon(ZavDynFilletRibbon* ribbon, ZavRiloShapeExtTopOperator* owner) {
  if (!ribbon || ribbon->GetType() != ZavDynFilletRibbon::EdgeFillet) return E_FAIL;
  ZavListPtrZavEdge edges = ribbon->GetInputEdges();
  edges.RemoveNulls();
  if (edges.IsEmpty()) return E_FAIL;
  ribbon->SetReconfigFillFunction(ZavDynC1SingleFaceFilling);
  if (!owner) owner = this;
  if (!RequireRibbonContext().AppendRibbon(ribbon, owner)) return E_FAIL;
  AddInputEdgesToModify(edges.Difference(GetInputEdgesToModify()));
  ForEachSon(AsSon, [&](int i, ZavRiloShapeSingleFilletOpe& son) {
    if (IsOn(GetSingleInputPBodyWithoutLiveCheck(i), ZavListPtrZavCell(edges))) son.AppendRibbon(ribbon, owner);
  });
  return S_OK;
}

HRESULT Impl::UpdateRibbon(ZavDynFilletRibbon* ribbon) {
  if (!ribbon) return E_FAIL;
  // The one that is meant may have run on over further edges since.
  for (const ZavDynFilletRibbon* held : GetRibbons())
    if (ribbon->GetType() == held->GetType() && ZavRiloRibbonUtilities::AreRibbonsInputs(held, ribbon->GetInputEdges()))
      static_cast<ZavDynEdgeFilletRibbon*>(ribbon)->SetSupport(held->GetInputEdges());
  return RequireRibbonContext().UpdateRibbon(ribbon);
}

HRESULT Impl::SetMultiRibbonSafeMode(bool safe) {
  _Record.safeMode = safe;
  ForEachSon(AsSon, [&](int, ZavRiloShapeSingleFilletOpe& son) { son.SetMultiRibbonSafeMode(safe); });
  return S_OK;
}

void Impl::SetVertexRibbonOrderList(const Orders& orders) {
  _Record.SetOrders(orders);
  ForEachSon(AsSon, [&](int i, ZavRiloShapeSingleFilletOpe& son) { son.SetVertexRibbonOrderList(GetLocalOrders(i)); });
}

Orders Impl::GetLocalOrders(int i) const {
  const ZavPersistentBody* part = GetSingleInputPBodyWithoutLiveCheck(i);
  Orders local;
  for (ZavVertexRibbonOrder* order : _Record.GetOrders()) {
    const bool isCorner =
        order->GetVertex() && IsOn(part, {order->GetVertex()}) &&
        (!order->GetListsOfEdges().empty() || (order->GetLastEdge() && IsOn(part, {order->GetLastEdge()})));
    const bool stops = order->GetEdgeForStopFaces() && IsOn(part, {order->GetEdgeForStopFaces()});
    if (isCorner || stops) local.Append(order);
  }
  return local;
}

// --- One son for each part that is concerned -----------------------------------------------------------------------

void Impl::CreateSingleOperators() {
  Ribbons nowhere = GetRibbons();
  for (int i = 1; i <= GetNbSingleInputPBodies(); ++i) {
    ZavPersistentBody* part = GetSingleInputPBodyWithoutLiveCheck(i);
    ZavListPtrZavEdge edges;
    GetLocalListOfEdgesToModify(part, edges);
    Ribbons ribbons;
    for (ZavDynFilletRibbon* ribbon : GetRibbons())
      if (IsOn(part, ZavListPtrZavCell(ribbon->GetInputEdges()))) ribbons.Append(ribbon);
    nowhere.Remove(ribbons);
    if (edges.IsEmpty() && ribbons.IsEmpty()) {
      AppendInteface(nullptr, part);
      continue;
    }
    const ZavTopData data = CreateTopDataForSon();
    part = GetSingleInputPBodyWithLiveCheck(i);
    auto son = ZavCreateRiloShapeSingleFilletOpe(GetFactory(), &data, part, edges, &GetLiveInfra());
    son->SetMultiRibbonSafeMode(_Record.safeMode);
    son->SetRedoFeatureMode(_RedoFeatureMode);
    // One that runs on over the edges of another one is that one.
    for (ZavDynFilletRibbon* ribbon : ribbons) son->AppendRibbon(ribbon, GetRibbonContext()->GetRibbonOwner(ribbon));
    son->SetVertexRibbonOrderList(GetLocalOrders(i));
    if (GetDirectEditingMode()) son->SetDirectEditingMode();
    TransfertDataToSonOperator(son.get());
    AppendInteface(std::move(son), part);
  }
  // Better no result than one without a fillet that was asked for.
  if (!nowhere.IsEmpty()) ZAV_THROW(InvalidInputData);
}

void Impl::CleanInputParams() {
  for (ZavDynFilletRibbon* ribbon : GetRibbons()) ribbon->SetIsUpdated(false);
}

// --- Records -------------------------------------------------------------------------------------------------------

const ZavString* Impl::GetOperatorId() const {
  return &OperatorIdentifiers::RiloShapeFillet;
}

void Impl::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(GetInputBody(), 33);
  Ribbons ribbons;
  if (GetRibbonContext()) GetRibbonContext()->GetUserFilletRibbons(ribbons);
  for (const ZavDynFilletRibbon* ribbon : ribbons)
    for (ZavDynFilletRadius* radius : static_cast<const ZavDynEdgeFilletRibbon*>(ribbon)->GetRadii())
      if (ZavDynLiveFilletRadius* live = radius ? radius->GetAsZavDynLiveFilletRadius() : nullptr)
        if (live->GetHVertex()) AddInputObject(live->GetHVertex(), 32);
  ZavRiloShapeRibbonsImpl::RequireDefinitionOfInputAndOutputObjects();
}

void Impl::WriteInput(ZavMathStream& stream) {
  ZavRiloShapeRibbonsImpl::WriteInput(stream);
  stream.OpenWriteStreamHeader(1, "");
  stream.WriteShort(7, "iVersion");
  Ribbons ribbons;
  if (GetRibbonContext()) GetRibbonContext()->GetUserFilletRibbons(ribbons);
  _Record.Write(stream, GetFactory(), _InputEdgesForReplay, ribbons);
  stream.WriteBoolean(_RedoFeatureMode, "RedoFeatureMode");
  WriteLiveShapeExtTopInput(stream);
  stream.CloseWriteStreamHeader();
}

void Impl::Dump(ZavHoxOutput& output) {
  DumpOperatorName(output, "LiveShapeFillet");
  _Record.Dump(output, GetInputBody(), GetInputEdgesToModify(), GetRibbons());
  ZavRiloShapeRibbonsImpl::Dump(output);
}
