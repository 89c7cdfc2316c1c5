#include "ZavDRepSeedCreator.h"

#include "ZavBody.h"
#include "ZavCellManifoldsManager.h"
#include "ZavHoxnull.h"
#include "ZavTopOpIntError.h"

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
  return body ? body->GetFactory() : nullptr;
}

HRESULT ZavWallBendDRepSeedCreator::CreateDRepSeeds() {
  throw ZavTopOpIntError(ZavTopOpIntError::NotImplemented, __FILE__, __LINE__);
}
