#include "ZavHostProcess.h"

#include <atomic>

static std::atomic<bool> Allowed = false;

void ZavSurviveKernelCrashes(bool allowed) {
  Allowed = allowed;
}
bool ZavMaySurviveKernelCrashes() {
  return Allowed;
}
