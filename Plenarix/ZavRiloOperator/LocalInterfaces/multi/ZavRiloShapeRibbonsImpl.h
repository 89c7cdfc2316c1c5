#pragma once
#include "ZavError.h"
#include "ZavRiloShapeModifyFaceImpl.h"
#include "ZavfynRibbonContext.h"

// What the fillets and the chamfers of whole bodies have in common: the ribbons that the caller asks for, and the way
// to the features that came of them.
class ZavRiloShapeRibbonsImpl : public ZavRiloShapeModifyFaceImpl {
 public:
  using ZavRiloShapeModifyFaceImpl::ZavRiloShapeModifyFaceImpl;

  void SetRedoFeatureMode(bool redo) { _RedoFeatureMode = redo; }
  const ZavfynRibbonContext* GetRibbonContext() const { return _RibbonContext.get(); }  // null before the first ribbon

  // In place of the lists: the features of the last run and, parallel to them, the ribbons that they came of. E_FAIL
  // when a part cannot tell.
  template <class Son, class Bone, class Ribbon>
  HRESULT GetBoneToRibbonMatching(Son* (ZavRiloShapeOperator::*cast)(), ZavListPtr<Bone>& bones,
                                  ZavListPtr<Ribbon>& ribbons) const {
    bones.RemoveAll(), ribbons.RemoveAll();
    try {
      ForEachSon(cast, [&](int, const Son& son) { son.GetBoneToRibbonMatching(bones, ribbons); });
      return S_OK;
    } catch (const ZavError&) {
      return E_FAIL;
    }
  }

 protected:
  void TransfertInputToSingleOperators() override {}  // the sons learn of every change at once

  ZavfynRibbonContext& RequireRibbonContext() {
    if (!_RibbonContext) _RibbonContext = std::make_unique<ZavfynRibbonContext>(*GetInputBodyWithCheck(), this);
    return *_RibbonContext;
  }

  // Calls `act` with the number of each part that has a son, and the son.
  template <class Son, class Do>
  void ForEachSon(Son* (ZavRiloShapeOperator::*cast)(), Do act) const {
    for (int i = 1; i <= GetNbSingleInputPBodies(); ++i)
      if (ZavRiloShapeOperator* op = GetSingleOperator(i))
        if (Son* son = (op->*cast)()) act(i, *son);
  }

  bool _RedoFeatureMode = false;

 private:
  std::unique_ptr<ZavfynRibbonContext> _RibbonContext;
};
