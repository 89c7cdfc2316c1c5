#pragma once
#include <array>
#include <optional>

#include "ZavBodyOperator.h"
#include "ZavMathLine.h"

class ZavFormNavigator;
class ZavLiveBody;

// Makes the flat closed profile from which a recognised feature can be swept again, one feature after the other. It
// lies where the feature begins; of a turned feature it is the half-section. No result for a feature without one.
//
//   auto elements = ZavCreateConstructionElementsForFeature(&factory, &data, liveBody);
//   elements->SetCurrentDRepNavigator(group->GetAsNotchNavigatorInterface());
//   if (elements->Run() == 0) profile = elements->GetResult();
class ZavTopConstructionElementsForFeature : public ZavBodyOperator {
 public:
  ZavTopConstructionElementsForFeature(ZavGeoFactory* factory, const ZavTopData* data, ZavLiveBody*)
      : ZavBodyOperator(factory, data) {}
  void SetCurrentDRepNavigator(const ZavFormNavigator* feature) { _Feature = feature; }
  // Surfaces on which the feature begins and ends, where these are not flat ones across it. The caller gets the bodies.
  struct End {
    ZavBody* profile;  // an open line, which is swept along the axis or turned about it, or the surface itself
    ZavMathLine axis;
    double amount;  // a length, or radians; 0 for the surface itself
    bool isTurned;
  };
  std::array<std::optional<End>, 2> CreateEnds();

 protected:
  ZavBody* Compute() override;

 private:
  const ZavFormNavigator* _Feature = nullptr;
};

inline std::unique_ptr<ZavTopConstructionElementsForFeature> ZavCreateConstructionElementsForFeature(
    ZavGeoFactory* factory, const ZavTopData* data, ZavLiveBody* liveBody) {
  return ZavCreateBodyOperator<ZavTopConstructionElementsForFeature>(factory, data, liveBody);
}
