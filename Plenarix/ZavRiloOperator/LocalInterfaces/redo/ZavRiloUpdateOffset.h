#pragma once
#include "ZavRiloRedoSpecificFeature.h"

class ZavCellManifoldOffsetNavigator;

// The first stage of a redo: brings the skins of offsets in line again after an edit has moved the one that lies on the
// reference. Walls get their old thickness back. Followers of other operators are left alone.
class ZavRiloUpdateOffset : public ZavRiloRedoSpecificFeature {
 public:
  using ZavRiloRedoSpecificFeature::ZavRiloRedoSpecificFeature;
  int RunPersistentOperator() override;  // without result when the edited body cannot be described

 private:
  ZavPersistentBody* BringInLine(const ZavCellManifoldOffsetNavigator& offset, ZavPersistentBody* initial,
                                 ZavPersistentBody* edited);
};
