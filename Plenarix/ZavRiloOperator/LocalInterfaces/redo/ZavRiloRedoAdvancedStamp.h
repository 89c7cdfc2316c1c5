#pragma once
#include "ZavRiloRedoSpecificFeature.h"

class ZavJexAdvancedStampFollower;

// Puts stamps back that came off as a whole. They keep their shape and stand on their support where it is now; one
// whose top the edit has changed is built anew from that.
class ZavRiloRedoAdvancedStamp : public ZavRiloRedoSpecificFeature {
 public:
  using ZavRiloRedoSpecificFeature::ZavRiloRedoSpecificFeature;
  ZavRiloRedoAdvancedStamp* GetAsRedoAdvancedStamp() override { return this; }
  int RunPersistentOperator() override;

 private:
  ZavPersistentBody* PasteNewStamp(ZavPersistentBody* body, const ZavJexAdvancedStampFollower& follower);
};
