#pragma once
#include <memory>

#include "ZavError.h"
#include "ZavListPtrTypes.h"

class ZavRiloInfra;

// Several domains are edited in one infrastructure, each in several steps: what one of them has lost is not forgotten
// for the next. Puts the warning aside that is there, and joins it with what has come since.
class EarlierWarning {
 public:
  explicit EarlierWarning(ZavRiloInfra& infra);
  void Join(ZavRiloInfra& infra) const;

 private:
  std::unique_ptr<ZavError> _Message;
  ZavListPtrZavCell _Cells;
};
