#pragma once
#include <vector>

#include "ZavRfoObj.h"

class ZavMathLine;

// One edge of the border between a boss and the ring of fillets around it.
struct ZavRfoStride {
  const ZavTopRfoEdg* edge;
  int variation;                // of the height: see ZavTopRfoEdg::GetAxialBehaviour, in the sense of the walk
  const ZavTopRfoFac* outside;  // the face of the boss
  ZavRfoBone* bone;             // beside the edge, or else
  ZavRfoJoin* joint;
};

// Finds where the ring around a boss was built last. Its border along the boss is walked edge by edge: it runs down to
// a corner and up again, over the top, and down and up once more. The ring opens at these two lowest corners.
class ZavRfoRingMarch {
 public:
  // Around the wire from one of its edges on.
  static std::vector<ZavRfoStride> Walk(const ZavTopRfoWir& wire, int first, const ZavMathLine& axis,
                                        const double* tolerance = nullptr);
  // Between stiffeners that cross the ring; none when it looks otherwise.
  static ZavListPtrZavRfoJoin FindLowestBetween(const std::vector<ZavRfoStride>& strides,
                                                const ZavListPtrZavRfoJoin& crossings);

  ZavRfoRingMarch(const ZavRfoBoss& boss, bool capTouches, int generation, double resolution)
      : _Boss(boss), _CapTouches(capTouches), _Generation(generation), _ShortEdge(50 * resolution) {}

  bool IsBossSide(const ZavTopRfoFac* face) const;
  bool Accept(ZavRfoStride step);  // false when no such ring looks like this
  ZavListPtrZavRfoJoin GetLowestJoints() const;

 private:
  enum State { Beside, Down, Lowest, TurningUp, Up };
  struct Valley {
    ZavRfoJoin* joint = nullptr;
    bool doubtful = false;
  };
  bool Goes(State state) { return _State = state, true; }
  bool TakeLowest(ZavRfoJoin* joint, State next, bool doubtful = false);
  bool AcceptDown(const ZavRfoStride& step);
  bool AcceptLowest(const ZavRfoStride& step);
  bool AcceptTurningUp(const ZavRfoStride& step);
  bool AcceptUp(const ZavRfoStride& step);
  ZavRfoJoin* FindCornerBefore(const ZavRfoStride& step) const;

  const ZavRfoBoss& _Boss;
  bool _CapTouches;
  int _Generation;
  double _ShortEdge;
  State _State = Beside;
  bool _OverTop = false;  // between the two valleys
  int _Current = 0;       // valley
  Valley _Valleys[2];
  ZavRfoBone* _BoneBefore = nullptr;
};
