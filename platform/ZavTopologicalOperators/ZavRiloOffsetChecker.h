#pragma once
#include "ZavLiveBody.h"

// Tells whether the offsets of a body are what they say: no skin is missing, and each of its elements lies over one of
// the reference.
class ZavRiloOffsetChecker {
 public:
  explicit ZavRiloOffsetChecker(ZavLiveBody& live) : _Live(live) {}
  int Run() const;  // 0 when all are valid

 private:
  ZavLiveBody& _Live;
};
