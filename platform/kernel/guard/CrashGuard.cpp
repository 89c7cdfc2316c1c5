#include "CrashGuard.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <cmath>
#include <csignal>
#include <exception>
#include <memory>
#include <vector>

#include "EditEffort.h"
#include "ResultKernel.h"

inline namespace kernel {

static std::atomic<bool> MayCopy = false;

void AllowCopiesOfProcess(bool allowed) {
  MayCopy = allowed;
}
bool AreCopiesOfProcessAllowed() {
  return MayCopy;
}

namespace {

void EndAfter(__itimer_which clock, double seconds) {
  itimerval when = {};
  when.it_value.tv_sec = static_cast<time_t>(seconds);
  when.it_value.tv_usec = 1 + static_cast<suseconds_t>((seconds - std::floor(seconds)) * 999'998);
  setitimer(clock, &when, nullptr);
}

// The host's handlers, and what it has not written yet, are no business of the rehearsal.
void LeaveTheHost() {
  sigset_t all;
  sigfillset(&all);
  for (int number = 1; number < NSIG; number++) signal(number, SIG_DFL);
  sigprocmask(SIG_UNBLOCK, &all, nullptr);
  const int nowhere = open("/dev/null", O_WRONLY);
  for (int output : {STDOUT_FILENO, STDERR_FILENO}) dup2(nowhere, output);
  const rlimit none = {};
  setrlimit(RLIMIT_CORE, &none);
}

enum class Outcome : char { Unknown, Running, WentWell, Failed, Crashed, NeverEnded, Hopeless };

// What a copy tells of the calls.
struct Notes {
  static constexpr size_t MOST = 10'000;
  std::atomic<size_t> calls = 0;
  std::atomic<bool> isComplete = false;
  std::atomic<Outcome> outcomes[MOST] = {};
};

// Waits for the copy to end, and counts what it worked. Where the host takes the news of its children away, that is as
// long as it took.
int EndOf(pid_t copy) {
  const auto start = std::chrono::steady_clock::now();
  int status = 0;
  rusage worked = {};
  pid_t ended = 0;
  while ((ended = wait4(copy, &status, 0, &worked)) < 0 && errno == EINTR) {
  }
  const auto seconds = [](const timeval& time) { return double(time.tv_sec) + 1e-6 * double(time.tv_usec); };
  const std::chrono::duration<double> passed = std::chrono::steady_clock::now() - start;
  EditEffort::AddWork(ended == copy ? seconds(worked.ru_utime) + seconds(worked.ru_stime) : passed.count());
  return status;
}

// Ends the copy when it works too long, or waits for ever: another thread may have held a lock when it was made.
void LimitCopy() {
  constexpr double LONGEST = 60;
  const double seconds = EditEffort::Left(LONGEST);
  EndAfter(ITIMER_PROF, 0.01 + 1.1 * seconds);  // searches that heed their time end by themselves
  EndAfter(ITIMER_REAL, 10 + 10 * seconds);
}

bool IsGood(Outcome outcome) {
  if (outcome == Outcome::Hopeless) throw HopelessWork("the kernel has no sound answer");
  if (outcome != Outcome::NeverEnded) return outcome == Outcome::WentWell;
  EditEffort::RefuseWhenSpent();
  throw KernelFailure("the kernel does not come to an end");
}

class Stage {
 public:
  bool Run(const std::function<void()>& work, double patience, const std::function<bool()>& succeeded);
  bool IsCopy() const { return _Notes; }
  void End() const {
    if (!_Notes) return;
    _Notes->isComplete = true;
    _exit(0);
  }

 private:
  void SendCopy(size_t call);
  void Learn(const Notes& notes, size_t call, bool isLate);
  bool Rehearse(size_t call, const std::function<void()>& work, double patience,
                const std::function<bool()>& succeeded);
  Outcome OutcomeOf(size_t call) const { return call < _Known.size() ? _Known[call] : Outcome::Unknown; }

  size_t _Calls = 0;
  std::vector<Outcome> _Known;  // what copies told
  Notes* _Notes = nullptr;      // in a copy: what it tells
};

bool Stage::Run(const std::function<void()>& work, double patience, const std::function<bool()>& succeeded) {
  const size_t call = _Calls++;
  if (call >= Notes::MOST) throw KernelFailure("the kernel is asked too often");
  while (!_Notes && OutcomeOf(call) == Outcome::Unknown) SendCopy(call);
  if (OutcomeOf(call) == Outcome::Unknown) return Rehearse(call, work, patience, succeeded);
  if (!IsGood(OutcomeOf(call))) return false;
  work();
  return true;
}

// The copy returns from here, too, and goes on with the call.
void Stage::SendCopy(size_t call) {
  void* const shared = mmap(nullptr, sizeof(Notes), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  if (shared == MAP_FAILED) throw KernelFailure("there is no memory to try the work first");
  Notes* const notes = new (shared) Notes;
  const double worked = EditEffort::Worked();
  const pid_t copy = fork();
  if (copy == 0) {
    _Notes = notes;
    EditEffort::AddWork(worked - EditEffort::Worked());  // the clock of a new process starts at nothing
    return LeaveTheHost();
  }
  const int status = copy > 0 ? EndOf(copy) : 0;
  Learn(*notes, call, WIFSIGNALED(status) && (WTERMSIG(status) == SIGPROF || WTERMSIG(status) == SIGALRM));
  munmap(shared, sizeof(Notes));
  if (copy < 0) throw KernelFailure("there is no process to try the work first");
}

// What ended a copy is the call that was running, or else the last one. But a builder that failed before it may have
// damaged the memory: then it gets a copy of its own.
void Stage::Learn(const Notes& notes, size_t call, bool isLate) {
  const size_t calls = std::max(notes.calls.load(), call + 1);
  _Known.resize(std::max(_Known.size(), calls), Outcome::Unknown);
  size_t last = calls - 1, learnt = 0;
  for (size_t i = call; i < calls; i++) {
    const Outcome outcome = notes.outcomes[i];
    if (outcome == Outcome::Running) last = i;
    if (outcome <= Outcome::Running) continue;
    _Known[i] = outcome;
    learnt++;
  }
  if (notes.isComplete) return;
  const bool isAlone = learnt == (notes.outcomes[last] > Outcome::Running ? 1 : 0);
  _Known[last] = isLate ? Outcome::NeverEnded : isAlone ? Outcome::Crashed : Outcome::Unknown;
}

bool Stage::Rehearse(size_t call, const std::function<void()>& work, double patience,
                     const std::function<bool()>& succeeded) {
  std::exception_ptr thrown;
  const auto outcome = [&] {
    const EditEffort own(patience);
    LimitCopy();
    try {
      work();
      if (!succeeded || succeeded()) return Outcome::WentWell;
    } catch (const HopelessWork&) {
      return Outcome::Hopeless;
    } catch (...) {  // it will be thrown again
      thrown = std::current_exception();
    }
    return EditEffort::IsSpent() ? Outcome::NeverEnded : thrown ? Outcome::WentWell : Outcome::Failed;
  };
  _Notes->outcomes[call] = Outcome::Running;
  _Notes->calls = call + 1;
  const Outcome end = outcome();
  _Notes->outcomes[call] = end;
  LimitCopy();
  if (thrown && end == Outcome::WentWell) std::rethrow_exception(thrown);
  return IsGood(end);
}

thread_local std::unique_ptr<Stage> Current;

}  // namespace

RehearsedStage::RehearsedStage() : _IsOuter(AreCopiesOfProcessAllowed() && !Current) {
  if (_IsOuter) Current = std::make_unique<Stage>();
}

RehearsedStage::~RehearsedStage() {
  if (!_IsOuter) return;
  Current->End();
  Current.reset();
}

bool RehearsedStage::IsCopy() {
  return Current && Current->IsCopy();
}

bool SurvivesCrash(const std::function<void()>& work, double patience, const std::function<bool()>& succeeded) {
  EditEffort::RefuseWhenSpent();
  const RehearsedStage stage;
  if (Current) return Current->Run(work, patience, succeeded);
  work();
  return !succeeded || succeeded();
}

}  // namespace kernel
