#include "CrashGuard.h"

#include <Standard_ErrorHandler.hxx>
#include <csetjmp>
#include <csignal>
#include <iterator>
#include <mutex>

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

thread_local sigjmp_buf* landing = nullptr;
thread_local Standard_PErrorHandler outerTryBlock = nullptr;
struct sigaction previous[std::size(SIGNALS)];
std::mutex installing;
int guards = 0;

void OnCrash(int signal) {
  if (landing) {
    for (auto block = InnermostTryBlock(); block && block != outerTryBlock; block = InnermostTryBlock())
      block->Unlink();
    siglongjmp(*landing, 1);
  }
  // Another thread's own fault: it happens again as soon as this returns, and goes where it would have gone.
  for (size_t i = 0; i < std::size(SIGNALS); i++)
    if (SIGNALS[i] == signal) sigaction(signal, &previous[i], nullptr);
}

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
  }
  ~Guard() {
    landing = _Outer;
    outerTryBlock = _OuterTryBlock;
    const std::lock_guard lock(installing);
    if (--guards > 0) return;
    for (size_t i = 0; i < std::size(SIGNALS); i++) sigaction(SIGNALS[i], &previous[i], nullptr);
  }

 private:
  sigjmp_buf* _Outer;
  Standard_PErrorHandler _OuterTryBlock;
};

}  // namespace

bool SurvivesCrash(const std::function<void()>& work) {
  sigjmp_buf here;
  const Guard guard(here);
  if (sigsetjmp(here, 1) != 0) return false;
  work();
  return true;
}
