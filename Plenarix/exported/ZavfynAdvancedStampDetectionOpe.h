#pragma once
#include <optional>

#include "ZavManifold.h"
#include "ZavRecognizerOperator.h"
#include "ZavRiloShapeOperator.h"
#include "ZavfynAdvancedStampData.h"

struct ZavAdvancedStampEnds {
  static constexpr short Newest = 1;
  std::optional<ZavfynAdvancedStampData> top, bottom;
  bool isCoherent = true;  // else a record says of an end that it is there and brings no data, or the other way round
  void Exchange(ZavOperatorRecord& record);
  void Dump(ZavHoxOutput& output) const;
  void DumpRecorded(ZavHoxOutput& output) const;
  bool Matches(const ZavAdvancedStampEnds& recorded, ZavHoxOutput& output) const;

 private:
  void Dump(ZavHoxOutput& output, const char* title) const;
};

// Tells whether cell manifolds lie at the top or at the bottom of a stamp: a wall with draft whose rim is rounded, by a
// constant fillet that runs out into plain faces. What is in doubt is no stamp. Makes no body.
//
//   auto op = ZavCreateZavfynAdvancedStampDetectionOpe(&factory, topData, body, manifolds);
//   op->Run();
//   if (auto top = op->GetTopAdvancedStampData()) ...
class ZavfynAdvancedStampDetectionOpe : public ZavRecognizerOperator<ZavAdvancedStampEnds> {
 public:
  ZavfynAdvancedStampDetectionOpe(ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body,
                                  const ZavListPtrZavCellManifold& manifolds)
      : ZavRecognizerOperator(factory, data, body), _Manifolds(manifolds) {}
  ZAV_META_CLASS(ZavfynAdvancedStampDetectionOpe, ZavBodyOperator)
  static const ZavString* GetDefaultOperatorId();
  const ZavString* GetKindIdentifier() const override { return GetDefaultOperatorId(); }
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

  void SetInputCellManifoldList(const ZavListPtrZavCellManifold& manifolds, bool append);
  void GetInputCellManifoldList(ZavListPtrZavCellManifold& manifolds) const { manifolds = _Manifolds; }  // replaces it

  // Of the last run.
  bool IsOnTopAdvancedStamp() const { return _Found.top.has_value(); }
  bool IsOnBottomAdvancedStamp() const { return _Found.bottom.has_value(); }
  std::unique_ptr<ZavfynAdvancedStampData> GetTopAdvancedStampData() const;  // null without one
  std::unique_ptr<ZavfynAdvancedStampData> GetBottomAdvancedStampData() const;

 protected:
  ZavBody* Compute() override;
  ZavAdvancedStampEnds GetFindings() const override { return _Found; }

 private:
  ZavListPtrZavCellManifold _Manifolds;
  ZavAdvancedStampEnds _Found;
};

// Throws an internal error when anything is missing.
std::unique_ptr<ZavfynAdvancedStampDetectionOpe> ZavCreateZavfynAdvancedStampDetectionOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavCellManifold& manifolds);
inline auto ZavCreateZavfynAdvancedStampDetectionOpe(ZavGeoFactory* factory, const ZavTopData& data, ZavBody* body,
                                                     const ZavListPtrZavCellManifold& manifolds) {
  return ZavCreateZavfynAdvancedStampDetectionOpe(factory, &data, body, manifolds);
}
std::unique_ptr<ZavfynAdvancedStampDetectionOpe> ZavLoadfynAdvancedStampDetection(ZavMathStream& stream,
                                                                                  double scale = 1);
