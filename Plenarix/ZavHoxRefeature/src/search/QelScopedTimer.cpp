/*
 * Reports whole seconds since the start, rounded down; the start never moves, so repeated stops
 * give running totals.
 */
#include "QelScopedTimer.h"

#include "ZavHoxOutput.h"

int QelScopedTimer::stop() {
  using namespace std::chrono;
  const int elapsed = static_cast<int>(duration_cast<seconds>(steady_clock::now() - _Start).count());
  if (_Verbose) {
    if (!_Name.empty()) ZavHoxOutput::GetOut() << _Name << ": ";
    ZavHoxOutput::GetOut() << elapsed << "s\n";
  }
  _Stopped = true;
  return elapsed;
}
