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
    const auto inTime = [&] {
      EndCopyAfter(seconds);
      work();
    };
    return SurvivesCrash(inTime, seconds);
  } catch (const KernelFailure&) {
    return false;
  }
}
