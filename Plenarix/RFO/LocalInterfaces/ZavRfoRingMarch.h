#pragma once
#include "ZavRfoBoss.h"
#include "ZavRfoLevel.h"
#include "ZavRfoMarch.h"

// Of a ring that is whole. Its border along the boss runs down to a corner and up again, over the top, and down and up
// once more. The ring opens at these two lowest corners.
class ZavRfoRingMarch : public ZavRfoMarch {
 public:
  // Between stiffeners that cross the ring; none when it looks otherwise.
  static ZavListPtrZavRfoJoin FindLowestBetween(const std::vector<ZavRfoStride>& strides,
                                                const ZavListPtrZavRfoJoin& crossings);

  ZavRfoRingMarch(const ZavRfoBoss& boss, bool capTouches, int generation, bool refined, double resolution)
      : ZavRfoMarch(boss, capTouches),
        _Generation(generation),
        _Refined(refined),
        _KnowsInflexions(boss.Reaches(ZavRfoLevel_Inflexions)),
        _ShortEdge(50 * resolution) {}

  ZavListPtrZavRfoJoin GetLowestJoints() const override;
  void TraceOutcome(ZavHoxOutput& output) const override;

 private:
  enum State { Beside, Down, Lowest, TurningUp, Up };
  struct Valley {
    ZavRfoJoin* joint = nullptr;
    bool doubtful = false;
    const ZavTopRfoFac *down = nullptr, *up = nullptr;  // the last face on the way down, the first on the way up
  };
  bool Follow(const ZavRfoStride& step) override;
  bool Step(const ZavRfoStride& step);
  bool Goes(State state) { return _State = state, true; }
  bool TakeLowest(ZavRfoJoin* joint, State next, bool doubtful = false);
  bool AcceptDown(const ZavRfoStride& step);
  bool AcceptLowest(const ZavRfoStride& step);
  bool AcceptTurningUp(const ZavRfoStride& step);
  bool AcceptUp(const ZavRfoStride& step);

  int _Generation;
  bool _Refined;  // corners that may be no lowest ones do not open the ring
  bool _KnowsInflexions;
  double _ShortEdge;
  State _State = Beside;
  bool _OverTop = false;  // between the two valleys
  int _Current = 0;       // valley
  Valley _Valleys[2];
};
