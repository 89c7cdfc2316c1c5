#pragma once
#include <memory>
#include <vector>

#include "ZavDRepCreator.h"
#include "ZavHoxVirtual.h"

class ZavBody;
class ZavCellManifoldsManager;
class ZavGeoFactory;

// Finds seeds on the output of a manager. They live as long as it does.
class ZavDRepSeedCreator : public ZavHoxVirtual {
 public:
  virtual HRESULT CreateDRepSeeds() { return E_FAIL; }

  void SetCellManifoldsManager(ZavCellManifoldsManager* manager) { _Manager = manager; }
  void SetDRepSoil(ZavDRepSoil* soil) { _Soil = soil; }
  ZavDRepSoil* GetDRepSoil() const { return _Soil; }
  void GetCreatedSeeds(ZavListPtrZavDRepSeed& seeds) const;  // appends

 protected:
  void AppendSeed(std::unique_ptr<ZavDRepSeed> seed) { _Seeds.push_back(std::move(seed)); }
  void DeleteSeeds() { _Seeds.clear(); }
  // Null, and reported, without manager.
  ZavCellManifoldsManager* GetCellManifoldsManager() const;
  ZavBody* GetOutputBody() const;
  ZavLiveBody* GetOutputLiveBody() const;
  ZavGeoFactory* GetFactory() const;

 private:
  ZavCellManifoldsManager* _Manager = nullptr;
  std::vector<std::unique_ptr<ZavDRepSeed>> _Seeds;
  ZavDRepSoil* _Soil = nullptr;
};
