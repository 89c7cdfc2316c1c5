#pragma once
#include "ZavLiveBody.h"

// Tells whether the patterns of a body are what they say: every instance that counts as active is there and no other,
// and each of its elements repeats one of the reference.
//
//   if (ZavRiloPatternChecker(live).Run() != ZavRiloPatternChecker::Valid) ...
class ZavRiloPatternChecker {
 public:
  enum Answer : int { Valid = 0, Invalid = 1, WrongNumberOfInstances = 11 };
  explicit ZavRiloPatternChecker(ZavLiveBody& live) : _Live(live) {}
  int Run() const;

 private:
  ZavLiveBody& _Live;
};
