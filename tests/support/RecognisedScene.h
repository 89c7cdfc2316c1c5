/*
 * Runs feature recognition on a body and looks up the feature of the face nearest to a point.
 */
#pragma once
#include "Solids.h"
#include "ZavBRepToDRepOperator.h"
#include "ZavLiveBody.h"

// A scene whose bodies know their features.
class RecognisedScene : public Scene {
 public:
  ZavBody* Recognised(ZavBody* body) {
    const std::unique_ptr<ZavBRepToDRepOperator> op(ZavCreateBRepToDRepOperator(&factory, &topData, body));
    return op->Run() == 0 ? op->GetResult() : nullptr;
  }
  // Asks the live body, so the body has to have one.
  ZavDeclarativeManifold* FeatureAt(const ZavBody* body, const ZavMathPoint& at) const {
    return body->GetLiveBody()->GetDeclarativeManifold(FaceAt(body, at));
  }
  // Null when the face has no feature.
  ZavBoneFillet* FilletAt(const ZavBody* body, const ZavMathPoint& at) const {
    ZavDeclarativeManifold* feature = FeatureAt(body, at);
    return feature ? feature->GetAsBoneFillet() : nullptr;
  }
};
