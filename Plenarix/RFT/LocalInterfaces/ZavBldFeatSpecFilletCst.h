#pragma once
#include "ZavBldFeatSpec.h"
#include "ZavRftRibbon.h"

class ZavManifoldRibbonNavigatorInterface;

// Reads a fillet of one radius. Patches in its corners belong to every fillet that meets there.
class ZavBldFeatSpecFilletCst : public ZavBldFeatSpec {
 public:
  explicit ZavBldFeatSpecFilletCst(ZavTopRftContainer& container) : ZavBldFeatSpec(container, FilletBuilder) {}
  // Whether it is a fillet that a radius and its edges describe.
  static bool IsConstantFillet(const ZavManifoldRibbonNavigatorInterface& ribbon);

  const ZavRftRibbon& GetRibbon() const { return _Ribbon; }
  double GetRadius() const { return _Ribbon.radius; }

 private:
  void Build(const ZavManifoldNavigator& navigator, const ZavLiveBody& recognised, ZavPersistentBody* body) override;
  ZavRftRibbon _Ribbon;
};
