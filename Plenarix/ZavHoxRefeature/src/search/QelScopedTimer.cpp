#include "QelScopedTimer.h"

#include <iostream>

int QelScopedTimer::stop() {
  using namespace std::chrono;
  const int elapsed = static_cast<int>(duration_cast<seconds>(steady_clock::now() - _Start).count());
  if (_Verbose) {
    if (!_Name.empty()) std::cout << _Name << ": ";
    std::cout << elapsed << "s" << std::endl;
  }
  _Stopped = true;
  return elapsed;
}
