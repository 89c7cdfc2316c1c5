#pragma once
#include "HoxTkCompatCtx.h"

// Keeps the first error of a loop that goes on with its next item; Return raises it once everything is cleaned up.
//
//   ZavReturnManager manager;
//   for (ZavBody* body : bodies) manager.Run([&] { Treat(body); });
//   manager.Return();
class ZavReturnManager {
 public:
  void SetError(std::unique_ptr<ZavError> error) {
    if (!_Error) _Error = std::move(error);
  }
  template <class Block>
  bool Run(Block&& block) {
    HoxTkCompatCtx guard;
    if (guard.Run(std::forward<Block>(block))) return true;
    SetError(guard.TakeError());
    return false;
  }
  const ZavError* GetError() const { return _Error.get(); }
  void Return() {
    if (_Error) ZavError::Throw(std::move(_Error));
  }

 private:
  std::unique_ptr<ZavError> _Error;
};
