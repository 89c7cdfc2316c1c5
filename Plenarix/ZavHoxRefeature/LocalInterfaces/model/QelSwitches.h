#pragma once
#include "ZavfynProjectPilot.h"

// What the environment of the process asks of the reconstruction, read once.

// Measures profiles from the origin of space instead of the center of their plane.
inline bool QelIsProfileOriginDisabled() {
  static const bool disabled = ZavGetEnv("K3R_R7Q_DisableAnyProfileOrigin") != nullptr;
  return disabled;
}
