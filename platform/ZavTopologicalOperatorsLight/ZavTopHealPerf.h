#pragma once
#include <chrono>
#include <string>

#include "ZavHoxOutput.h"

// Adds up the time of one step of an algorithm.
//
//   ZavTopHealPerf check;
//   { ZavTopHealPerf::Run run(&check); CheckAll(); }
//   check.Print(ZavHoxOutput::GetOut(), " check : ", total.GetTime());
class ZavTopHealPerf {
 public:
  void Reset() { _Time = Duration::zero(), _Runs = 0; }
  void Start() { _Start = Clock::now(); }
  void Stop() { _Time += Clock::now() - _Start, ++_Runs; }
  double GetTime() const { return std::chrono::duration<double>(_Time).count(); }  // in seconds

  // A line with the label, the time and the number of runs. With a time to compare with, the share of it in percent
  // follows and is answered.
  int Print(ZavHoxOutput& output, const std::string& label, double whole = 0) const {
    const int share = whole > 0 ? static_cast<int>(100 * GetTime() / whole + 0.5) : 0;
    output << label << GetTime() << " s, " << _Runs << " runs";
    if (whole > 0) output << ", " << share << " %";
    output << "\n";
    return share;
  }

  // Measures as long as it lives; null measures nothing.
  class Run {
   public:
    explicit Run(ZavTopHealPerf* perf) : _Perf(perf) {
      if (_Perf) _Perf->Start();
    }
    ~Run() {
      if (_Perf) _Perf->Stop();
    }
    Run(const Run&) = delete;
    Run& operator=(const Run&) = delete;

   private:
    ZavTopHealPerf* _Perf;
  };

 private:
  using Clock = std::chrono::steady_clock;
  using Duration = Clock::duration;
  Duration _Time = Duration::zero();
  Clock::time_point _Start;
  int _Runs = 0;
};
