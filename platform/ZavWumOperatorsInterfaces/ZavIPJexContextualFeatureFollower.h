#pragma once
#include "ZavHoxVirtual.h"

class ZavRiloContextualFeatureFollower;

// One feature that was taken off a plain body, for whoever wants to have it back. Valid as long as the operator that
// took it off.
class ZavIPJexContextualFeatureFollower : public ZavHoxVirtual {
 public:
  virtual bool GetLiveFollower(ZavRiloContextualFeatureFollower*& follower) const = 0;  // false, and null, without one
};
