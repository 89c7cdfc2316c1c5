/*
 * Holds one deadline per thread, on a clock of its own processor time plus the work added for
 * others. Nested efforts can bring the deadline nearer but not put it off, and each destructor
 * restores the one before.
 */
#include "EditEffort.h"

#include <algorithm>
#include <ctime>
#include <limits>

#include "ResultKernel.h"

namespace {

thread_local double End = std::numeric_limits<double>::infinity();
thread_local double ByOthers = 0;

}  // namespace

EditEffort::EditEffort(double seconds) : _EndBefore(End) {
  // With 4 seconds left outside, asking for 10 leaves 4.
  End = std::min(End, Worked() + seconds);
}

EditEffort::~EditEffort() {
  End = _EndBefore;
}

bool EditEffort::IsSpent() {
  return Worked() >= End;
}

void EditEffort::RefuseWhenSpent() {
  if (IsSpent()) throw KernelFailure("The edit takes too long.");
}

double EditEffort::Left(double own) {
  return std::clamp(End - Worked(), 0., own);
}

double EditEffort::Worked() {
  timespec time = {};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) + 1e-9 * static_cast<double>(time.tv_nsec) + ByOthers;
}

void EditEffort::AddWork(double seconds) {
  ByOthers += seconds;
}
