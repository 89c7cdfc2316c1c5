#pragma once
#include <optional>

#include "ZavBodyOperator.h"
#include "ZavJexAdvancedStampLiveData.h"

// Finds out whether one element of a live body is the top of a stamp: a small region surrounded by walls that lean
// alike against one pull, with or without a rounded rim between. The drafts must be declared.
//
//   auto op = ZavCreateJexLocalAdvancedStampRecognizerOpe(&factory, &data, body, manifold);
//   if (op->Run() == 0) op->GetResultAdvancedStampLiveData()->drafts;
class ZavJexLocalAdvancedStampRecognizerOpe : public ZavBodyOperator {
 public:
  ZavJexLocalAdvancedStampRecognizerOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                        ZavCellManifold* manifold)
      : ZavBodyOperator(factory, data), _Body(body), _Input(manifold) {}
  static const ZavString* GetDefaultOperatorId();
  const ZavString* GetOperatorId() const override { return GetDefaultOperatorId(); }
  void SetInputCellManifold(ZavCellManifold* manifold) { _Input = manifold; }
  int RunOperator() override;  // 1 for what is no top of a stamp

  const ZavJexAdvancedStampLiveData* GetResultAdvancedStampLiveData() const { return _Result ? &*_Result : nullptr; }
  // What the last run looked at: whoever goes through a body need not ask for it again.
  void GetAnalyzedCellManifoldList(ZavListPtrZavCellManifold& manifolds) const { manifolds = _Analyzed; }

 protected:
  ZavBody* Compute() override;  // no body

 private:
  ZavBody* _Body;
  ZavCellManifold* _Input;
  std::optional<ZavJexAdvancedStampLiveData> _Result;
  ZavListPtrZavCellManifold _Analyzed;
};

// Null, and noted, when something is missing.
std::unique_ptr<ZavJexLocalAdvancedStampRecognizerOpe> ZavCreateJexLocalAdvancedStampRecognizerOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, ZavCellManifold* manifold);
