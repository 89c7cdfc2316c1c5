#pragma once
#include <vector>

#include "ZavManifold.h"
#include "ZavManifoldUpdater.h"
#include "ZavfynDraftContext.h"

// Drafts that get another angle or lean against another direction. They stay hinged where they are. The other side of a
// wall leans along.
class ZavDraftManifoldUpdater : public ZavManifoldUpdater {
 public:
  using ZavManifoldUpdater::ZavManifoldUpdater;
  ZavPersistentBody* ModifyBRep(ZavPersistentBody* body, ZavfynPersistentContext* context) override;

 private:
  ZavfynDraftInputData::Data GetWanted(const ZavDraftManifold& draft, ZavPersistentBody* body) const;
  std::vector<ZavfynDraftInputData::Data> GetWantedAcross(const ZavDraftManifold& draft, ZavPersistentBody* body) const;
};
