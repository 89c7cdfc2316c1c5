#include "ZavHostProcess.h"

#include "CrashGuard.h"
#include "ResultKernel.h"

void ZavSurviveKernelCrashes(bool allowed) {
  AllowCopiesOfProcess(allowed);
}
bool ZavMaySurviveKernelCrashes() {
  return AreCopiesOfProcessAllowed();
}

bool ZavSurvives(const std::function<void()>& work, double seconds) {
  try {
    return SurvivesCrash(work, seconds);
  } catch (const KernelFailure&) {
    return false;
  }
}
