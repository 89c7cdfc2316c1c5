#pragma once

class ZavBody;
class ZavDRepBehavior;
class ZavLiveBody;
class ZavSoftwareConfiguration;

// Whether a declarative representation and its body belong together.
class ZavLiveBodyChecker {
 public:
  enum Fault {
    Sound = 0,
    FaceWithoutManifold = 1,
    ManifoldWithoutCell = 2,    // a cell manifold holds no cell, or one of another body
    FeatureWithoutManifold = 3  // the same between declarative and cell manifolds
  };
  ZavLiveBodyChecker(const ZavSoftwareConfiguration*, const ZavDRepBehavior*) {}
  int CheckLiveBody(const ZavLiveBody* live, int = 0) const;  // the first fault; a missing representation is sound
  void RemoveLiveBody(ZavBody* body) const;
};
