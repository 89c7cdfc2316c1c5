#pragma once
#include "ZavLiveBody.h"

class ZavCellManifoldOffsetNavigator;

// Tells whether the offsets of a body are what they say: no skin is missing, each of its elements lies over one of the
// reference, and the skins are as far from each other as they should be.
class ZavRiloOffsetChecker {
 public:
  explicit ZavRiloOffsetChecker(ZavLiveBody& live) : _Live(live) {}
  int Run();                                                           // 0 when all are valid
  void ForgetBroken();                                                 // the offsets, not their faces
  const ZavListPtrZavFace& GetBrokenFaces() const { return _Broken; }  // at another distance, after the run

 private:
  bool IsComplete(const ZavCellManifoldOffsetNavigator& offset) const;
  bool IsAtDistance(const ZavCellManifoldOffsetNavigator& offset, short skin, ZavCellManifold& element) const;
  void AppendFacesElsewhere(const ZavCellManifoldOffsetNavigator& offset, ZavListPtrZavFace& faces) const;

  ZavLiveBody& _Live;
  ZavListPtrZavFace _Broken;
};
