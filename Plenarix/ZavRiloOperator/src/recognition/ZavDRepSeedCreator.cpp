/*
 * Keeps the seeds that were made and gives access to the body, live body and factory of the
 * output, reached through the manager.
 */
#include "ZavDRepSeedCreator.h"

#include "ZavBody.h"
#include "ZavCellManifoldsManager.h"
#include "ZavHoxnull.h"

void ZavDRepSeedCreator::GetCreatedSeeds(ZavListPtrZavDRepSeed& seeds) const {
  // The list gets plain pointers; the ownership stays with _Seeds.
  for (const auto& seed : _Seeds) seeds.Append(seed.get());
}

ZavCellManifoldsManager* ZavDRepSeedCreator::GetCellManifoldsManager() const {
  if (!_Manager) ZavHoxnull();
  return _Manager;
}
ZavBody* ZavDRepSeedCreator::GetOutputBody() const {
  return GetCellManifoldsManager() ? _Manager->GetOutputBody() : nullptr;
}
ZavLiveBody* ZavDRepSeedCreator::GetOutputLiveBody() const {
  return GetCellManifoldsManager() ? _Manager->GetOutputLiveBody() : nullptr;
}
ZavGeoFactory* ZavDRepSeedCreator::GetFactory() const {
  const ZavBody* body = GetOutputBody();
  // Without a body there is a null factory, which callers have to expect.
  return body ? body->GetFactory() : nullptr;
}
