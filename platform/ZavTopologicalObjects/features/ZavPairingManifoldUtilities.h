#pragma once
#include "ZavCellManifoldGroup.h"

// Faces that were recorded as the two sides of a wall. Nothing records them: whoever needs pairs finds them on the
// solid.
class ZavPairingManifoldUtilities {
 public:
  static ZavCellManifoldGroup* GetPairingManifoldGroup(const ZavLiveBody*, const ZavCell*) { return nullptr; }
  static ZavCellManifoldGroup* GetPairingManifoldGroup(const ZavLiveBody*, const ZavCellManifold*) { return nullptr; }
};
