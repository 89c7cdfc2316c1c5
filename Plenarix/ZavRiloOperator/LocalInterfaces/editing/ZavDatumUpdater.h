#pragma once
#include "ZavManifoldUpdater.h"

// Features that no other updater takes: their values are offered, and whoever builds them again reads the new ones.
class ZavDatumUpdater : public ZavManifoldUpdater {
 public:
  using ZavManifoldUpdater::ZavManifoldUpdater;
};

// Null for a body of no live infrastructure.
std::unique_ptr<ZavDatumUpdater> ZavCreateDatumUpdater(ZavPersistentBody* body,
                                                       const ZavListPtrZavDeclarativeManifold& features);
