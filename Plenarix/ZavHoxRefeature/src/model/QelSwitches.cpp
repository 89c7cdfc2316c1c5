/*
 * Answers two switches from environment variables, read once during static initialisation, so
 * later changes have no effect.
 */
#include "QelSwitches.h"

namespace {
const bool ProfileOriginDisabled = ZavGetEnv("K3R_R7Q_DisableAnyProfileOrigin") != nullptr;
const bool SketchesAsWires = ZavGetEnv("K3R_R7Q_ProfileZavWire") != nullptr;
}  // namespace

bool QelIsProfileOriginDisabled() {
  return ProfileOriginDisabled;
}
bool QelReadsSketchesAsWires() {
  return SketchesAsWires;
}
