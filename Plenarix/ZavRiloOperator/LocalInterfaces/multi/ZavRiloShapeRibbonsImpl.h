#pragma once
#include "ZavCarriedInputs.h"
#include "ZavDynEdgeFilletRibbon.h"
#include "ZavError.h"
#include "ZavGivenValues.h"
#include "ZavRiloShapeModifyFaceImpl.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynRibbonContext.h"

// The same fillet or chamfer on other edges, measured on these faces; and at another place, null where it has none.
std::unique_ptr<ZavDynEdgeFilletRibbon> ZavRibbonOn(const ZavDynEdgeFilletRibbon& ribbon,
                                                    const ZavListPtrZavEdge& edges, const ZavListPtrZavFace& supports);
std::unique_ptr<ZavDynChamferRibbon> ZavRibbonOn(const ZavDynChamferRibbon& ribbon, const ZavListPtrZavEdge& edges,
                                                 const ZavListPtrZavFace& supports);
std::unique_ptr<ZavDynEdgeFilletRibbon> ZavRibbonAt(const ZavRiloShapeHyperNavigator& there,
                                                    const ZavDynEdgeFilletRibbon& ribbon);
std::unique_ptr<ZavDynChamferRibbon> ZavRibbonAt(const ZavRiloShapeHyperNavigator& there,
                                                 const ZavDynChamferRibbon& ribbon);
inline ZavListPtrZavFace ZavSupportsOf(const ZavDynEdgeFilletRibbon&) {
  return {};
}
inline ZavListPtrZavFace ZavSupportsOf(const ZavDynChamferRibbon& ribbon) {
  return ribbon.GetSupport();
}

// A ribbon that an edit is asked for: the caller's own, or a copy on other edges.
template <class Ribbon>
struct ZavCarriedRibbon {
  std::shared_ptr<Ribbon> ribbon;

  void Carry(ZavCarried& way) {
    ZavListPtrZavEdge edges = ribbon->GetInputEdges();
    way.Edited(edges);
    if (way.GetPlace()) ribbon = ZavRibbonAt(*way.GetPlace(), *ribbon);
    if (!ribbon || edges.IsEmpty()) return way.Refuse();
    const ZavListPtrZavEdge& own = ribbon->GetInputEdges();
    if (edges.IsSameSet(own)) return;
    ZavListPtrZavFace supports;
    if (edges.Difference(own).IsEmpty())
      supports = ZavSupportsOf(*ribbon);
    else
      ZavRiloShapeUtilities::GetFaces(way.GetEdited(), supports);
    ribbon = ZavRibbonOn(*ribbon, edges, supports);
  }
};

// What the fillets and the chamfers of whole bodies have in common: the ribbons that the caller asks for, and the way
// to the features that came of them.
class ZavRiloShapeRibbonsImpl : public ZavRiloShapeModifyFaceImpl {
 public:
  using ZavRiloShapeModifyFaceImpl::ZavRiloShapeModifyFaceImpl;

  void CheckGivenValues() override {
    ZavRiloShapeModifyFaceImpl::CheckGivenValues();
    ZavListPtrZavCell selected;
    GetSelectedCells(selected);
    if (selected.IsEmpty()) ZavRefuseInput("There is no edge to work on.", {});
  }
  void SetRedoFeatureMode(bool redo) { _RedoFeatureMode = redo; }
  bool NeedPatternReplicator() const override { return !_RedoFeatureMode; }
  bool ReplicateParam(ZavRiloShapeHyperNavigator& navigator, int i) override {
    if (_RedoFeatureMode && navigator.IsOffsetNavigator()) return false;  // both sides of a wall come back anyway
    return ZavRiloShapeModifyFaceImpl::ReplicateParam(navigator, i);
  }
  const ZavfynRibbonContext* GetRibbonContext() const { return _RibbonContext.get(); }  // null before the first ribbon

  // In place of the lists: the features of the last run and, parallel to them, the ribbons that they came of. E_FAIL
  // when a part cannot tell.
  template <class Son, class Bone, class Ribbon>
  HRESULT GetBoneToRibbonMatching(Son* (ZavRiloShapeOperator::*cast)(), ZavListPtr<Bone>& bones,
                                  ZavListPtr<Ribbon>& ribbons) const {
    bones.RemoveAll(), ribbons.RemoveAll();
    try {
      for (int i = 1; i <= GetNbSingleInputPBodies(); ++i)
        if (ZavRiloShapeOperator* son = GetSingleOperator(i)) (son->*cast)()->GetBoneToRibbonMatching(bones, ribbons);
      return S_OK;
    } catch (const ZavError&) {
      return E_FAIL;
    }
  }
  // Callers know the ribbons that they gave, not the copies that a run worked with. Both stand in the same order.
  template <class Ribbon>
  void NameGivenOnes(const ZavRiloShapeRibbonsImpl& run,
                     void (ZavfynRibbonContext::*get)(ZavListPtr<Ribbon>& ribbons) const,
                     ZavListPtr<Ribbon>& ribbons) const {
    if (&run == this || !_RibbonContext || !run._RibbonContext) return;
    ZavListPtr<Ribbon> given, copies, named;
    (*_RibbonContext.*get)(given), (*run._RibbonContext.*get)(copies);
    for (Ribbon* ribbon : ribbons) {
      const int at = copies.Locate(ribbon);
      named.Append(at > 0 && at <= given.Size() ? given[at] : ribbon);
    }
    ribbons = named;
  }

 protected:
  // A son for a part with edges to change.
  virtual std::unique_ptr<ZavRiloShapeOperator> CreateSon(int part, const ZavListPtrZavEdge& edges) = 0;
  // Gives a son its ribbons and options. It refuses those that it has.
  virtual void HandOver(int part, ZavRiloShapeOperator& son) = 0;

  // Throws for edges that lie elsewhere: better no result than one without a ribbon that was asked for.
  void CreateSingleOperators() override {
    for (int i = 1; i <= GetCarriedInputs()->Size(); ++i) {
      ZavListPtrZavEdge edges;
      ZavRiloShapeUtilities::GetEdges(GetCarriedInputs()->GetCells(i), edges);
      AddInputEdgesToModify(edges.Difference(GetInputEdgesToModify()));
    }
    ZavListPtrZavEdge elsewhere = GetInputEdgesToModify();
    for (int i = 1; i <= GetNbSingleInputPBodies(); ++i) {
      ZavListPtrZavEdge edges;
      GetLocalListOfEdgesToModify(GetSingleInputPBodyWithoutLiveCheck(i), edges);
      elsewhere.Remove(edges);
      auto made = edges.IsEmpty() ? nullptr : CreateSon(i, edges);
      AppendInteface(std::move(made), GetSingleInputPBodyWithoutLiveCheck(i));
      if (ZavRiloShapeOperator* son = GetSingleOperator(i)) HandOver(i, *son);
    }
    if (!elsewhere.IsEmpty()) RefuseForeignCells(elsewhere);
  }

  // Those on a part, cut to its edges. The son deletes copies alone.
  template <class Ribbon, class Son>
  HRESULT HandOverRibbons(const ZavCarriedInputs<ZavCarriedRibbon<Ribbon>>& ribbons, int part, Son& son) {
    HRESULT status = S_OK;
    for (int i = 1; i <= ribbons.Size() && status != E_INVALIDARG; ++i) {
      Ribbon& whole = *ribbons[i].ribbon;
      ZavListPtrZavEdge edges;
      GetLocalListOfEdgesToModify(GetSingleInputPBodyWithoutLiveCheck(part), edges, &whole.GetInputEdges());
      if (edges.IsEmpty()) continue;
      if (edges.IsSameSet(whole.GetInputEdges())) {
        status = son.AppendRibbon(&whole, this);
        continue;
      }
      ZavListPtrZavFace supports;
      const ZavListPtrZavFace all = ZavSupportsOf(whole);
      if (!all.IsEmpty()) GetLocalListOfFacesToModify(GetSingleInputPBodyWithoutLiveCheck(part), supports, &all);
      auto piece = ZavRibbonOn(whole, edges, supports);
      status = son.AppendRibbon(piece.get());
      if (status == S_OK) piece.release();
    }
    return status;
  }

  ZavfynRibbonContext& RequireRibbonContext() {
    if (!_RibbonContext) _RibbonContext = std::make_unique<ZavfynRibbonContext>(*GetInputBodyWithCheck(), this);
    return *_RibbonContext;
  }

  bool _RedoFeatureMode = false;

 private:
  std::unique_ptr<ZavfynRibbonContext> _RibbonContext;
};
