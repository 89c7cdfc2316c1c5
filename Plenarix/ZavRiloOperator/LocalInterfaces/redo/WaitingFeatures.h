#pragma once
#include "ZavBoneFollowerPersistentFaceStructure.h"

class ZavGeoFactory;
class ZavMathStream;
class ZavRiloInfra;

// What waits for the redo of an operator beside the ribbons that return, in its record: instances of patterns, drafts,
// stamps, tops that are kept, walls, ribbons that stay off, and the values that the edit wants. Each kind stands behind
// the fields that every record has, under a name of its own, and only where there is some.
//
//   const WaitingFeatures others(infra, number);
//   for (ZavBody* body : others.GetBodies()) AddInputBody(body);  // beside those of the removals
//   others.Write(stream, input);
//   others.Read(stream, factory, input);  // in another process, where all bodies and ribbons are known again
class WaitingFeatures {
 public:
  using Followers = ZavListPtrZavRiloContextualFeatureFollower;
  WaitingFeatures(ZavRiloInfra& infra, int numOperatorId) : _Infra(infra), _NumOperatorId(numOperatorId) {}

  Followers GetThoseOff() const;  // that came off; others follow the edit in place
  ZavListPtr<ZavBody> GetBodies() const;
  void Write(ZavMathStream& stream, ZavPersistentBody* input) const;
  void Read(ZavMathStream& stream, const ZavGeoFactory& factory, ZavPersistentBody* input) const;

 private:
  void WriteRoundsAcross(ZavMathStream& stream, ZavPersistentBody* input) const;
  void ReadRoundsAcross(ZavMathStream& stream, const ZavGeoFactory& factory, ZavPersistentBody* input) const;

  ZavRiloInfra& _Infra;
  const int _NumOperatorId;
};
