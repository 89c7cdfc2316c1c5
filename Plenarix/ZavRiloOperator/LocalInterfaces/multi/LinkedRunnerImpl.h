#pragma once
#include "SharedPtr.h"
#include "ZavIPJexRunnerOperator.h"
#include "ZavIPRiloRunnerOperator.h"
#include "ZavRiloShapeSingleCombineImpl.h"

class ZavBaseUnknown;

// A runner that a program has linked to a body: it moves the cells there itself.
struct LinkedRunner {
  SharedPtr<ZavIPRiloRunnerOperator> live;
  SharedPtr<ZavIPJexRunnerOperator> runner;
  static LinkedRunner Of(ZavBaseUnknown* object);  // empty for an object that is none
  explicit operator bool() const { return live && runner; }
};

// Stands for it among the edits of one domain.
class LinkedRunnerImpl : public ZavRiloShapeSingleCombineImpl {
 public:
  struct Move {
    ZavListPtrZavCell cells;
    ZavMathTransformation transformation;
  };
  LinkedRunnerImpl(ZavGeoFactory* factory, ZavSoftwareConfiguration* configuration, ZavPersistentBody* body,
                   ZavRiloInfra& infra, const LinkedRunner& linked, std::vector<Move> moves)
      : ZavRiloShapeSingleCombineImpl(factory, ZavListPtrZavPersistentBody{body}, configuration, infra),
        _Linked(linked),
        _Moves(std::move(moves)) {}

 protected:
  int RunAllPassZavRiloShapeOperator() override;

 private:
  LinkedRunner _Linked;
  std::vector<Move> _Moves;
};
