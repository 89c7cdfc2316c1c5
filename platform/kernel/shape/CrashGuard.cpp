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

#include "EditEffort.h"
#include "ResultKernel.h"
#include "ZavHostProcess.h"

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

enum class Rehearsal { WentWell, Failed, Crashed, NeverEnded };
using Outcome = std::atomic<Rehearsal>;

// Waits for the copy to end, and counts what it worked. Where the host takes the news of its children away, that is as
// long as it took.
int EndOf(pid_t copy, double patience) {
  const auto start = std::chrono::steady_clock::now();
  int status = 0;
  rusage worked = {};
  pid_t ended = 0;
  while ((ended = wait4(copy, &status, 0, &worked)) < 0 && errno == EINTR) {
  }
  const auto seconds = [](const timeval& time) { return double(time.tv_sec) + 1e-6 * double(time.tv_usec); };
  const std::chrono::duration<double> passed = std::chrono::steady_clock::now() - start;
  EditEffort::AddWork(ended == copy ? seconds(worked.ru_utime) + seconds(worked.ru_stime)
                                    : std::min(passed.count(), patience));
  return status;
}

// A copy of the process does the work and is thrown away. What the kernel breaks there is never missed.
Rehearsal Rehearse(const std::function<void()>& work, double patience, const std::function<bool()>& succeeded) {
  void* const shared = mmap(nullptr, sizeof(Outcome), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  if (shared == MAP_FAILED) throw KernelFailure("there is no memory to try the work first");
  std::atomic<Rehearsal>& outcome = *new (shared) Outcome(Rehearsal::Crashed);
  const double worked = EditEffort::Worked();
  const pid_t copy = fork();
  if (copy == 0) {
    EditEffort::AddWork(worked - EditEffort::Worked());  // the clock of a new process starts at nothing
    LeaveTheHost();
    EndAfter(ITIMER_PROF, patience);
    EndAfter(ITIMER_REAL, 10 + 10 * patience);  // another thread may have held a lock when the copy was made
    Rehearsal end = Rehearsal::WentWell;
    try {
      work();
      if (succeeded && !succeeded()) end = Rehearsal::Failed;
    } catch (...) {  // it will be thrown again
    }
    outcome = end;
    _exit(0);
  }
  const int status = copy > 0 ? EndOf(copy, patience) : 0;
  const Rehearsal end = outcome;
  munmap(shared, sizeof(Outcome));
  if (copy < 0) throw KernelFailure("there is no process to try the work first");
  if (end != Rehearsal::Crashed) return end;
  const bool isLate = WIFSIGNALED(status) && (WTERMSIG(status) == SIGPROF || WTERMSIG(status) == SIGALRM);
  return isLate ? Rehearsal::NeverEnded : Rehearsal::Crashed;
}

}  // namespace

bool SurvivesCrash(const std::function<void()>& work, double patience, const std::function<bool()>& succeeded) {
  EditEffort::RefuseWhenSpent();
  if (ZavMaySurviveKernelCrashes()) {
    const Rehearsal rehearsal = Rehearse(work, EditEffort::Left(patience), succeeded);
    if (rehearsal == Rehearsal::Crashed || rehearsal == Rehearsal::Failed) return false;
    EditEffort::RefuseWhenSpent();
    if (rehearsal == Rehearsal::NeverEnded) throw KernelFailure("the kernel does not come to an end");
  }
  work();
  return true;
}
