#pragma once
#include "ZavRiloRedoSpecificFeature.h"

class ZavRiloOffsetFollower;

// The first stage of a redo: brings the skins of offsets in line again after an edit has moved one of them. Walls get
// their old thickness back, but where the caller has edited both sides. Followers of other operators are left alone.
class ZavRiloUpdateOffset : public ZavRiloRedoSpecificFeature {
 public:
  using ZavRiloRedoSpecificFeature::ZavRiloRedoSpecificFeature;
  int RunPersistentOperator() override;  // without result when the edited body cannot be described

 private:
  ZavPersistentBody* BringInLine(const ZavRiloOffsetFollower& follower, ZavPersistentBody* edited);
  ZavPersistentBody* MendWalls(const ZavRiloOffsetFollower& follower, ZavPersistentBody* edited);
};
