#pragma once
#include "ZavCellManifoldGroup.h"

// Groups on a representation in place, as agents make them while it is being built.
class ZavCellManifoldGroupUtilities {
 public:
  // The group belongs to the representation. The attribute may be null.
  static ZavCellManifoldGroup* AddGroup(ZavLiveBody& live, const ZavCellManifoldGroupLayer* layer,
                                        const ZavListPtrZavCellManifold& manifolds,
                                        const ZavListPtrZavCellManifoldGroup& children = {},
                                        const SharedPtr<ZavManifoldAttribute>& attribute = {});
  static void RemoveGroupWithAllChildren(ZavLiveBody& live, ZavCellManifoldGroup* group);
  static void RemoveGroups(ZavLiveBody& live, const ZavCellManifoldGroupLayer* layer);
};
