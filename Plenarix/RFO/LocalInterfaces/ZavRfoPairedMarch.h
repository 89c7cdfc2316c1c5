#pragma once
#include "ZavRfoMarch.h"

// Of a ring that closes in a point, between two corners that touch there. Its border may turn at corners on the way
// down; only where it runs up again afterwards is such a corner a lowest one.
class ZavRfoPairedMarch : public ZavRfoMarch {
 public:
  using ZavRfoMarch::ZavRfoMarch;

  ZavListPtrZavRfoJoin GetLowestJoints() const override;
  void TraceOutcome(ZavHoxOutput& output) const override;

 private:
  enum State { Beside, Down, Turning, Lowest, Up, OverTop };
  bool Goes(State state) { return _State = state, true; }
  bool Follow(const ZavRfoStride& step) override;
  bool AcceptDown(const ZavRfoStride& step);
  bool AcceptTurning(const ZavRfoStride& step);

  State _State = Beside;
  int _Current = 0;                             // valley
  ZavRfoJoin* _Lowest[2] = {nullptr, nullptr};  // of each
  ZavRfoJoin* _Turning = nullptr;
};
