#pragma once
#include "ZavHoxOutput.h"

class ZavBody;

// What operators tell about their runs. Nobody listens unless a ZavScopedTrace lives; traces never change a result.

ZavHoxOutput* GetFYNTraceOuput(int kind = 0, int operatorNumber = 0);  // null when nobody listens
void FYNTraceLevel1or2(int operatorNumber, int point, int = 1);        // creation, start and end of a run, destruction
void FYNTraceLevelN(int operatorNumber, int level, const std::string& text);
void FYNTraceMessage1Run(const std::string& text, int = 0);
void FYNTraceMessage2Result(bool succeeded, const ZavBody* result);
void FYNTraceBeforeRun(const std::string& name);
void FYNTraceAfterRun(const std::string& name, bool succeeded);

// Sends the traces to an output for as long as it lives.
class ZavScopedTrace {
 public:
  explicit ZavScopedTrace(ZavHoxOutput& output);
  ~ZavScopedTrace();
  ZavScopedTrace(const ZavScopedTrace&) = delete;
  ZavScopedTrace& operator=(const ZavScopedTrace&) = delete;

 private:
  ZavHoxOutput* _Before;
};

unsigned GetCPUTime();  // that this thread has worked, in milliseconds
