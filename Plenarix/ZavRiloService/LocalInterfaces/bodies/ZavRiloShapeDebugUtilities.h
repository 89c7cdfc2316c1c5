#pragma once
#include <string>

#include "ZavHoxVirtual.h"
#include "ZavListPtrTypes.h"

class ZavGeoFactory;
class ZavLiveBody;

// Shows features of a body as coloured bodies of their own while an edit is traced. They are removed with this object;
// the body that is being edited stays as it is.
class ZavRiloShapeDebugUtilities : public ZavHoxVirtual {
 public:
  explicit ZavRiloShapeDebugUtilities(ZavGeoFactory& factory) : _Factory(factory) {}
  ~ZavRiloShapeDebugUtilities() override;
  ZavRiloShapeDebugUtilities(const ZavRiloShapeDebugUtilities&) = delete;

  // Colours 0 to 15. With a check point the trace tells its name after each feature.
  void ShowCellPack(const ZavDeclarativeManifold* manifold, const ZavLiveBody* liveBody, int red, int green, int blue,
                    bool checkPoint = false, const std::string& name = "");
  void ShowCellPacks(const ZavListPtrZavDeclarativeManifold& manifolds, const ZavLiveBody* liveBody, int red, int green,
                     int blue, bool checkPoint = false, const std::string& name = "");

 private:
  ZavGeoFactory& _Factory;
  ZavListPtrZavBody _Shown;
};
