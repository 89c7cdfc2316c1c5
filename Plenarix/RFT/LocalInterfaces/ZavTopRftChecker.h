#pragma once
#include "ZavRftObj.h"

class ZavBody;

// Judges a body on which a feature was put back, by the body that had it first and the one without it.
class ZavTopRftChecker : public ZavRftObj {
 public:
  ZavTopRftChecker(ZavTopRftContainer& container, const ZavBody* before, const ZavBody* without)
      : ZavRftObj(container, Checker), _Before(before), _Without(without) {}
  // As much material, in as many faces.
  bool Check(const ZavBody* again) const;

 private:
  const ZavBody *_Before, *_Without;
};
