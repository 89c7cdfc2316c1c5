#pragma once
#include "ZavManifold.h"
#include "ZavRftObj.h"

class ZavLiveBody;
class ZavManifoldNavigator;
class ZavPersistentBody;

// Reads one feature from a body whose features were recognised, once.
class ZavBldFeatSpec : public ZavRftObj {
 public:
  using ZavRftObj::ZavRftObj;
  // The persistent body stands for the recognised one. A second call throws "TopOpIntInvalidInput".
  void SetNavigator(const ZavManifoldNavigator& navigator, const ZavLiveBody& recognised, ZavPersistentBody* body);

 protected:
  static ZavListPtrZavFace FacesOf(const ZavListPtrZavCellManifold& manifolds);
  virtual void Build(const ZavManifoldNavigator& navigator, const ZavLiveBody& recognised, ZavPersistentBody* body) = 0;

 private:
  bool _IsBuilt = false;
};
