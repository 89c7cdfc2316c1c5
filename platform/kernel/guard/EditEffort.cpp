#include "EditEffort.h"

#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <ctime>
#include <limits>
#include <utility>

#include "ResultKernel.h"

inline namespace kernel {

namespace {

thread_local double End = std::numeric_limits<double>::infinity();
thread_local double ByOthers = 0;
thread_local EditEffort::Watch* Watching = nullptr;

// A thread works no longer than time passes: until then nobody has to ask what it worked, which takes long.
using Clock = std::chrono::steady_clock;
thread_local Clock::time_point SpentAtTheEarliest;

}  // namespace

EditEffort::EditEffort(double seconds) : _EndBefore(End) {
  End = std::min(End, Worked() + seconds);
  SpentAtTheEarliest = {};
}

EditEffort::~EditEffort() {
  End = _EndBefore;
}

bool EditEffort::IsSpent() {
  if (IsStopped()) return true;
  if (End == std::numeric_limits<double>::infinity()) return false;
  const Clock::time_point now = Clock::now();
  if (now < SpentAtTheEarliest) return false;
  const double left = End - Worked();
  SpentAtTheEarliest = now + std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double>(left));
  return left <= 0;
}

void EditEffort::RefuseWhenSpent() {
  if (IsSpent()) throw KernelFailure(IsStopped() ? "The run was stopped." : "The edit takes too long.");
}

double EditEffort::Left(double own) {
  return IsStopped() ? 0 : std::clamp(End - Worked(), 0., own);
}

double EditEffort::Worked() {
  timespec time = {};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) + 1e-9 * static_cast<double>(time.tv_nsec) + ByOthers;
}

void EditEffort::AddWork(double seconds) {
  ByOthers += seconds;
  SpentAtTheEarliest = {};
}

EditEffort::Watch::Watch(std::function<bool()> wantsToStop)
    : _WantsToStop(std::move(wantsToStop)),
      _Outer(std::exchange(Watching, this)),
      _Process(getpid()),
      _Asked(std::chrono::steady_clock::now()) {}

EditEffort::Watch::~Watch() {
  Watching = _Outer;
}

bool EditEffort::Watch::IsOver() {
  constexpr std::chrono::milliseconds Often(50);
  const auto now = std::chrono::steady_clock::now();
  if (!_IsOver && now - _Asked >= Often && getpid() == _Process) {
    _Asked = now;
    _IsOver = _WantsToStop();
  }
  return _IsOver || (_Outer && _Outer->IsOver());
}

bool EditEffort::IsStopped() {
  return Watching && Watching->IsOver();
}

}  // namespace kernel
