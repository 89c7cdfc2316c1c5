#pragma once
#include <chrono>
#include <string>

// A stopwatch that runs from its construction to its end. A verbose one writes its name and the whole seconds to
// standard output when it is stopped.
class QelScopedTimer {
 public:
  QelScopedTimer(std::string name, bool verbose) : _Name(std::move(name)), _Verbose(verbose) {}
  ~QelScopedTimer() {
    if (!_Stopped) stop();
  }
  QelScopedTimer(const QelScopedTimer&) = delete;
  QelScopedTimer& operator=(const QelScopedTimer&) = delete;

  int stop();  // whole seconds since construction, also when it was stopped before

 private:
  std::string _Name;
  bool _Verbose;
  std::chrono::steady_clock::time_point _Start = std::chrono::steady_clock::now();
  bool _Stopped = false;
};
