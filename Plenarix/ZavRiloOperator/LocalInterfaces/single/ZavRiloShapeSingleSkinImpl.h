#pragma once
#include <functional>

#include "ZavRiloShapeSingleModifyFaceImpl.h"
#include "ZavTopOperator.h"

// Base of the edits of one open skin or one wire. There are no features to take off: they work on the input as it is.
class ZavRiloShapeSingleSkinImpl : public ZavRiloShapeSingleModifyFaceImpl {
 public:
  ZavRiloShapeSingleSkinImpl(ZavGeoFactory* factory, const ZavListPtrZavBody& bodies,
                             ZavSoftwareConfiguration* configuration);
  ZavRiloShapeSingleSkinImpl(ZavGeoFactory* factory, const ZavListPtrZavPersistentBody& bodies,
                             ZavSoftwareConfiguration* configuration, ZavRiloInfra& infra);

 protected:
  int RunFirstPassSpecificPart() override { return 0; }
  Expectation GetExpectation() const override {  // several skins beside a solid
    return {.mayEmpty = true, .mayCut = true, .mayJoin = true, .mayPart = true};
  }
  void ComputeTouchedAreaData(const ZavCellManifoldPatternNavigator& pattern, ZavListPtrZavCell& cells,
                              std::vector<short>& instances) override {}  // all instances are edited at once

  // Runs one step on a body of the edit. Null when it refuses: the last error then names these cells of the input.
  using CreateStep = std::function<std::unique_ptr<ZavTopOperator>(const ZavTopData& data, ZavBody* body)>;
  ZavPersistentBody* RunStep(ZavPersistentBody* body, const ZavListPtrZavCell& cells, const CreateStep& create);
};
