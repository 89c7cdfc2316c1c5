#pragma once
#include <memory>

#include "ZavHoxVirtual.h"

class ZavBody;
class ZavGeoFactory;

// Says whether a partitioned body can be meshed. A mesher implements it in a library of its own, named
// "ZavfynMeshabilityChecker", which exports
//
//   extern "C" ZavfynKestrumMeshabilityChecker* ZavCreatefynTstKestrumMeshabilityChecker(ZavGeoFactory* factory);
class ZavfynKestrumMeshabilityChecker : public ZavHoxVirtual {
 public:
  virtual bool CheckMeshability(ZavBody* body) = 0;
};

// Null when there is no such library. It is looked for again at every call, until it is there.
std::unique_ptr<ZavfynKestrumMeshabilityChecker> ZavCreatefynKestrumMeshabilityChecker(ZavGeoFactory* factory);
