/*
 * Keeps a sum of work per thread and compares it with the end that the innermost block allows.
 * Blocks nest: each constructor saves the former value and its destructor puts it back, so that
 * they must end in the reverse order of their beginning. Watches and deadlines form chains in the
 * same manner, and a deadline stops searches through a watch of its own.
 */
#include "EditEffort.h"

#include <unistd.h>

#include <ctime>

#include "KernelBasics.h"
#include "ResultKernel.h"

inline namespace kernel {

namespace {

constexpr double Never = std::numeric_limits<double>::infinity();

thread_local double Spent = 0, End = Never;
thread_local EditEffort::Watch* Watching = nullptr;
thread_local EditEffort::Deadline* Running = nullptr;

double ProcessorTime() {
  timespec time = {};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) + 1e-9 * static_cast<double>(time.tv_nsec);
}

}  // namespace

// The outermost one counts from nothing: the sums of an edit are the same to the last bit, whatever came before it.
EditEffort::EditEffort(double work) : _EndBefore(End), _SpentBefore(End == Never ? std::exchange(Spent, 0) : 0) {
  // An inner block can only bring the end nearer: with 4 spent and an end at 10, one of 3 ends at
  // 7, one of 20 still at 10.
  End = std::min(End, Spent + work);
}

EditEffort::~EditEffort() {
  End = _EndBefore;
  // Adds nothing for an inner block, whose work thus stays in the sum of the outer one.
  Spent += _SpentBefore;
}

bool EditEffort::IsSpent() {
  return IsStopped() || Spent >= End;
}

void EditEffort::RefuseWhenSpent() {
  if (IsSpent()) throw KernelFailure(IsStopped() ? ZavRefusal::Stopped : ZavRefusal::TakesTooLong);
}

double EditEffort::Left(double own) {
  return IsStopped() ? 0 : std::clamp(End - Spent, 0., own);
}

double EditEffort::Worked() {
  return Spent;
}

void EditEffort::Spend(double work) {
  Spent += work;
}

void EditEffort::GoOnFrom(double worked) {
  Spent = worked;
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
  // A yes is kept and not asked for again. The first question comes 50 ms after the watch began at
  // the earliest.
  if (!_IsOver && now - _Asked >= Often && getpid() == _Process) {
    _Asked = now;
    _IsOver = _WantsToStop();
  }
  return _IsOver || (_Outer && _Outer->IsOver());
}

bool EditEffort::IsStopped() {
  return Watching && Watching->IsOver();
}

// An inner deadline takes over the start of the outer one, so that it gives no new time to a run
// inside of a run.
EditEffort::Deadline::Deadline()
    : _Outer(std::exchange(Running, this)),
      _Start(_Outer ? _Outer->_Start : ProcessorTime()),  // to ask the system takes a while
      _Watch([this] { return _HasPassed = _HasPassed || ProcessorTime() - _Start > Longest; }) {}

EditEffort::Deadline::~Deadline() {
  Running = _Outer;
}

void EditEffort::Deadline::Pass() {
  for (Deadline* each = Running; each; each = each->_Outer) each->_HasPassed = true;
}

}  // namespace kernel
