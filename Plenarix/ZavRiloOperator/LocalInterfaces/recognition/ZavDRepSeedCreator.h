#pragma once
#include "HRESULT.h"
#include "ZavHoxVirtual.h"
#include "ZavListPtrTypes.h"

class ZavCellManifoldsManager;
class ZavDRepSoil;
class ZavGeoFactory;
class ZavLiveBody;

// Finds seeds on the output of a manager. The seeds are the caller's.
class ZavDRepSeedCreator : public ZavHoxVirtual {
 public:
  virtual HRESULT CreateDRepSeeds() { return E_FAIL; }

  void SetCellManifoldsManager(ZavCellManifoldsManager* manager) { _Manager = manager; }
  void SetDRepSoil(ZavDRepSoil* soil) { _Soil = soil; }
  ZavDRepSoil* GetDRepSoil() const { return _Soil; }
  void GetCreatedSeeds(ZavListPtrZavDRepSeed& seeds) const { seeds.Append(_Seeds); }

 protected:
  void AppendSeed(ZavDRepSeed* seed) { _Seeds.Append(seed); }
  // Null, and reported, without manager.
  ZavCellManifoldsManager* GetCellManifoldsManager() const;
  ZavBody* GetOutputBody() const;
  ZavLiveBody* GetOutputLiveBody() const;
  ZavGeoFactory* GetFactory() const;

 private:
  ZavCellManifoldsManager* _Manager = nullptr;
  ZavListPtrZavDRepSeed _Seeds;
  ZavDRepSoil* _Soil = nullptr;
};

// Walls and bends of a folded sheet. Not recognised yet: a run says so.
class ZavWallBendDRepSeedCreator : public ZavDRepSeedCreator {
 public:
  HRESULT CreateDRepSeeds() override;
};
