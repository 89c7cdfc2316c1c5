#pragma once
#include <optional>

#include "ZavJexAdvancedStampLiveData.h"
#include "ZavRecognizerOperator.h"
#include "ZavRiloShapeOperator.h"

struct ZavLocalAdvancedStamp {
  static constexpr short Newest = 1;
  static constexpr const char* VersionKey = "version";
  std::optional<ZavJexAdvancedStampLiveData> stamp;
  void Exchange(ZavOperatorRecord& record);
  void Dump(ZavHoxOutput& output) const;
  bool Matches(const ZavLocalAdvancedStamp& recorded, ZavHoxOutput&) const { return stamp == recorded.stamp; }
};

// Finds out whether one element of a live body is the top of a stamp: a small region surrounded by walls that lean
// alike against one pull, with or without a rounded rim between. The drafts must be declared.
//
//   auto op = ZavCreateJexLocalAdvancedStampRecognizerOpe(&factory, &data, body, manifold);
//   if (op->Run() == 0) op->GetResultAdvancedStampLiveData()->drafts;
class ZavJexLocalAdvancedStampRecognizerOpe : public ZavRecognizerOperator<ZavLocalAdvancedStamp> {
 public:
  ZavJexLocalAdvancedStampRecognizerOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                        ZavCellManifold* manifold)
      : ZavRecognizerOperator(factory, data, body), _Input(manifold) {}
  ZAV_META_CLASS(ZavJexLocalAdvancedStampRecognizerOpe, ZavBodyOperator)
  static const ZavString* GetDefaultOperatorId();
  const ZavString* GetKindIdentifier() const override { return GetDefaultOperatorId(); }
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;
  void SetInputCellManifold(ZavCellManifold* manifold) { _Input = manifold; }
  int RunOperator() override;  // 1 for what is no top of a stamp

  const ZavJexAdvancedStampLiveData* GetResultAdvancedStampLiveData() const { return _Result ? &*_Result : nullptr; }
  // What the last run looked at, with the face that a stamp stands on, which may be the top of another one.
  void GetAnalyzedCellManifoldList(ZavListPtrZavCellManifold& manifolds) const { manifolds = _Analyzed; }

 protected:
  ZavBody* Compute() override;  // no body
  ZavLocalAdvancedStamp GetFindings() const override { return {_Result}; }

 private:
  ZavCellManifold* _Input;
  std::optional<ZavJexAdvancedStampLiveData> _Result;
  ZavListPtrZavCellManifold _Analyzed;
};

// Null, and noted, when something is missing.
std::unique_ptr<ZavJexLocalAdvancedStampRecognizerOpe> ZavCreateJexLocalAdvancedStampRecognizerOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, ZavCellManifold* manifold);
std::unique_ptr<ZavJexLocalAdvancedStampRecognizerOpe> ZavLoadLocalAdvancedStampRecognizer(ZavMathStream& stream,
                                                                                           double scale = 1);
