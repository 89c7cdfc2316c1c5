#pragma once
#include "ZavManifoldUpdater.h"

// Drafts that get another angle or lean against another direction. They stay hinged where they are.
class ZavDraftManifoldUpdater : public ZavManifoldUpdater {
 public:
  using ZavManifoldUpdater::ZavManifoldUpdater;
  ZavPersistentBody* ModifyBRep(ZavPersistentBody* body, ZavfynPersistentContext* context) override;
};
