#pragma once
#include <memory>

#include "ZavManifold.h"
#include "ZavTopOperator.h"

class ZavMinimalRibbonFinderImpl;

// Of fillets that are to come off, those that can do so by themselves: plain ribbons with free ends, or with corners
// whose ribbons are all alike, and with nothing that runs on from a free end. Each comes with its corners.
//
//   const auto finder = ZavCreateMinimalRibbonFinderOpe(factory, &data, body, fillets);
//   if (finder->Run() == 0) finder->GetListOfMinimalRibbonDM(first);
class ZavMinimalRibbonFinderOpe : public ZavTopOperator {
 public:
  ZavMinimalRibbonFinderOpe(ZavGeoFactory* factory, const ZavTopData& data,
                            std::unique_ptr<ZavMinimalRibbonFinderImpl> implementation);
  void GetListOfMinimalRibbonDM(ZavListPtrZavDeclarativeManifold& ribbons) const;
  static const ZavString* GetDefaultOperatorId();
};

// Null, and noted, without factory, data or body. A body that has no declarative representation makes the run fail.
std::unique_ptr<ZavMinimalRibbonFinderOpe> ZavCreateMinimalRibbonFinderOpe(
    ZavGeoFactory* factory, const ZavTopData* data, ZavBody* body, const ZavListPtrZavDeclarativeManifold& fillets);
