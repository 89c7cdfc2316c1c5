#pragma once
#include "ZavRiloRedoSpecificFeature.h"

// Puts patterns back that came off as a whole. Instances return as they were, each where it stood: what went through
// its support does so again, however thick that is now. Edits of a pattern itself change all instances in place and do
// not come here.
class ZavRiloRedoPattern : public ZavRiloRedoSpecificFeature {
 public:
  using ZavRiloRedoSpecificFeature::ZavRiloRedoSpecificFeature;
  ZavRiloRedoPattern* GetAsRedoPattern() override { return this; }
  int RunPersistentOperator() override;

 private:
  // Instances of one pattern that came off the same body.
  struct Pattern {
    ZavCellManifoldGroup* group;
    ZavPersistentBody* before;
    ZavListPtrZavCellManifoldGroup instances;
  };
  std::vector<Pattern> GroupPatternFollowers() const;
};
