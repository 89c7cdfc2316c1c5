#include "CrashGuard.h"

#include <csetjmp>
#include <csignal>
#include <iterator>
#include <mutex>

namespace {

constexpr int SIGNALS[] = {SIGSEGV, SIGBUS, SIGFPE};

thread_local sigjmp_buf* landing = nullptr;
struct sigaction previous[std::size(SIGNALS)];
std::mutex installing;
int guards = 0;

void OnCrash(int signal) {
  if (landing) siglongjmp(*landing, 1);
  // Another thread's own fault: it happens again as soon as this returns, and goes where it would have gone.
  for (size_t i = 0; i < std::size(SIGNALS); i++)
    if (SIGNALS[i] == signal) sigaction(signal, &previous[i], nullptr);
}

class Guard {
 public:
  explicit Guard(sigjmp_buf& here) : _Outer(landing) {
    landing = &here;
    const std::lock_guard lock(installing);
    if (guards++ > 0) return;
    struct sigaction action = {};
    action.sa_handler = OnCrash;
    for (size_t i = 0; i < std::size(SIGNALS); i++) sigaction(SIGNALS[i], &action, &previous[i]);
  }
  ~Guard() {
    landing = _Outer;
    const std::lock_guard lock(installing);
    if (--guards > 0) return;
    for (size_t i = 0; i < std::size(SIGNALS); i++) sigaction(SIGNALS[i], &previous[i], nullptr);
  }

 private:
  sigjmp_buf* _Outer;
};

}  // namespace

bool SurvivesCrash(const std::function<void()>& work) {
  sigjmp_buf here;
  const Guard guard(here);
  if (sigsetjmp(here, 1) != 0) return false;
  work();
  return true;
}
