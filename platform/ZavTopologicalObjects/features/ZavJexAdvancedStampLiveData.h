#pragma once
#include "ZavManifold.h"

// A stamp that was found on a live body, by what its elements are. The support is empty when that is not a single face.
struct ZavJexAdvancedStampLiveData {
  ZavListPtrZavCellManifold top, fillets, drafts, support;
  double filletRadius = 0;                                   // 0 for a sharp rim
  ZavListPtrZavCellManifold GetStampCellManifolds() const {  // all but the support
    ZavListPtrZavCellManifold all = top;
    all.Append(fillets);
    all.Append(drafts);
    return all;
  }
  bool operator==(const ZavJexAdvancedStampLiveData&) const = default;
};
