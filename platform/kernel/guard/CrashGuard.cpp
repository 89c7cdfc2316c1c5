#include "CrashGuard.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <csignal>
#include <exception>

#include "EditEffort.h"
#include "KernelBasics.h"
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

enum class Outcome : char { Unknown, Running, WentWell, Failed, Crashed, NeverEnded, OutOfTime, Hopeless, Wrong };

// What a copy tells of the calls.
struct Notes {
  static constexpr size_t MOST = 10'000;
  std::atomic<size_t> calls = 0;
  std::atomic<bool> isComplete = false;
  std::atomic<Outcome> outcomes[MOST] = {};
  std::atomic<double> worked[MOST] = {};  // in all, when the call had ended
};

int EndOf(pid_t copy) {
  int status = 0;
  while (waitpid(copy, &status, 0) < 0 && errno == EINTR) {
  }
  return status;
}

// Searches that heed their effort end by themselves. This ends those that never would, and copies that wait for ever:
// another thread may have held a lock when they were made.
void LimitCopy(double patience = EditEffort::Enough) {
  constexpr double MANY = 10;
  const double seconds = 1 + MANY * EditEffort::Left(patience);
  EndAfter(ITIMER_PROF, seconds);
  EndAfter(ITIMER_REAL, MANY * seconds);
}

bool IsGood(Outcome outcome) {
  if (outcome == Outcome::Hopeless) throw HopelessWork("the kernel has no sound answer");
  if (outcome == Outcome::Wrong) throw WrongWork("the kernel has built something else");
  if (outcome == Outcome::OutOfTime) EditEffort::Deadline::Pass();
  if (outcome != Outcome::NeverEnded && outcome != Outcome::OutOfTime) return outcome == Outcome::WentWell;
  EditEffort::RefuseWhenSpent();
  throw KernelFailure("the kernel does not come to an end");
}

// What a call comes to. What it throws by itself passes.
Outcome OutcomeOf(const std::function<void()>& work, double patience, const std::function<bool()>& succeeded) {
  const EditEffort own(patience);
  try {
    work();
    if (!succeeded || succeeded()) return Outcome::WentWell;
  } catch (const HopelessWork&) {
    return Outcome::Hopeless;
  } catch (const WrongWork&) {
    return Outcome::Wrong;
  } catch (...) {
    if (!EditEffort::IsSpent()) throw;
  }
  return EditEffort::IsSpent() ? Outcome::NeverEnded : Outcome::Failed;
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
  struct Known {
    Outcome outcome = Outcome::Unknown;
    double worked = 0;
  };
  Known KnownOf(size_t call) const { return call < _Known.size() ? _Known[call] : Known(); }

  size_t _Calls = 0;
  std::vector<Known> _Known;  // what copies told
  Notes* _Notes = nullptr;    // in a copy: what it tells
};

bool Stage::Run(const std::function<void()>& work, double patience, const std::function<bool()>& succeeded) {
  const size_t call = _Calls++;
  if (call >= Notes::MOST) throw KernelFailure("the kernel is asked too often");
  while (!_Notes && KnownOf(call).outcome == Outcome::Unknown) SendCopy(call);
  const Known known = KnownOf(call);
  if (known.outcome == Outcome::Unknown) return Rehearse(call, work, patience, succeeded);
  if (known.outcome == Outcome::WentWell) {
    const EditEffort own(patience);
    work();
  }
  if (known.worked > 0) EditEffort::GoOnFrom(known.worked);  // as if all had been done here
  return IsGood(known.outcome);
}

// The copy returns from here, too, and goes on with the call.
void Stage::SendCopy(size_t call) {
  void* const shared = mmap(nullptr, sizeof(Notes), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  if (shared == MAP_FAILED) throw KernelFailure("there is no memory to try the work first");
  Notes* const notes = new (shared) Notes;
  const pid_t host = getpid(), copy = fork();
  if (copy == 0) {
    prctl(PR_SET_PDEATHSIG, SIGKILL);  // nobody would wait for what it finds out
    if (getppid() != host) _exit(0);
    _Notes = notes;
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
  _Known.resize(std::max(_Known.size(), calls));
  size_t last = calls - 1, learnt = 0;
  for (size_t i = call; i < calls; i++) {
    const Outcome outcome = notes.outcomes[i];
    if (outcome == Outcome::Running) last = i;
    if (outcome <= Outcome::Running) continue;
    _Known[i] = {outcome, notes.worked[i]};
    learnt++;
  }
  if (notes.isComplete) return;
  const bool isAlone = learnt == (notes.outcomes[last] > Outcome::Running ? 1 : 0);
  _Known[last] = {isLate ? Outcome::OutOfTime : isAlone ? Outcome::Crashed : Outcome::Unknown};
}

bool Stage::Rehearse(size_t call, const std::function<void()>& work, double patience,
                     const std::function<bool()>& succeeded) {
  _Notes->outcomes[call] = Outcome::Running;
  _Notes->calls = call + 1;
  LimitCopy(patience);
  std::exception_ptr thrown;
  Outcome outcome = Outcome::WentWell;
  try {
    outcome = OutcomeOf(work, patience, succeeded);
  } catch (...) {  // there it is thrown again
    thrown = std::current_exception();
  }
  _Notes->worked[call] = EditEffort::Worked();
  _Notes->outcomes[call] = outcome;
  LimitCopy();
  if (thrown) std::rethrow_exception(thrown);
  return IsGood(outcome);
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

void EndCopyAfter(double seconds) {
  if (RehearsedStage::IsCopy()) EndAfter(ITIMER_PROF, seconds);
}

bool SurvivesCrash(const std::function<void()>& work, double patience, const std::function<bool()>& succeeded) {
  EditEffort::RefuseWhenSpent();
  const RehearsedStage stage;
  return Current ? Current->Run(work, patience, succeeded) : IsGood(OutcomeOf(work, patience, succeeded));
}

}  // namespace kernel
