/*
 * Links the run of an operator to its Compute: the implementation that the front owns calls back
 * into that same front.
 */
#include "ZavBodyOperator.h"

struct ZavBodyOperator::Implementation : ZavExtTopOperator {
  Implementation(ZavBodyOperator& front, ZavGeoFactory* factory, const ZavTopData& data)
      : ZavExtTopOperator(factory, data.GetSoftwareConfiguration()), front(front) {}
  int RunOperator() override {
    // Cleared first, so that a Compute that throws leaves no result of an earlier run.
    SetResult(nullptr);
    SetResult(front.Compute());
    return 0;
  }
  ZavBodyOperator& front;
};

ZavBodyOperator::ZavBodyOperator(ZavGeoFactory* factory, const ZavTopData* data)
    : ZavTopOperator(factory, data ? *data : ZavTopData(nullptr),
                     std::make_unique<Implementation>(*this, factory, data ? *data : ZavTopData(nullptr))) {}
