/*
 * Creates the updater for a body and its features through the shared factory template.
 */
#include "ZavDatumUpdater.h"

std::unique_ptr<ZavDatumUpdater> ZavCreateDatumUpdater(ZavPersistentBody* body,
                                                       const ZavListPtrZavDeclarativeManifold& features) {
  return ZavManifoldUpdater::Create<ZavDatumUpdater>(body, features);
}
