/*
 * Runs a seed creator chosen by the type of the DRep creator, then hands the seeds and the output
 * live body to that creator, which builds the result.
 */
#include "ZavDRepSeedAgent.h"

#include "ZavCellManifoldsManager.h"
#include "ZavDRepCreator.h"
#include "ZavError.h"
#include "ZavWallBendDRepSeedCreator.h"

std::unique_ptr<ZavDeclarativeManifoldAgent> ZavDRepSeedAgent::Clone() const {
  return std::make_unique<ZavDRepSeedAgent>(_Infra);
}

void ZavDRepSeedAgent::CreateDrepSeedCreator() {
  // Without a DRep creator nothing is made here, and CreateImageManifolds fails if no seed creator
  // is there.
  if (!_Creator) return;
  if (_Creator->GetType() == ZavDRepCreator::WallAndBend) {
    if (_Soil && !_Soil->Check()) ZAV_THROW(InvalidInternalData);
    _SeedCreator = std::make_unique<ZavWallBendDRepSeedCreator>();
  }
  if (!_SeedCreator || !GetManager()) ZAV_THROW(InvalidInternalData);
  _SeedCreator->SetDRepSoil(_Soil);
  _SeedCreator->SetCellManifoldsManager(GetManager());
}

HRESULT ZavDRepSeedAgent::CreateImageManifolds() {
  CreateDrepSeedCreator();
  if (!_SeedCreator) return E_FAIL;
  const HRESULT found = _SeedCreator->CreateDRepSeeds();
  ZavListPtrZavDRepSeed seeds;
  if (found == S_OK) _SeedCreator->GetCreatedSeeds(seeds);
  _Creator->SetOutputLiveBody(GetManager()->GetOutputLiveBody());
  // After a failed search the DRep creator gets an empty list and does not run; the status of the
  // search is returned.
  _Creator->SetSeeds(seeds);
  return found == S_OK ? _Creator->CreateDRep() : found;
}
