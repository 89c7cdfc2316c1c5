#pragma once
#include <vector>

#include "ZavRfoLists.h"
#include "ZavRibObj.h"

class ZavHoxOutput;
class ZavMathLine;

// One edge of the border between a boss and the ring of fillets around it.
struct ZavRfoStride {
  const ZavTopRfoEdg* edge;
  int variation;                // of the height: see ZavTopRfoEdg::GetAxialBehaviour, in the sense of the walk
  const ZavTopRfoFac* outside;  // the face of the boss
  ZavRfoBone* bone;             // beside the edge, or else
  ZavRfoJoin* joint;
  const ZavTopRfoFac* inside = nullptr;  // of the ribbon or corner
  double low = 0, high = 0;              // along the axis
};

// Looks for the lowest corners of a ring around a boss, where it was built last, by walking its border edge by edge.
class ZavRfoMarch {
 public:
  // Around the wire from one of its edges on. `nbMore` edges are met twice; with `finely`, edges that only seem to stay
  // at one height are looked at again.
  static std::vector<ZavRfoStride> Walk(const ZavTopRfoWir& wire, int first, const ZavMathLine& axis,
                                        const double* tolerance = nullptr, int nbMore = 0, bool finely = false);
  static void Trace(const std::vector<ZavRfoStride>& strides, ZavHoxOutput& output);

  ZavRfoMarch(const ZavRfoBoss& boss, bool capTouches) : _Boss(boss), _CapTouches(capTouches) {}
  virtual ~ZavRfoMarch() = default;

  bool IsBossSide(const ZavTopRfoFac* face) const;
  bool Accept(const ZavRfoStride& step);  // false when no such ring looks like this
  virtual ZavListPtrZavRfoJoin GetLowestJoints() const = 0;
  virtual void TraceOutcome(ZavHoxOutput& output) const = 0;

 protected:
  virtual bool Follow(const ZavRfoStride& step) = 0;
  // The corner between this ribbon and the one before, when it lies on the boss.
  ZavRfoJoin* FindCornerBefore(const ZavRfoStride& step) const;

  const ZavRfoBoss& _Boss;

 private:
  bool _CapTouches;
  ZavRfoBone* _BoneBefore = nullptr;
};
