#pragma once
#include "ZavManifold.h"
#include "ZavRiloShapeOperator.h"
#include "ZavfynAdvancedStampData.h"

class ZavfynAdvancedStampDetectionImpl;

// Tells whether cell manifolds lie at the top or at the bottom of a stamp: a wall with draft whose rim is rounded, by a
// constant fillet that runs out into plain faces. What is in doubt is no stamp. Makes no body.
//
//   auto op = ZavCreateZavfynAdvancedStampDetectionOpe(&factory, topData, body, manifolds);
//   op->Run();
//   if (auto top = op->GetTopAdvancedStampData()) ...
class ZavfynAdvancedStampDetectionOpe : public ZavRiloShapeOperator {
 public:
  ZavfynAdvancedStampDetectionOpe(ZavGeoFactory* factory, const ZavTopData& data,
                                  std::unique_ptr<ZavfynAdvancedStampDetectionImpl> implementation);

  bool IsOnTopAdvancedStamp() const;
  bool IsOnBottomAdvancedStamp() const;
  std::unique_ptr<ZavfynAdvancedStampData> GetTopAdvancedStampData() const;  // null without one
  std::unique_ptr<ZavfynAdvancedStampData> GetBottomAdvancedStampData() const;

  ZavExtHoxReplay* IsRecordable(short&, short&) override { return nullptr; }

 private:
  ZavfynAdvancedStampDetectionImpl& Implementation() const;
};

// Throws an internal error when anything is missing.
std::unique_ptr<ZavfynAdvancedStampDetectionOpe> ZavCreateZavfynAdvancedStampDetectionOpe(
    ZavGeoFactory* factory, const ZavTopData& data, ZavBody* body, const ZavListPtrZavCellManifold& manifolds);
