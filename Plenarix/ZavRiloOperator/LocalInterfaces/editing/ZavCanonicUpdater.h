#pragma once
#include "ZavManifoldUpdater.h"

// Planes that move, cylinders and spheres that get another radius: their faces are offset, those around follow.
class ZavCanonicUpdater : public ZavManifoldUpdater {
 public:
  using ZavManifoldUpdater::ZavManifoldUpdater;
  ZavPersistentBody* ModifyBRep(ZavPersistentBody* body, ZavfynPersistentContext* context) override;

 private:
  ZavPersistentBody* RollCornersAnew(ZavPersistentBody* body, ZavfynPersistentContext* context);
};

// Null for a body of no live infrastructure.
std::unique_ptr<ZavCanonicUpdater> ZavCreateCanonicUpdater(ZavPersistentBody* body,
                                                           const ZavListPtrZavDeclarativeManifold& features);
