#include "CrashGuard.h"

#include <link.h>
#include <ucontext.h>
#include <unistd.h>

#include <Standard_ErrorHandler.hxx>
#include <cmath>
#include <csetjmp>
#include <csignal>
#include <cstdint>
#include <ctime>
#include <iterator>
#include <mutex>
#include <string_view>
#include <vector>

#include "ResultKernel.h"
#include "ZavHostProcess.h"

namespace {

// The kernel keeps its open try blocks in a list of its own, through their place on the stack. Those that a crash jumps
// over must leave it, or the kernel follows them later. Only this private function names them.
using FindTryBlock = Standard_PErrorHandler (*)(Standard_HandlerStatus, Standard_Boolean);
FindTryBlock TryBlocks();
template <FindTryBlock find>
struct Access {
  friend FindTryBlock TryBlocks() { return find; }
};
template struct Access<&Standard_ErrorHandler::FindHandler>;

Standard_PErrorHandler InnermostTryBlock() {
  return TryBlocks()(Standard_HandlerVoid, false);
}

constexpr int SIGNALS[] = {SIGSEGV, SIGBUS, SIGFPE};
const int TIME_IS_UP = SIGRTMAX - 2;
enum Landing : int { Crashed = 1, GaveUp };

thread_local sigjmp_buf* landing = nullptr;
thread_local Standard_PErrorHandler outerTryBlock = nullptr;
struct sigaction previous[std::size(SIGNALS)], previousOnTime;
std::mutex installing;
int guards = 0;

[[noreturn]] void Land(Landing how) {
  for (auto block = InnermostTryBlock(); block && block != outerTryBlock; block = InnermostTryBlock()) block->Unlink();
  siglongjmp(*landing, how);
}

void OnCrash(int signal) {
  if (landing) Land(Crashed);
  // Another thread's own fault: it happens again as soon as this returns, and goes where it would have gone.
  for (size_t i = 0; i < std::size(SIGNALS); i++)
    if (SIGNALS[i] == signal) sigaction(signal, &previous[i], nullptr);
}

// Where the kernel's geometry is in memory. Work may be left there; elsewhere a lock may be held, as in `malloc`.
using Code = std::vector<std::pair<std::uintptr_t, std::uintptr_t>>;
const Code& GeometryCode() {
  static const Code code = [] {
    Code found;
    const auto collect = [](dl_phdr_info* library, size_t, void* into) {
      const std::string_view name = library->dlpi_name;
      if (name.find("libTK") == name.npos || name.find("libTKernel") != name.npos) return 0;
      for (int i = 0; i < library->dlpi_phnum; i++)
        if (const auto& part = library->dlpi_phdr[i]; part.p_type == PT_LOAD && (part.p_flags & PF_X))
          static_cast<Code*>(into)->emplace_back(library->dlpi_addr + part.p_vaddr,
                                                 library->dlpi_addr + part.p_vaddr + part.p_memsz);
      return 0;
    };
    dl_iterate_phdr(collect, &found);
    return found;
  }();
  return code;
}

std::uintptr_t PlaceOf(const void* context) {
  const auto& registers = static_cast<const ucontext_t*>(context)->uc_mcontext;
#if defined(__x86_64__)
  return static_cast<std::uintptr_t>(registers.gregs[REG_RIP]);
#elif defined(__aarch64__)
  return registers.pc;
#else
  return 0;  // no limit there
#endif
}

void OnTimeUp(int, siginfo_t*, void* context) {
  const std::uintptr_t at = PlaceOf(context);
  for (const auto& [begin, end] : GeometryCode())
    if (landing && at >= begin && at < end) Land(GaveUp);
}

// Counts the time that this thread works. Once it is up, the thread is asked again and again until it can be left.
class Alarm {
 public:
  explicit Alarm(double seconds) {
    sigevent event = {};
    event.sigev_notify = SIGEV_THREAD_ID;
    event.sigev_signo = TIME_IS_UP;
    event._sigev_un._tid = gettid();
    _IsSet = timer_create(CLOCK_THREAD_CPUTIME_ID, &event, &_Timer) == 0;
    itimerspec when = {};
    when.it_value.tv_sec = static_cast<time_t>(seconds);
    when.it_value.tv_nsec = static_cast<long>((seconds - std::floor(seconds)) * 1e9);
    when.it_interval.tv_nsec = 5'000'000;
    if (_IsSet) timer_settime(_Timer, 0, &when, nullptr);
  }
  ~Alarm() {
    if (_IsSet) timer_delete(_Timer);
  }
  Alarm(const Alarm&) = delete;
  Alarm& operator=(const Alarm&) = delete;

 private:
  timer_t _Timer = {};
  bool _IsSet = false;
};

class Guard {
 public:
  explicit Guard(sigjmp_buf& here) : _Outer(landing), _OuterTryBlock(outerTryBlock) {
    landing = &here;
    outerTryBlock = InnermostTryBlock();
    const std::lock_guard lock(installing);
    if (guards++ > 0) return;
    struct sigaction action = {};
    action.sa_handler = OnCrash;
    for (size_t i = 0; i < std::size(SIGNALS); i++) sigaction(SIGNALS[i], &action, &previous[i]);
    GeometryCode();  // not for the first time in a signal
    action.sa_sigaction = OnTimeUp;
    action.sa_flags = SA_SIGINFO | SA_RESTART;
    sigaction(TIME_IS_UP, &action, &previousOnTime);
  }
  ~Guard() {
    landing = _Outer;
    outerTryBlock = _OuterTryBlock;
    const std::lock_guard lock(installing);
    if (--guards > 0) return;
    for (size_t i = 0; i < std::size(SIGNALS); i++) sigaction(SIGNALS[i], &previous[i], nullptr);
    sigaction(TIME_IS_UP, &previousOnTime, nullptr);
  }

 private:
  sigjmp_buf* _Outer;
  Standard_PErrorHandler _OuterTryBlock;
};

}  // namespace

bool SurvivesCrash(const std::function<void()>& work, double patience) {
  if (!ZavMaySurviveKernelCrashes()) return work(), true;
  sigjmp_buf here;
  const Guard guard(here);
  const Alarm alarm(patience);
  switch (sigsetjmp(here, 1)) {
    case Crashed:
      return false;
    case GaveUp:
      throw KernelFailure("the kernel does not come to an end");
  }
  work();
  return true;
}
