// A mesher that can do nothing but sweep, as a library of its own.

#include "SweepRules.h"
#include "ZavfynBodyUtil.h"
#include "ZavfynKestrumMeshabilityChecker.h"

namespace {

class SweepingMesher : public ZavfynKestrumMeshabilityChecker {
 public:
  bool CheckMeshability(ZavBody* body) override {
    ZavListPtrZavCell cells;
    ZavListPtrZavBody volumes;
    body->GetAllCells(3, cells);
    for (ZavCell* cell : cells) volumes.Append(ZavfynBodyUtil::CreateBodyByExtract({cell}, body));
    return std::all_of(volumes.begin(), volumes.end(),
                       [&](const ZavBody* volume) { return !SweepsByTheRules(volume, volumes).empty(); });
  }
};

}  // namespace

extern "C" ZavfynKestrumMeshabilityChecker* ZavCreatefynTstKestrumMeshabilityChecker(ZavGeoFactory*) {
  return new SweepingMesher;
}
