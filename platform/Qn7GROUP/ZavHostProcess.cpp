#include "ZavHostProcess.h"

#include <atomic>

#include "CrashGuard.h"
#include "ResultKernel.h"

static std::atomic<bool> Allowed = false;

void ZavSurviveKernelCrashes(bool allowed) {
  Allowed = allowed;
}
bool ZavMaySurviveKernelCrashes() {
  return Allowed;
}

bool ZavSurvives(const std::function<void()>& work, double seconds) {
  try {
    return SurvivesCrash(work, seconds);
  } catch (const KernelFailure&) {
    return false;
  }
}
