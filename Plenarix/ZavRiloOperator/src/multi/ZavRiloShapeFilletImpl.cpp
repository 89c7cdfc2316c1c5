/*
 * Rounds edges of bodies with fillet ribbons, through single-fillet operators for the parts
 * concerned. AppendRibbon and UpdateRibbon pass ribbons to the ribbon context, which owns them,
 * and _Rounds refers to those that were appended. ReplicateParam brings a round to another place
 * and lets CarryOrders bring along the vertex orders at its edges. CreateSon and HandOver equip
 * the operator of a part with edges, orders and ribbons, and RunAllPassSpecificPart warns about
 * edges that stay sharp.
 */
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
#include "ZavTopOpInError.h"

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
  // Edge fillets alone are accepted, which is what makes the cast to ZavDynEdgeFilletRibbon below
  // valid.
  if (!ribbon || ribbon->GetType() != ZavDynFilletRibbon::EdgeFillet) return E_FAIL;
  const ZavListPtrZavEdge& edges = ribbon->GetInputEdges();
  if (edges.IsEmpty() || edges.Contains(nullptr)) return E_FAIL;
  ribbon->SetReconfigFillFunction(ZavDynC1SingleFaceFilling);
  if (!owner) owner = this;
  // The selected edges and _Rounds change only once the context has accepted the ribbon, so a
  // refusal leaves both as they were.
  if (!RequireRibbonContext().AppendRibbon(ribbon, owner)) return E_FAIL;
  AddInputEdgesToModify(edges.Difference(GetInputEdgesToModify()));
  // The empty shared_ptr takes no ownership: the entry just points at the ribbon.
  _Rounds.Give({{std::shared_ptr<void>(), static_cast<ZavDynEdgeFilletRibbon*>(ribbon)}});
  return S_OK;
}

HRESULT Impl::AppendOrUpdateRibbon(std::unique_ptr<ZavDynFilletRibbon> ribbon) {
  const auto isMeant = [&](const ZavDynFilletRibbon* held) {
    return ZavRiloRibbonUtilities::AreRibbonsInputs(held, ribbon->GetInputEdges());
  };
  const auto& ribbons = GetRibbons();
  if (std::any_of(ribbons.begin(), ribbons.end(), isMeant)) return UpdateRibbon(ribbon.release());
  // The unique_ptr holds on to the ribbon until it has been accepted, so a refused one is deleted
  // on return.
  const HRESULT status = AppendRibbon(ribbon.get(), this);
  if (status == S_OK) ribbon.release();  // the context owns it
  return status;
}

// The new ribbon takes over the edges of the held one it matches before the context sees it. If a
// ribbon given on edge a has grown to a and b, an update given on a gets both as its support.
HRESULT Impl::UpdateRibbon(ZavDynFilletRibbon* ribbon) {
  if (!ribbon) return E_FAIL;
  // The one that is meant may have run on over further edges since.
  for (const ZavDynFilletRibbon* held : GetRibbons())
    if (ribbon->GetType() == held->GetType() && ZavRiloRibbonUtilities::AreRibbonsInputs(held, ribbon->GetInputEdges()))
      static_cast<ZavDynEdgeFilletRibbon*>(ribbon)->SetSupport(held->GetInputEdges());
  return RequireRibbonContext().UpdateRibbon(ribbon);
}

std::unique_ptr<ZavDynEdgeFilletRibbon> ZavRibbonOn(const ZavDynEdgeFilletRibbon& ribbon,
                                                    const ZavListPtrZavEdge& edges, const ZavListPtrZavFace&) {
  auto piece = ZavRiloRibbonUtilities::GetPiece(ribbon, edges);
  if (!piece) ZAV_THROW(InvalidInputData);
  return piece;
}

std::unique_ptr<ZavDynEdgeFilletRibbon> ZavRibbonAt(const ZavRiloShapeHyperNavigator& there,
                                                    const ZavDynEdgeFilletRibbon& ribbon) {
  return there.ReplicateEdgeFilletRibbon(ribbon);
}

bool Impl::ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) {
  const ZavListPtrZavEdge rounded = _Rounds[i].ribbon->GetInputEdges();
  if (!ZavRiloShapeRibbonsImpl::ReplicateParam(navigator, i)) return false;
  CarryOrders(navigator, rounded);
  return true;
}

// The orders at the ends of these edges, as they are there. What all places share, as the face that all fillets end at,
// stays.
void Impl::CarryOrders(const ZavRiloShapeHyperNavigator& there, const ZavListPtrZavEdge& rounded) {
  // Gives the image of a cell only if there is exactly one and it has the cell's own type, and
  // null otherwise.
  const auto imageOf = [&]<class Cell>(Cell* cell) -> Cell* {
    ZavListPtrZavCell images;
    return there.ReplicateCells({cell}, images) && images.Size() == 1 ? ZavCast<Cell>(images[1]) : nullptr;
  };
  // A cell without an image stays in the list as itself. If face f has the image g and face h has
  // none, {f, h} becomes {g, h}. Cells with the same image are listed once.
  const auto imagesOf = [&](const auto& cells) {
    auto images = cells;
    images.RemoveAll();
    for (auto* cell : cells) {
      auto* image = imageOf(cell);
      images.AppendIfAbsent(image ? image : cell);
    }
    return images;
  };
  const auto carry = [&](const ZavVertexRibbonOrder& order) -> std::unique_ptr<ZavVertexRibbonOrder> {
    // An order with stop faces belongs to one edge and is carried only if that edge is rounded and
    // has an image.
    if (ZavEdge* stopped = order.GetEdgeForStopFaces()) {
      ZavEdge* image = rounded.Contains(stopped) ? imageOf(stopped) : nullptr;
      return image ? std::make_unique<ZavVertexRibbonOrder>(image, imagesOf(order.GetListOfStopFaces())) : nullptr;
    }
    ZavVertex* corner = order.GetVertex();
    const auto endsThere = [&](const ZavEdge* edge) {
      return edge->GetStartVertex() == corner || edge->GetEndVertex() == corner;
    };
    ZavVertex* image = corner && std::ranges::any_of(rounded, endsThere) ? imageOf(corner) : nullptr;
    if (!image) return nullptr;
    if (ZavEdge* last = order.GetLastEdge()) {
      // Unlike the edges in the groups below, the last edge cannot stand in for its own image, so
      // without one the order is dropped.
      ZavEdge* lastThere = imageOf(last);
      return lastThere ? std::make_unique<ZavVertexRibbonOrder>(image, lastThere) : nullptr;
    }
    std::vector<ZavListPtrZavEdge> groups;
    for (const ZavListPtrZavEdge& group : order.GetListsOfEdges()) groups.push_back(imagesOf(group));
    return std::make_unique<ZavVertexRibbonOrder>(image, groups);
  };
  // Orders carried earlier serve as sources beside the given ones. The list is fixed before the
  // loop, so what is added below is not carried again in this call. Its pointers stay valid when
  // _CarriedOrders grows, as that moves the unique_ptrs and not the orders.
  Orders known = _Inputs.GetOrders();
  for (const auto& order : _CarriedOrders) known.Append(order.get());
  for (const ZavVertexRibbonOrder* order : known) {
    auto image = carry(*order);
    const auto isSame = [&](const ZavVertexRibbonOrder* each) {
      return each->GetVertex() == image->GetVertex() && each->GetEdgeForStopFaces() == image->GetEdgeForStopFaces();
    };
    // The null test has to come first, because isSame reads the image. An image with the corner
    // and stopped edge of a known order is dropped, so that repeated calls do not pile up copies.
    if (image && std::ranges::none_of(known, isSame)) _CarriedOrders.push_back(std::move(image));
  }
}

Orders Impl::GetLocalOrders(int i) const {
  // Picks the orders that concern part i. A corner order needs its vertex on the part, and either
  // groups of edges or a last edge that is on the part too. A stop order needs its stopped edge
  // there.
  const ZavPersistentBody* part = GetSingleInputPBodyWithoutLiveCheck(i);
  Orders local, all = _Inputs.GetOrders();
  for (const auto& order : _CarriedOrders) all.Append(order.get());
  for (ZavVertexRibbonOrder* order : all) {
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

// Across a wall a fillet may have room from somewhere along the edge on: it cannot begin there, and the edge stays
// sharp.
int Impl::RunAllPassSpecificPart() {
  ZavListPtrZavEdge sharp;
  for (int i = 1; i <= _Rounds.Size(); ++i) {
    const ZavDynEdgeFilletRibbon& ribbon = *_Rounds[i].ribbon;
    const auto hasRoom = [](const ZavDynFilletRadius* radius) { return radius && radius->GetRadius() > 0; };
    // Radii of 0 and 4 on a vanished ribbon put its support among the sharp edges, while 0 and 0
    // do not. Null radii do not count.
    if (ribbon.GetIsVanished() && std::ranges::any_of(ribbon.GetRadii(), hasRoom))
      sharp.AppendIfAbsent(ribbon.GetSupport());
  }
  if (sharp.IsEmpty()) return 0;
  ZavTopOpInError lost("TopOpInWarningRedoFeatureLost_WNG_8807");
  lost.AddReason("the other side of the wall stays sharp");
  // The infra gets a clone, since lost ends with this method. Sharp edges give a warning only; the
  // result is 0 either way.
  GetLiveInfra().SetLastWarning(lost.Clone(), ZavListPtrZavCell(sharp));
  return 0;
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
  // Just the given orders are recorded; those in _CarriedOrders are left out, as ReplicateParam
  // derives them.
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
