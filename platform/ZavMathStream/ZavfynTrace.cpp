/*
 * Writes one line per trace call to the output current on the calling thread, or nothing when
 * there is none. ZavScopedTrace sets that output and its destructor restores the former one, so
 * nested scopes must end in reverse order, on the thread that began them.
 */
#include "ZavfynTrace.h"

#include <ctime>
#include <utility>

namespace {

thread_local ZavHoxOutput* Output = nullptr;

template <class... Values>
void Trace(const Values&... values) {
  if (Output) (*Output << ... << values) << "\n";
}

}  // namespace

ZavHoxOutput* GetFYNTraceOuput(int, int) {
  return Output;
}
void FYNTraceLevel1or2(int operatorNumber, int point, int) {
  Trace("operator ", operatorNumber, " point ", point);
}
void FYNTraceLevelN(int operatorNumber, int, const std::string& text) {
  Trace("operator ", operatorNumber, " ", text);
}
void FYNTraceMessage1Run(const std::string& text, int) {
  Trace(text);
}
void FYNTraceMessage2Result(bool succeeded, const ZavBody* result) {
  Trace("succeeded ", succeeded, " result ", result != nullptr);
}
void FYNTraceBeforeRun(const std::string& name) {
  Trace("run ", name);
}
void FYNTraceAfterRun(const std::string& name, bool succeeded) {
  Trace("ran ", name, " succeeded ", succeeded);
}

ZavScopedTrace::ZavScopedTrace(ZavHoxOutput& output) : _Before(std::exchange(Output, &output)) {}
ZavScopedTrace::~ZavScopedTrace() {
  Output = _Before;
}

unsigned GetCPUTime() {
  timespec time = {};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  // Whole milliseconds, the rest cut off: 3 s and 250900000 ns give 3000 + 250 = 3250.
  return static_cast<unsigned>(time.tv_sec * 1000 + time.tv_nsec / 1000000);
}
