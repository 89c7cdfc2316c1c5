#pragma once
#include "ZavBldFeatSpec.h"
#include "ZavRftHole.h"

class ZavHoleNavigator;

// Reads a plain hole: one diameter, one face in which it begins, and a flat end or none.
class ZavBldFeatSpecHoleBasic : public ZavBldFeatSpec {
 public:
  explicit ZavBldFeatSpecHoleBasic(ZavTopRftContainer& container) : ZavBldFeatSpec(container, HoleBuilder) {}
  static bool IsBasicHole(const ZavHoleNavigator& hole);

  const ZavRftHole& GetHole() const { return _Hole; }

 private:
  void Build(const ZavManifoldNavigator& navigator, const ZavLiveBody& recognised, ZavPersistentBody* body) override;
  ZavRftHole _Hole;
};
