#pragma once
#include <utility>

#include "ZavError.h"

// Runs calls whose platform errors shall not end the caller, and keeps the error for a decision. Other exceptions pass
// through. Plain try and catch does the same where the decision is simple.
//
//   HoxTkCompatCtx guard;
//   if (!guard.Run([&] { op->Run(); }) && guard.GetError()->IsInterruption()) guard.Rethrow();
class HoxTkCompatCtx {
 public:
  template <class Block>
  bool Run(Block&& block) {  // false when an error was caught
    try {
      std::forward<Block>(block)();
      return true;
    } catch (const ZavError& error) {
      _Error = error.Clone();
      return false;
    }
  }

  const ZavError* GetError() const { return _Error.get(); }
  std::unique_ptr<ZavError> TakeError() { return std::move(_Error); }
  void Flush() { _Error.reset(); }
  void Rethrow() {  // nothing without an error
    if (_Error) ZavError::Throw(std::move(_Error));
  }

 private:
  std::unique_ptr<ZavError> _Error;
};
