#pragma once
#include "Solids.h"
#include "ZavCreateAdvancedBRepToDRepOperator.h"

// The body with what an application wants to know of it; null when that fails.
inline ZavBody* Recognised(Scene& scene, ZavBody* body, int application = ZavDRepBehavior::Patterns) {
  const auto op = ZavCreateAdvancedBRepToDRepOperator(&scene.factory, &scene.topData, body, application);
  return op && op->Run() == 0 ? op->GetResult() : nullptr;
}
