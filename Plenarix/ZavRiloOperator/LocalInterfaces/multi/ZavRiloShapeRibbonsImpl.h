#pragma once
#include "ZavError.h"
#include "ZavGivenValues.h"
#include "ZavRiloShapeModifyFaceImpl.h"
#include "ZavRiloShapeUtilities.h"
#include "ZavfynRibbonContext.h"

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

  ZavfynRibbonContext& RequireRibbonContext() {
    if (!_RibbonContext) _RibbonContext = std::make_unique<ZavfynRibbonContext>(*GetInputBodyWithCheck(), this);
    return *_RibbonContext;
  }

  // The selected edges of a further body that have no ribbon of their own.
  ZavListPtrZavEdge GetEdgesWithoutRibbon(const ZavListPtrZavCell& cells) const {
    ZavListPtrZavEdge edges;
    ZavRiloShapeUtilities::GetEdges(cells, edges);
    for (const int type : {ZavDynFilletRibbon::EdgeFillet, ZavDynFilletRibbon::Chamfer})
      for (const ZavDynFilletRibbon* ribbon : _RibbonContext->GetRibbonsToRecord(type))
        edges.Remove(ribbon->GetInputEdges());
    return edges;
  }
  // One of the caller's on edges of a further body; known ones get its values.
  void RepeatRibbon(std::unique_ptr<ZavDynFilletRibbon> image, const ZavListPtrZavEdge& edges) {
    AddInputEdgesToModify(edges.Difference(GetInputEdgesToModify()));
    if (!RequireRibbonContext().AppendRibbon(image.get(), this))
      return void(RequireRibbonContext().UpdateRibbon(image.release()));
    RequireRibbonContext().SetInternal(true, image.release());
  }

  bool _RedoFeatureMode = false;

 private:
  std::unique_ptr<ZavfynRibbonContext> _RibbonContext;
};
